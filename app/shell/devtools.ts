// The browser's DevTools protocol over a pair of pipes. Each message is JSON and ends in a NUL.
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** The browser itself, or one of its pages. A command's promise stays pending when the browser ends. */
export interface Session {
  send<C extends keyof Commands>(
    method: C,
    ...params: Commands[C]["paramsType"]
  ): Promise<Commands[C]["returnType"]>;
  /** Sends a command and ignores failures, because the page or the browser can be gone at any moment. */
  tell<C extends keyof Commands>(method: C, ...params: Commands[C]["paramsType"]): void;
  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): void;
}

export interface Connection extends Session {
  openSession(sessionId: string): Session;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Call {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

export function connect(output: Writable, input: Readable): Connection {
  const calls = new Map<number, Call>();
  const sessions = new Map<string | undefined, EventEmitter>();
  let lastId = 0;
  let unread = "";

  function openSession(sessionId?: string): Session {
    const events = new EventEmitter();
    sessions.set(sessionId, events);
    const send: Session["send"] = (method, ...[params]) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        calls.set(id, { resolve, reject });
        output.write(`${JSON.stringify({ id, sessionId, method, params })}\0`);
      });
    return {
      send,
      tell: (...command) => void send(...command).catch(() => {}),
      on: (event, listener) => void events.on(event, listener),
    };
  }

  function receive({ id, sessionId, method, params, result, error }: Message): void {
    if (method) return void sessions.get(sessionId)?.emit(method, params);
    const call = calls.get(id!);
    calls.delete(id!);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }

  input.setEncoding("utf8").on("data", (text: string) => {
    const messages = (unread + text).split("\0");
    unread = messages.pop()!;
    for (const message of messages) receive(JSON.parse(message) as Message);
  });
  // When the browser ends, it closes the pipe even while something is being written.
  output.on("error", () => {});
  input.on("error", () => {});

  return { ...openSession(), openSession };
}
