import assert from "node:assert/strict";
import { test } from "node:test";
import * as settings from "../../app/contract/build-settings.js";

test("no address in use is retired: users who choose it would lose it at the next start", () => {
  const { RETIRED_VALUES, ...current } = settings;
  const inUse = JSON.stringify(current);
  assert.deepEqual(
    RETIRED_VALUES.filter((value) => inUse.includes(JSON.stringify(value))),
    [],
  );
});
