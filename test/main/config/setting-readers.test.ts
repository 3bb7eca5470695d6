import assert from "node:assert/strict";
import { test } from "node:test";
import { isRpcPort } from "../../../app/main/config/setting-readers.js";

test("a port is an integer and never a string", () => {
  for (const port of [1, 65535]) assert.equal(isRpcPort(port), true);
  for (const port of [0, 65536, 12.5, "12233", "1@other.example:80", null, NaN]) {
    assert.equal(isRpcPort(port), false, String(port));
  }
});
