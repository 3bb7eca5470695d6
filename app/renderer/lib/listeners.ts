import { createLogger } from "./logger.js";

/** Listeners that stay for the life of the page. If one throws, the error is logged and the others still run. */
export function createListeners<Values extends unknown[]>(tag: string) {
  type Listener = (...values: Values) => void;
  const log = createLogger(tag);
  const listeners: Listener[] = [];

  const add = (listener: Listener): void => void listeners.push(listener);
  const tell = (...values: Values): void => {
    for (const listener of listeners) {
      try {
        listener(...values);
      } catch (error) {
        log.warn("a listener failed:", error instanceof Error ? error.message : error);
      }
    }
  };
  return { add, tell };
}
