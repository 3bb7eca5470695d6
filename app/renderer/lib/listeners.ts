import { createLogger } from "./logger.js";

/** Listeners that stay for the life of the page. One that throws is logged and holds up nobody. */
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
