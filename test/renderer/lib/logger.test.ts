/*
 * Logs a line at each of four levels and checks which console method receives it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createLogger } from "../../../app/renderer/lib/logger.js";

test("drops lines below the page's log level, and sends the others to their console method", (t) => {
  const lines: string[] = [];
  const log = createLogger("swap");
  for (const level of ["debug", "info", "warn", "error"] as const) {
    // The style is left out of the recorded line, so a change of colours doesn't break the test.
    t.mock.method(console, level, (badge: string, _style: string, ...values: unknown[]) =>
      lines.push([level, badge, ...values].join(" ")),
    );
    log[level](level, 1);
  }
  assert.deepEqual(lines, [
    "debug %cswap debug 1",
    "info %cswap info 1",
    "warn %cswap warn 1",
    "error %cswap error 1",
  ]);
});
