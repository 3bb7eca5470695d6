import assert from "node:assert/strict";
import { test } from "node:test";
import { findExcess } from "../../../app/main/config/change-limits.js";

test("a change is of a bounded depth and size", () => {
  const nested = (levels: number): object => (levels > 1 ? { a: nested(levels - 1) } : { a: 1 });
  const cases: [change: object, excess: string][] = [
    [nested(16), ""],
    [nested(17), `${Array(16).fill("a").join(".")} is not plain data`],
    [{ list: [0, nested(15)] }, `list[1].${Array(14).fill("a").join(".")} is not plain data`],
    [{ ["k".repeat(100)]: nested(16) }, `${"k".repeat(80)} is not plain data`],
    [{ list: Array(99_998).fill(0) }, ""],
    [{ list: Array(99_999).fill(0) }, "the settings hold too many values"],
  ];
  for (const [change, excess] of cases) assert.equal(findExcess(change), excess);
});
