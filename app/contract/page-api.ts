// Runs in every page before the page's first script, and is the page's only connection to the main process.
import { methods, type Method, type RequestMethod } from "./methods.js";

type Listener = (payload: unknown) => void;

/** What the desktop shell gives this script. */
interface PageHost {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  subscribe(channel: string, listener: Listener): () => void;
}

/** The shell puts this before the message of an error that a request's handler threw. */
const requestPrefix = /^Error invoking remote method '[^']+':\s*/;

export function connect(host: PageHost): void {
  /** Never throws and never waits: a page that can't report an error continues without. */
  function post(channel: string, createPayload: () => unknown): void {
    try {
      host.request(channel, createPayload()).catch(() => {});
    } catch {
      // The main process doesn't listen yet, or the payload can't be read.
    }
  }

  async function request(channel: string, values: unknown[]): Promise<unknown> {
    try {
      return await host.request(channel, ...values);
    } catch (error) {
      if (error instanceof Error) error.message = error.message.replace(requestPrefix, "");
      throw error;
    }
  }

  function subscribe(channel: string, label: string, callback?: Listener): () => void {
    return host.subscribe(channel, (payload) => {
      try {
        callback?.(payload);
      } catch (error) {
        console.error(`${label}:`, error);
        post("crash:report", () => {
          const { message, stack } = Object(error) as Partial<Error>;
          return { kind: "callback-threw", message: message || String(error), stack, label };
        });
      }
    });
  }

  function createMethod(name: string, method: Method): (...values: unknown[]) => unknown {
    if ("on" in method) {
      return (callback) => subscribe(method.on, method.label ?? name, callback as Listener);
    }
    if ("post" in method) return (value) => post(method.post, () => value);
    if ("plugin" in method) {
      return (channel, ...values) =>
        request("plugin:invoke", [`${method.plugin}${String(channel)}`, ...values]);
    }
    return (...values) => request(method[0], toArgument(method, values));
  }

  for (const [object, table] of Object.entries(methods)) {
    const api: Record<string, unknown> = {};
    for (const [name, method] of Object.entries<Method>(table)) {
      api[name] = createMethod(name, method);
    }
    Object.assign(globalThis, { [object]: api });
  }
}

/** The argument that a request carries, if any. */
function toArgument([, ...shape]: RequestMethod, values: unknown[]): unknown[] {
  const [first] = shape;
  if (first === undefined) return [];
  if (first === true) return values.slice(0, 1);
  if (typeof first === "object") return [first];
  return [Object.fromEntries(shape.map((field, index) => [field, values[index]]))];
}
