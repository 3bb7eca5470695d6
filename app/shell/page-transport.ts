// The page's end of the connection to the main process. The source of this function runs in every page
// before the page's first script, so it uses nothing from outside its own body.
import type { PageHost } from "./desktop.js";

/** `args` is an object with a length, because JSON would turn undefined elements of an array into null. */
export interface PageRequest {
  id: number;
  channel: string;
  args: ArrayLike<unknown>;
}

/** From the page: a request, or what happened there. */
export type PageMessage =
  | PageRequest
  | { hasScript: true }
  | { scriptFailure: string }
  | { isHidden: boolean }
  | { refusedWindow: string };

/** The kind of failure according to the handler, for pages that distinguish several. */
export interface FailureKind {
  code?: string;
  /** The status code of an outside service; 0 when it didn't respond. */
  status?: number;
}

/** To the page: the answer to a request, or a push. */
export type PageDelivery =
  | { id: number; value?: unknown }
  | { id: number; error: string; kind: FailureKind }
  | { channel: string; payload?: unknown };

export function createPageTransport(send: (message: PageMessage) => void) {
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const subscriptions = new Set<{ channel: string; listener: (payload: unknown) => void }>();
  let lastId = 0;

  const host: PageHost = {
    request: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        send({ id, channel, args: { ...args, length: args.length } });
        calls.set(id, { resolve, reject });
      }),
    subscribe(channel, listener) {
      const subscription = { channel, listener };
      subscriptions.add(subscription);
      return () => void subscriptions.delete(subscription);
    },
  };

  function receive(text: string): void {
    const message = JSON.parse(text) as PageDelivery;
    if ("channel" in message) {
      for (const { channel, listener } of subscriptions) {
        if (channel === message.channel) listener(message.payload);
      }
      return;
    }
    const call = calls.get(message.id);
    calls.delete(message.id);
    if ("error" in message) {
      call?.reject(Object.assign(new Error(message.error), message.kind));
    } else call?.resolve(message.value);
  }

  return { host, receive };
}
