import type { TestContext } from "node:test";

/** Ends what was started last before all else: the applications of a test may work in one folder. */
export function lastFirst(context: Pick<TestContext, "after">): Pick<TestContext, "after"> {
  const ends: (() => unknown)[] = [];
  context.after(async () => {
    for (const end of ends.reverse()) await end();
  });
  return { after: (end) => void ends.push(end as () => unknown) };
}
