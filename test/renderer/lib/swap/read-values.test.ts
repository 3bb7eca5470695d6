/*
 * Checks that times in many spellings, as text or as seconds or milliseconds, give the same
 * millisecond timestamp.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { readTime } from "../../../../app/renderer/lib/swap/read-values.js";

// New York is behind UTC, so a time misread as local would come out hours off.
process.env.TZ = "America/New_York";

test("a service's time is in UTC unless it names a zone", () => {
  const ten = Date.UTC(2026, 4, 1, 10);
  const cases: [value: unknown, time: number][] = [
    ["2026-05-01T10:00:00", ten],
    ["2026-05-01 10:00:00.000000", ten],
    ["2026-05-01T10:00:00.000Z", ten],
    ["2026-05-01T06:00:00-04:00", ten],
    ["2026-05-01 12:00:00+02", ten],
    ["Fri, 01 May 2026 10:00:00 GMT", ten],
    [ten / 1000, ten],
    [` ${ten} `, ten],
    [String(ten / 1000), ten],
    ["2026", Date.UTC(2026, 0)],
    ["soon", 0],
  ];
  for (const [value, time] of cases) assert.equal(readTime(value), time, String(value));
});
