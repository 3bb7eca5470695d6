// A component from outside may leave promises behind that fail unobserved, though whoever asked it has
// been told. In the crash log each of them would read as a crash of ours.
import { AsyncLocalStorage } from "node:async_hooks";

const component = new AsyncLocalStorage<string>();

/** Runs a call into a component: rejections that it leaves behind, now or later, are logged only. */
export function runUnreported<T>(name: string, call: () => T): T {
  return component.run(name, call);
}

/** Inside the listener of a rejection: the component that left it behind, if it was one. */
export function getUnreportedComponent(): string | undefined {
  return component.getStore();
}
