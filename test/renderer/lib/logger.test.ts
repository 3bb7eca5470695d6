import assert from "node:assert/strict";
import { test } from "node:test";
import { createLogger, setLogLevel } from "../../../app/renderer/lib/logger.js";

test("lines below the page's level are dropped, the others reach their channel", (t) => {
  const lines: string[] = [];
  for (const channel of ["log", "warn", "error"] as const) {
    t.mock.method(console, channel, (badge: string, _style: string, ...values: unknown[]) =>
      lines.push([channel, badge, ...values].join(" ")),
    );
  }
  t.after(() => setLogLevel("info"));
  const log = createLogger("swap");
  const writeAll = () => {
    lines.length = 0;
    for (const level of ["debug", "info", "warn", "error"] as const) log[level](level, 1);
    return lines.length;
  };

  assert.equal(writeAll(), 3);
  assert.deepEqual(lines, ["log %cswap info 1", "warn %cswap warn 1", "error %cswap error 1"]);
  setLogLevel("error");
  assert.equal(writeAll(), 1);
  setLogLevel("verbose");
  assert.equal(writeAll(), 1);
  setLogLevel("debug");
  assert.equal(writeAll(), 4);
});
