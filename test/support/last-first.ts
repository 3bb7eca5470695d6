import type { TestContext } from "node:test";

/** Runs the clean-up steps in reverse order, since the applications of a test may share a folder. */
export function lastFirst(context: Pick<TestContext, "after">): Pick<TestContext, "after"> {
  const ends: (() => unknown)[] = [];
  context.after(async () => {
    for (const end of ends.reverse()) await end();
  });
  return { after: (end) => void ends.push(end as () => unknown) };
}
