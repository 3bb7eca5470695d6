/*
 * Starts a fixture page and drives it from both ends: page.evaluate runs code in the page, which
 * calls window.host, while request speaks to the main process from the test and getEvents returns
 * what has been recorded so far. The subtests of the first test share one page and run in order,
 * so a frame or event that one leaves behind is still there for the next. The last two tests start
 * a fixture of their own, because they change how it starts.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { startFixture, until } from "./fixture/index.js";

test("a page's connection to the main process", async (t) => {
  const { page, request, getEvents } = await startFixture(t);

  await t.test("passes values both ways, and leaves out absent ones", async () => {
    const answers = await page.evaluate(async () => {
      // The text holds characters that break carelessly quoted code: a line separator, a quote and
      // a backslash. The key with undefined has to be missing from the answer, not null.
      const record = { text: 'ü\u2028"\\', list: [1, -0.5, [true, null]], absent: undefined };
      // JSON.parse makes "__proto__" an ordinary own key, where an object literal would set the
      // prototype. The undefined argument between the two objects has to arrive as null, so that
      // the third keeps its position.
      const [first, second, third] = (await window.host.request(
        "echo",
        record,
        undefined,
        JSON.parse('{"__proto__":{"a":1}}'),
      )) as [object, unknown, object];
      const nothing = await window.host.request("nothing");
      return {
        first,
        keys: Object.keys(first),
        second: second === null,
        own: Object.keys(third),
        nothing: nothing === undefined,
      };
    });
    assert.deepEqual(answers, {
      first: { text: 'ü\u2028"\\', list: [1, -0.5, [true, null]] },
      keys: ["text", "list"],
      second: true,
      own: ["__proto__"],
      nothing: true,
    });
  });

  await t.test("an error names its channel, and keeps its code and status", async () => {
    for (const [channel, message, ...kind] of [
      ["fail", "Wrong password", "WRONG_PASSWORD", 510],
      ["missing", "No handler registered for 'missing'", null, null],
    ] as const) {
      // The error is taken apart inside the page, because code and status are properties of the
      // error object there. Null stands for a missing one, to match the table above.
      const seen = page.evaluate(
        (channel) =>
          window.host
            .request(channel)
            .catch((error: Error & { code?: string; status?: number }) => [
              error.message,
              error.code ?? null,
              error.status ?? null,
            ]),
        channel,
      );
      assert.deepEqual(await seen, [
        `Error invoking remote method '${channel}': ${message}`,
        ...kind,
      ]);
    }
  });

  await t.test("the main process knows which frame sent a request", async () => {
    const { frameUrl } = (await request("sender")) as { frameUrl: string };
    assert.match(frameUrl, /^file:.*\/fixture\/page\.html$/);
    await page.evaluate(() => {
      const frame = document.createElement("iframe");
      frame.src = "other.html";
      document.body.append(frame);
    });
    const frame = await page.waitForFrame((frame) => frame.url().includes("other.html"));
    // The frame can have its address before its script has run, so wait for window.host before
    // using it.
    await frame.waitForFunction(() => window.host);
    const sender = await frame.evaluate(() => window.host.request("sender"));
    assert.match((sender as { frameUrl: string }).frameUrl, /other\.html$/);
  });

  await t.test("pushes arrive in order", async () => {
    const numbers = Array.from({ length: 50 }, (_, index) => index);
    // The 50 requests start without waiting for each other, so the order can't come from the
    // test's own pacing.
    await Promise.all(numbers.map((number) => request("window", "send", "push", number)));
    await until(async () => (await page.evaluate(() => window.pushes.length)) === numbers.length);
    assert.deepEqual(await page.evaluate(() => window.pushes), numbers);
  });

  await t.test("reports errors from scripts without a file too", async () => {
    // Passed as a string, so the code runs as an expression that belongs to no script file. Each
    // rejection is left unhandled on purpose.
    await page.evaluate(
      `[new Error("two\\nlines"), "text", null, { password: "hunter2" }].forEach((thrown) => {
        Promise.reject(thrown);
      })`,
    );
    const getErrors = () => getEvents().filter(([name]) => name === "window page-error");
    await until(() => getErrors().length === 4);
    // An object that isn't an error is reported by its class name alone, so the password in it
    // doesn't reach the event.
    assert.deepEqual(
      getErrors().map(([, message]) => message),
      ["Error: two\nlines", "text", "null", "Object"].map((end) => `Uncaught (in promise) ${end}`),
    );
  });

  await t.test("leaves no other traces in the page's global scope", async () => {
    const names = await page.evaluate(() => window.globalsAtStart);
    assert.deepEqual(
      names.filter((name) => name === "pageApi" || /[0-9a-f]{16}/.test(name)),
      [],
    );
  });
});

test("reloads a first page that loaded before the page script", async (t) => {
  const { page, getEventNames } = await startFixture(t, { isBusy: true });
  await page.waitForFunction(() => window.host);
  const sender = await page.evaluate(() => window.host.request("sender"));
  assert.match((sender as { frameUrl: string }).frameUrl, /page\.html$/);
  await until(() => getEventNames().includes("window ready-to-show"));
  // The exact list also shows that the reload brings no second "page shows" event.
  assert.deepEqual(getEventNames(), ["page shows", "window ready-to-show"]);
});

test("reports a page script that fails, and the page works without it", async (t) => {
  // Replaces the page script with one whose connect throws as soon as it is called.
  const pageScript = 'var pageApi = { connect() { throw new Error("no bridge") } }';
  const { page, getEvents } = await startFixture(t, { pageScript });
  assert.equal(await page.title(), "Fixture");
  assert.deepEqual(getEvents()[0], ["window page-script-failed", "Error: no bridge"]);
});
