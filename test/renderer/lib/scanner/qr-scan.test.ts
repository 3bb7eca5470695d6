/*
 * Opens the QR scanner in a browser page with a code held up to its camera, and checks what it
 * fills in, how it explains a failure and whether it releases the camera. The function open
 * prepares the page and wraps getUserMedia, so that attempts are logged in requests, started
 * tracks are collected in tracks and refusal can force an error. The target is a global of the
 * page that the scanner gets through a callback, so a test can change it while the dialog is open.
 * The tests then wait for the dialog or the tracks to reach a state before they look at the
 * fields.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { holdUp } from "../../../support/camera.js";
import type { Page } from "puppeteer-core";
import type { ScanTarget } from "../../../../app/renderer/lib/payment-request/index.js";
import type * as pageModule from "../../../../app/renderer/lib/scanner/qr-scan.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const qrScan: typeof pageModule;
declare global {
  var target: ScanTarget;
  /** The name of the error that the camera throws; empty if it works. */
  var refusal: string;
  // Tracks stay in this list after they have ended, so its length tells how often the camera has
  // started.
  var tracks: MediaStreamTrack[];
}

interface Setting {
  /** The text of the code in front of the camera. */
  code: string;
  /** The system's permission for the camera. */
  access: string;
  refusal: string;
  storage: Record<string, string>;
}

const BITCOIN = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
const TON = "UQBKgXCNLPexWhs2L79kiARR1phGH1LwXxRbNsCFF9doc2lN";

/** A page with two fields, where the scanner of the first one has just been opened. */
async function open(scanTarget: ScanTarget, setting: Partial<Setting> = {}): Promise<Page> {
  // By default the camera works but its code is of no use, so the dialog stays open until the test
  // closes it.
  const { code = "not an address", access = "unknown", refusal = "", storage } = setting;
  holdUp(code);
  const answers = { cameraAccess: { ok: true, status: access } };
  const page = await openPage("start/get-started.html", { answers, storage });
  await loadModule(page, "lib/scanner/qr-scan.tsx", "qrScan");
  await page.evaluate(
    (given) => {
      document.body.innerHTML = `<input id="address"><input id="memo">`;
      // As globals of the page, target and refusal can be changed by a later evaluate while the
      // scanner is in use.
      Object.assign(globalThis, given, { tracks: [] });
      const { mediaDevices } = navigator;
      // Without bind, the browser's getUserMedia would throw, because it needs its MediaDevices
      // object as this.
      const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
      mediaDevices.getUserMedia = async (wish) => {
        // Logged before the refusal is thrown, so failed attempts count as well.
        requests.push(["getUserMedia", (wish?.video as MediaTrackConstraints).deviceId]);
        if (globalThis.refusal) throw new DOMException("", globalThis.refusal);
        const stream = await getUserMedia(wish);
        tracks.push(...stream.getTracks());
        return stream;
      };
      const [address, memo] = document.querySelectorAll("input");
      // Arguments of evaluate are serialized and can't contain an element, so the memo field is
      // added to the target inside the page.
      if (target.kind === "swap") target.memoInput = memo!;
      qrScan.attachQrScan(address!, () => target);
      document.querySelector<HTMLElement>(".qrScanBtn")!.click();
    },
    { target: scanTarget, refusal },
  );
  return page;
}

const waitUntilLive = (page: Page) => page.waitForSelector("#qrScanDialog[open] [data-live]");
const waitUntilClosed = (page: Page) => page.waitForSelector("#qrScanDialog:not([open])");
/**
 * An empty list passes at once, so this proves something only after the camera has started.
 */
const waitUntilStopped = (page: Page) =>
  page.waitForFunction(() => tracks.every(({ readyState }) => readyState === "ended"));
const values = (page: Page) => page.$$eval("input", (inputs) => inputs.map(({ value }) => value));
const cameras = (page: Page) => page.evaluate(() => tracks.map(({ readyState }) => readyState));

/** The dialog's message in place of the picture, and its buttons. */
async function readProblem(page: Page): Promise<string[]> {
  // The primary button is the sign that the problem is shown. The result has the message first and
  // the buttons after it.
  await page.waitForSelector("#qrScanDialog .primary");
  return page.$$eval("#qrScanDialog :is(.scanMessage p, button)", (elements) =>
    elements.map(({ textContent }) => textContent),
  );
}

test("explains a code for another chain, and fills the field from the right one", async () => {
  // QR codes often hold the address in capitals; the field must get the lower-case form.
  const code = `bitcoin:${BITCOIN.toUpperCase()}?amount=1`;
  const page = await open({ network: "XMR", kind: "send" }, { code });
  const status = await page.waitForSelector("#qrScanDialog [data-tone=warn]");
  assert.equal(
    await status!.evaluate((line) => line.textContent),
    "This code is for Bitcoin, but this field needs a Monero address.",
  );
  assert.deepEqual(await values(page), ["", ""]);

  await page.evaluate(() => {
    // Setting a field's value fires no event by itself. This shows that the scanner sends an input
    // event, and that it bubbles up to the body.
    document.body.addEventListener("input", () => requests.push(["input"]));
    // The code in front of the camera stays the same. The scanner must ask for its target again,
    // and accept the code now that it fits.
    target = { network: "BTC", kind: "send" };
  });
  await waitUntilClosed(page);
  assert.deepEqual(await values(page), [BITCOIN, ""]);
  await waitUntilStopped(page);
  assert.equal(await page.evaluate(() => document.activeElement!.id), "address");
  // The system's own permission is checked before the camera is started.
  const requested = await page.evaluate(() => requests.map(([name]) => name));
  assert.deepEqual(requested, ["cameraAccess", "getUserMedia", "input"]);
});

test("fills in a payout's memo along with its address", async () => {
  const code = `ton://transfer/${TON}?text=order%207`;
  const page = await open({ network: "TON", kind: "swap" }, { code });
  await waitUntilClosed(page);
  assert.deepEqual(await values(page), [TON, "order 7"]);

  // This code has no text, so the memo from the scan before must go: it belonged to another
  // payment. A memo that the user typed stays.
  holdUp(`ton://transfer/${TON}`);
  const scanAgain = async () => {
    await page.click(".qrScanBtn");
    await waitUntilClosed(page);
    return values(page);
  };
  assert.deepEqual(await scanAgain(), [TON, ""]);
  await page.type("#memo", "typed");
  assert.deepEqual(await scanAgain(), [TON, "typed"]);
});

test("the camera stops however the dialog closes, and can be used again", async () => {
  const page = await open({});
  // Escape, the button and a call of close() have only the dialog's close event in common, so that
  // is where the camera can be stopped for all three.
  const ways = [
    () => page.keyboard.press("Escape"),
    () => page.click("#qrScanDialog .dialogButtons button"),
    () => page.$eval("#qrScanDialog", (dialog) => (dialog as HTMLDialogElement).close()),
  ];
  for (const close of ways) {
    await waitUntilLive(page);
    await close();
    await waitUntilStopped(page);
    assert.equal(await page.$eval("video", (video) => video.srcObject), null);
    // Opens the scanner again, so the next round and the steps after the loop find a live camera.
    await page.click(".qrScanBtn");
  }
  await waitUntilLive(page);
  await page.keyboard.press("Escape");
  await waitUntilStopped(page);

  // This camera starts only after the dialog has closed.
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    // Wraps the function that open has installed, so the stream is still recorded in tracks.
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (wish) => {
      const stream = await getUserMedia(wish);
      // The close event comes after close() has returned. Waiting for it means that the scanner
      // gets its stream when the dialog's own cleanup is already over, and must stop the stream
      // itself.
      const closed = new Promise((resolve) =>
        document.querySelector("dialog")!.addEventListener("close", resolve),
      );
      document.querySelector("dialog")!.close();
      await closed;
      return stream;
    };
    document.querySelector<HTMLElement>(".qrScanBtn")!.click();
  });
  // Four starts came before: one by open and one at the end of each of the three rounds.
  await page.waitForFunction(() => tracks.length === 5);
  await waitUntilStopped(page);
});

test("explains why the camera doesn't start, and can try again", async () => {
  const cases = [
    ["NotAllowedError", /^Camera access is turned off/],
    ["OverconstrainedError", /^No camera found/],
    ["NotReadableError", /^The camera is in use/],
    ["TypeError", /^The camera couldn't start/],
  ] as const;
  for (const [refusal, message] of cases) {
    const page = await open({}, { refusal });
    const [text, ...buttons] = await readProblem(page);
    assert.match(text!, message);
    assert.deepEqual(buttons, ["Cancel", "Try again"]);
  }
  const page = await open({}, { refusal: "NotFoundError" });
  await readProblem(page);
  await page.evaluate(() => {
    // With refusal empty the camera works again, and the primary button makes the second attempt.
    refusal = "";
    document.querySelector<HTMLElement>("#qrScanDialog .primary")!.click();
  });
  await waitUntilLive(page);

  // The event alone doesn't change a track's readyState, so "ended" below proves that the scanner
  // stopped the track itself.
  await page.evaluate(() => tracks[0]!.dispatchEvent(new Event("ended")));
  assert.match((await readProblem(page))[0]!, /^The camera stopped/);
  assert.deepEqual(await cameras(page), ["ended"]);
});

test("doesn't try a camera that the system forbids", async () => {
  const page = await open({}, { access: "denied" });
  const [text, ...buttons] = await readProblem(page);
  assert.match(text!, /^Camera access is turned off/);
  assert.deepEqual(buttons, ["Open camera settings", "Cancel", "Try again"]);
  // Refused attempts would be logged too, so the camera wasn't even asked for.
  assert.deepEqual(await page.evaluate(() => requests), [["cameraAccess"]]);
});

test("falls back from a remembered camera, but not from one that the user has chosen", async () => {
  const page = await open({}, { storage: { qrScanCameraId: "unplugged" } });
  await waitUntilLive(page);
  assert.equal(await page.$("#qrScanDialog .field:not([hidden])"), null);

  await page.evaluate(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const other = { kind: "videoinput", deviceId: "second", label: "" };
    // The added camera exists only in the list, so choosing it must fail. Having no label, it
    // appears as "Camera 1"; index 1 is the real camera, which is in use.
    navigator.mediaDevices.enumerateDevices = async () => [other, ...devices] as MediaDeviceInfo[];
    document.querySelector<HTMLElement>("#qrScanDialog button")!.click();
  });
  await waitUntilClosed(page);
  await page.click(".qrScanBtn");
  const list = await page.waitForSelector("#qrScanDialog .field:not([hidden]) select");
  const shown = await list!.evaluate((select) => {
    const { options, selectedIndex } = select;
    return [options[0]!.text, selectedIndex];
  });
  assert.deepEqual(shown, ["Camera 1", 1]);

  await list!.select("second");
  assert.match((await readProblem(page))[0]!, /^No camera found/);
  const wishes = await page.evaluate(() =>
    requests.filter(([name]) => name === "getUserMedia").map(([, wish]) => wish),
  );
  // A remembered camera is asked for as ideal, which lets the browser take another one. A chosen
  // camera is exact, so the user gets an error instead of a different picture. The choice is
  // stored even though it failed.
  const ideal = { ideal: "unplugged" };
  assert.deepEqual(wishes, [ideal, ideal, { exact: "second" }]);
  assert.equal(await page.evaluate(() => localStorage.getItem("qrScanCameraId")), "second");
});

test("the button is enabled whenever its field is", async () => {
  const page = await open({}, { access: "denied" });
  const seen = await page.evaluate(async () => {
    const input = document.querySelector("input")!;
    const states = [];
    for (const change of [{ disabled: true }, { disabled: false }, { readOnly: true }]) {
      Object.assign(input, change);
      // The button has one microtask to follow its field; an update by a timer would come too late
      // to be seen here.
      await Promise.resolve();
      states.push(document.querySelector<HTMLButtonElement>(".qrScanBtn")!.disabled);
    }
    // Attaching the scanner to the same field again must not add a second button.
    qrScan.attachQrScan(input, () => target);
    return [...states, document.querySelectorAll(".qrScanBtn").length];
  });
  assert.deepEqual(seen, [true, false, true, 1]);
});
