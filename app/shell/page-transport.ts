// The page's end of the road to the main process. The text of this function runs in every page before
// the page's first script, so it uses nothing from outside its own body.
import type { PageHost } from "./desktop.js";

/** `args` is a record with a length, because absent arguments stay absent in one. */
export interface PageRequest {
  id: number;
  channel: string;
  args: ArrayLike<unknown>;
}

/** From the page: a request, or what happened there. */
export type PageMessage =
  PageRequest | { scriptFailure: string } | { isHidden: boolean } | { refusedWindow: string };

/** What kind of failure the handler said it was, where a page tells several apart. */
export interface FailureKind {
  code?: string;
  /** As a service outside numbers its refusals; 0 when it gave no answer. */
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
