import assert from "node:assert/strict";
import { test } from "node:test";
import { methods } from "../../../app/contract/methods.js";
import { desktop } from "../../../app/shell/index.js";

test("whichever swap request a page sends first, its module provides the handler", async (t) => {
  const { requests } = desktop;
  const provide = t.mock.method(requests, "provide", () => {});
  await import("../../../app/main/swap/requests.js");
  const subjects = provide.mock.calls.map(
    (call) => call.arguments as Parameters<typeof requests.provide>,
  );
  const asked = Object.values(methods.zano)
    .flatMap((method) => (0 in method ? [method[0]] : []))
    .filter((channel) => /^(\w*swap2?|zavar\w*|wc|bridge):/.test(channel));

  const handle = t.mock.method(requests, "handle", () => {});
  for (const subject of subjects) {
    const [beginning, load] = subject;
    handle.mock.resetCalls();
    await load();
    const answered = handle.mock.calls.map((call) => call.arguments[0]);
    const expected = asked.filter(
      (channel) => subjects.find(([start]) => channel.startsWith(start)) === subject,
    );
    assert.deepEqual(answered.toSorted(), expected.toSorted(), beginning);
    assert.notEqual(answered.length, 0, beginning);
  }
});
