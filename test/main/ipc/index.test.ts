/*
 * Loads every area through the index while one camera channel is already taken, and checks that
 * the other areas still answer.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { desktop } from "../../../app/shell/index.js";
import { request } from "../../support/request.js";

test("an area that fails to load loses only its own channels, and is reported", async (t) => {
  const report = t.mock.method(console, "error", () => {});
  // Has to come before the import, so that the camera area fails when it registers the same
  // channel.
  desktop.requests.handle("camera:access", () => "taken");
  await import("../../../app/main/ipc/index.js");

  assert.equal(await request("wallet:fileExists", import.meta.filename), true);
  await assert.rejects(request("camera:open-settings"), /No handler registered/);
  assert.match(String(report.mock.calls[0]?.arguments[0]), /require-failed: .*camera:access/);
});
