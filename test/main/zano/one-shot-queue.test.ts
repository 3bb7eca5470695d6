import assert from "node:assert/strict";
import { test } from "node:test";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { redactKeyMaterial, serializeOneShot } from "../../../app/main/zano/one-shot.js";

test("removes keys and seed phrases from a wallet program's output", () => {
  const key = "0123456789abcdefABCDEF0123456789".repeat(2);
  const words = (count: number) => Array<string>(count).fill("word").join(" ");
  const cases = [
    [`view secret:  ${key}\nok`, "view secret: [redacted]\nok"],
    [`hash ${key}`, "hash [redacted]"],
    [`id ${key.slice(1)}`, `id ${key.slice(1)}`],
    [`Seed: ${words(25)}.`, "Seed: [redacted]."],
    [words(24), words(24)],
  ];
  for (const [text, redacted] of cases) assert.equal(redactKeyMaterial(text), redacted);
});

test("one-shot runs follow one another, even after one that failed", async () => {
  const log: string[] = [];
  const run = (name: string, failure?: Error) =>
    serializeOneShot(async () => {
      log.push(`${name} starts`);
      await Promise.resolve();
      log.push(`${name} ends`);
      if (failure) throw failure;
      return name;
    });
  const [first, second] = await Promise.allSettled([run("a", new Error("no")), run("b")]);
  assert.deepEqual(log, ["a starts", "a ends", "b starts", "b ends"]);
  assert.equal(first.status, "rejected");
  assert.deepEqual(second, { status: "fulfilled", value: "b" });
});

test("nothing keeps the result of a one-shot run, which may be a seed phrase", async () => {
  setFlagsFromString("--expose-gc");
  const collectGarbage = runInNewContext("gc") as () => void;
  async function run(): Promise<WeakRef<object>> {
    return new WeakRef(await serializeOneShot(async () => ({ seed: "word" })));
  }
  const answer = await run();
  // A weak reference keeps its target until the end of the turn in which it was made.
  await new Promise((resolve) => setTimeout(resolve));
  collectGarbage();
  assert.equal(answer.deref(), undefined);
});
