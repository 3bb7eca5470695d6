/*
 * Keeps at most one handler for each channel and answers requests with it. An answer first waits
 * for the provided loader whose beginning matches the channel, so a handler that the loading adds
 * is there for the lookup.
 */
import type { RequestHandler, RequestRegistry } from "./desktop.js";

export function createRequestRegistry(): RequestRegistry {
  const handlers = new Map<string, { handler: RequestHandler; once: boolean }>();
  const provided: {
    beginning: string;
    load: () => Promise<unknown>;
    loading?: Promise<unknown>;
  }[] = [];

  function add(channel: string, handler: RequestHandler, once: boolean): void {
    if (handlers.has(channel)) throw new Error(`The channel ${channel} has a handler already`);
    handlers.set(channel, { handler, once });
  }

  async function load(channel: string): Promise<void> {
    // The first match in the order of the `provide` calls wins. Its promise is kept, so requests
    // that arrive together share one load.
    const found = provided.find(({ beginning }) => channel.startsWith(beginning));
    if (found) await (found.loading ??= found.load());
  }

  return {
    provide: (beginning, load) => void provided.push({ beginning, load }),
    handle: (channel, handler) => add(channel, handler, false),
    handleOnce: (channel, handler) => add(channel, handler, true),
    removeHandler: (channel) => void handlers.delete(channel),
    async answer(channel, sender, ...args) {
      // Even if the channel has its handler already, that may need a module which is still loading.
      await load(channel);
      const entry = handlers.get(channel);
      if (!entry) throw new Error(`No handler registered for '${channel}'`);
      // Removed before the call, so a second request is refused even while the handler still runs.
      if (entry.once) handlers.delete(channel);
      return entry.handler(sender, ...args);
    },
  };
}
