// A third-party component may leave promises behind that reject unhandled, although its caller already got the
// error. In the crash log each of them would look like a crash of the application.
import { AsyncLocalStorage } from "node:async_hooks";

const component = new AsyncLocalStorage<string>();

/** Runs a call into a component: rejections that it leaves behind, now or later, only go to the console. */
export function runUnreported<T>(name: string, call: () => T): T {
  return component.run(name, call);
}

/** Tells a listener of unhandled rejections which component left the rejection behind, if it was one. */
export function getUnreportedComponent(): string | undefined {
  return component.getStore();
}
