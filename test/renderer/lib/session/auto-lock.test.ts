/*
 * Runs initAutoLock in Node, against a mocked clock and a bare EventTarget in place of the window.
 * The tests alter the shared page record, let time pass with idleFor, send events with input, and
 * then read how often the callbacks were called. The hook before each test resets the record and
 * starts another auto-lock on a new event target and clock, so nothing carries over. With a limit
 * of 5 minutes, a wait of 4 stays below it and two such waits in a row exceed it.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { setImmediate } from "node:timers/promises";
import { initAutoLock } from "../../../../app/renderer/lib/session/auto-lock.js";

const MINUTE_MS = 60_000;
/**
 * The callbacks read these values at each call, so a test can change them midway. NaN minutes make
 * getMinutes reject, and 0 stands for a disabled auto-lock.
 */
const page = { minutes: 5, isUnlocked: true, canLock: true, locks: 0, forgotten: 0 };
let idleFor: (ms: number) => Promise<void>;
let input: (event: string, details?: object) => void;

beforeEach((t) => {
  Object.assign(page, { minutes: 5, isUnlocked: true, canLock: true, locks: 0, forgotten: 0 });
  assert.ok("mock" in t);
  // Has to come before initAutoLock, which would otherwise start on the real clock. setImmediate
  // stays real, because idleFor relies on it.
  t.mock.timers.enable({ apis: ["setInterval", "Date"] });
  const window = new EventTarget();
  Object.assign(globalThis, { addEventListener: window.addEventListener.bind(window) });
  input = (event, details) => {
    // Node has no MouseEvent, so details such as movementX are put on a plain Event.
    window.dispatchEvent(Object.assign(new Event(event), details));
  };
  idleFor = async (ms) => {
    // Goes in steps of 15 seconds, with a real turn of the event loop after each, so that the
    // promise of getMinutes settles before the next tick. Five minutes are 20 steps; a time
    // between two steps is rounded up.
    for (let passed = 0; passed < ms; passed += 15_000) {
      t.mock.timers.tick(15_000);
      await setImmediate();
    }
  };
  initAutoLock({
    getMinutes: async () => {
      if (Number.isNaN(page.minutes)) throw new Error("The configuration can't be read");
      return page.minutes;
    },
    isUnlocked: () => page.isUnlocked,
    canLock: () => page.canLock,
    onLock: () => {
      // Counted before the error, so a failed lock still shows in the count, and the tests also
      // prove that auto-lock survives the failure.
      page.locks += 1;
      throw new Error("The lock failed");
    },
    forgetPasswords: () => (page.forgotten += 1),
  });
});

test("locks an idle wallet after the configured minutes, and again only after as many more", async () => {
  await idleFor(5 * MINUTE_MS - 15_000);
  assert.equal(page.locks, 0);
  await idleFor(15_000);
  assert.equal(page.locks, 1);
  await idleFor(5 * MINUTE_MS - 15_000);
  assert.equal(page.locks, 1);
  await idleFor(15_000);
  assert.equal(page.locks, 2);
});

test("input restarts the countdown, and so does a locked wallet", async () => {
  // The four waits add up to 16 minutes, but no gap between two inputs reaches 5.
  for (const event of ["pointerdown", "keydown", "wheel", "mousemove"]) {
    await idleFor(4 * MINUTE_MS);
    input(event);
  }
  assert.equal(page.locks, 0);
  page.isUnlocked = false;
  await idleFor(10 * MINUTE_MS);
  page.isUnlocked = true;
  await idleFor(4 * MINUTE_MS);
  assert.equal(page.locks, 0);
});

test("without an open wallet, drops the kept passwords after the same time", async () => {
  page.isUnlocked = false;
  await idleFor(5 * MINUTE_MS - 15_000);
  assert.equal(page.forgotten, 0);
  await idleFor(15_000);
  assert.deepEqual([page.forgotten, page.locks], [1, 0]);
});

test("setting the clock back delays the lock by no more than the configured minutes", async (t) => {
  t.mock.timers.setTime(12 * 60 * MINUTE_MS);
  // The jump forward looks like a sleep, so this input locks the wallet.
  input("keydown");
  page.locks = 0;
  // From noon back to the first minute. Measured against noon alone, the wallet would stay open
  // for almost 12 more hours; the lock has to come within 5 minutes and one step.
  t.mock.timers.setTime(MINUTE_MS);
  await idleFor(5 * MINUTE_MS + 15_000);
  assert.equal(page.locks, 1);
});

test("the first input after a night's sleep locks at once, even on a page that has just started", async (t) => {
  // The lock is asserted right after the input, with no await between them, so the configured
  // minutes must be known by then. This turn lets getMinutes settle.
  await setImmediate();
  t.mock.timers.setTime(8 * 60 * MINUTE_MS);
  input("mousemove");
  assert.equal(page.locks, 1);
  input("pointerdown");
  await idleFor(4 * MINUTE_MS);
  assert.equal(page.locks, 1);
});

test("a user who returns while locking is blocked isn't locked out afterwards", async () => {
  // Ten blocked minutes are twice the limit, yet the input at their end starts a new countdown, of
  // which the last wait uses only 4 minutes.
  page.canLock = false;
  await idleFor(10 * MINUTE_MS);
  input("pointerdown");
  page.canLock = true;
  await idleFor(4 * MINUTE_MS);
  assert.equal(page.locks, 0);
});

test("a pointer event without movement isn't input, but turning the wheel is", async () => {
  // The wheel counts despite zero movement, so 4 and 4 minutes don't lock. The still mousemove
  // doesn't count, so one more minute completes the 5.
  const still = { movementX: 0, movementY: 0 };
  await idleFor(4 * MINUTE_MS);
  input("wheel", still);
  await idleFor(4 * MINUTE_MS);
  assert.equal(page.locks, 0);
  input("mousemove", still);
  await idleFor(MINUTE_MS);
  assert.equal(page.locks, 1);
});

test("a payment in flight, an unread setting or a disabled one only delays the lock", async () => {
  // The ten idle minutes still count once the hindrance is gone, so a single step of 15 seconds is
  // enough to lock.
  for (const [name, hindrance, freed] of [
    ["canLock", false, true],
    ["minutes", NaN, 5],
    ["minutes", 0, 5],
  ] as const) {
    Object.assign(page, { [name]: hindrance, locks: 0 });
    await idleFor(10 * MINUTE_MS);
    assert.equal(page.locks, 0);
    Object.assign(page, { [name]: freed });
    await idleFor(15_000);
    assert.equal(page.locks, 1, `${name} ${hindrance}`);
  }
});
