// The main process's end of the connection to a page: identifies the frame that sends a request, answers it,
// and delivers pushes.
import { randomBytes } from "node:crypto";
import type { AppWindow } from "./browser.js";
import type { PageError, RequestRegistry } from "./desktop.js";
import { readPageError } from "./page-error.js";
import { installPageHabits } from "./page-habits.js";
import {
  createPageTransport,
  type FailureKind,
  type PageDelivery,
  type PageMessage,
  type PageRequest,
} from "./page-transport.js";

/** A page that takes longer than this to handle a message counts as unresponsive. */
const PAGE_ANSWER_LIMIT_MS = 15_000;

interface PageEvents {
  scriptFailed: (error: Error) => void;
  unresponsive: () => void;
  minimized: (value: boolean) => void;
  windowRefused: (url: string) => void;
  threw: (error: PageError) => void;
}

export function servePages(
  window: AppWindow,
  requests: RequestRegistry,
  pageScript: string,
  events: PageEvents,
) {
  const { page } = window;
  const secret = randomBytes(16).toString("hex");
  const receiver = `receive_${secret}`;
  const binding = `send_${secret}`;
  const frameUrls = new Map<string, string>();
  const contexts = new Map<number, { uniqueId: string; frameId: string }>();
  /** The contexts that began with the page script. */
  const scripted = new WeakSet<object>();
  let serve: () => void;
  const served = new Promise<void>((resolve) => (serve = resolve));
  /** Runs from a delivery until the page responds. */
  let silence: NodeJS.Timeout | undefined;

  function deliver(contextId: string, message: PageDelivery): void {
    silence ??= setTimeout(events.unresponsive, PAGE_ANSWER_LIMIT_MS).unref();
    const expression = `${receiver}(${JSON.stringify(JSON.stringify(message))})`;
    page
      .send("Runtime.evaluate", { expression, uniqueContextId: contextId })
      // The page may be gone by now.
      .catch(() => {})
      .finally(() => {
        clearTimeout(silence);
        silence = undefined;
      });
  }

  function getFrameUrl(contextId = 0): string | null {
    return frameUrls.get(contexts.get(contextId)?.frameId ?? "") ?? null;
  }

  async function answer(contextId: number, { id, channel, args }: PageRequest): Promise<void> {
    const context = contexts.get(contextId);
    await served;
    // The page may be gone by now.
    if (!context || contexts.get(contextId) !== context) return;
    const frameUrl = getFrameUrl(contextId);
    try {
      const value = await requests.answer(channel, { frameUrl }, ...Array.from(args));
      deliver(context.uniqueId, { id, value });
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const message = `Error invoking remote method '${channel}': ${reason}`;
      deliver(context.uniqueId, { id, error: message, kind: kindOf(error) });
    }
  }

  page.on("Page.frameNavigated", ({ frame }) => frameUrls.set(frame.id, frame.url));
  page.on("Page.navigatedWithinDocument", ({ frameId, url }) => frameUrls.set(frameId, url));
  page.on("Page.frameDetached", ({ frameId }) => frameUrls.delete(frameId));
  page.on("Runtime.executionContextCreated", ({ context }) => {
    const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean };
    if (isDefault) contexts.set(context.id, { uniqueId: context.uniqueId, frameId });
  });
  page.on("Runtime.executionContextDestroyed", ({ executionContextId }) =>
    contexts.delete(executionContextId),
  );
  page.on("Runtime.executionContextsCleared", () => contexts.clear());
  page.on("Runtime.exceptionThrown", ({ exceptionDetails }) => {
    const { executionContextId = 0 } = exceptionDetails;
    const context = contexts.get(executionContextId);
    // A page that began without the script can only fail, and is loaded again.
    if (context && !scripted.has(context)) return;
    events.threw({ ...readPageError(exceptionDetails), frameUrl: getFrameUrl(executionContextId) });
  });
  page.on("Runtime.bindingCalled", ({ payload, executionContextId }) => {
    const message = JSON.parse(payload) as PageMessage;
    if ("hasScript" in message) scripted.add(contexts.get(executionContextId) ?? {});
    else if ("scriptFailure" in message) events.scriptFailed(new Error(message.scriptFailure));
    else if ("isHidden" in message) events.minimized(message.isHidden);
    else if ("refusedWindow" in message) events.windowRefused(message.refusedWindow);
    else void answer(executionContextId, message);
  });

  const source = createPageScript(receiver, binding, pageScript);
  const installed = Promise.all([
    page.send("Runtime.enable"),
    page.send("Runtime.addBinding", { name: binding }),
    page.send("Page.addScriptToEvaluateOnNewDocument", { source }),
  ]);
  // Callers that await it see the failure. If the window closes before that, no one has to.
  installed.catch(() => {});

  return {
    /** Resolves once every later page will get the script. A page that loads before may lack it. */
    installed,
    /** Starts answering the pages' requests, including those that have already arrived. */
    serve: serve!,
    /** Whether the page has the script. A new window's blank page counts too, because the next page will have it. */
    async hasScript(): Promise<boolean> {
      const expression = `location.href === "about:blank" || typeof ${receiver} === "function"`;
      // Rejects if the next page replaces this one at that moment.
      const answer = await page.send("Runtime.evaluate", { expression }).catch(() => undefined);
      return answer?.result.value !== false;
    },
    /** Runs in an isolated world, which the page's scripts can't see, because the text may be a secret. */
    async writeClipboard(text: string): Promise<void> {
      const { executionContextId } = await page.send("Page.createIsolatedWorld", {
        frameId: window.id,
      });
      await page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
      const { exceptionDetails } = await page.send("Runtime.evaluate", {
        expression: `navigator.clipboard.writeText(${JSON.stringify(text)})`,
        contextId: executionContextId,
        userGesture: true,
        awaitPromise: true,
      });
      page.tell("Emulation.setFocusEmulationEnabled", { enabled: false });
      if (exceptionDetails) throw new Error("The text could not be copied");
    },
    push(channel: string, payload: unknown): void {
      for (const { uniqueId, frameId } of contexts.values()) {
        if (frameId === window.id) deliver(uniqueId, { channel, payload });
      }
    },
  };
}

export type Pages = ReturnType<typeof servePages>;

function kindOf(error: unknown): FailureKind {
  const { code, status } = Object(error) as Record<string, unknown>;
  return {
    ...(typeof code === "string" && { code }),
    ...(typeof status === "number" && { status }),
  };
}

/**
 * The page's scripts can list the properties of their global object, but not global constants. So the
 * function that receives messages is a constant with a name that can't be guessed.
 */
function createPageScript(receiver: string, binding: string, pageScript: string): string {
  return `const ${receiver} = (() => {
    "use strict";
    const sendText = globalThis.${binding};
    delete globalThis.${binding};
    const send = (message) => sendText(JSON.stringify(message));
    send({ hasScript: true });
    const { host, receive } = (${createPageTransport.toString()})(send);
    (${installPageHabits.toString()})(send);
    try {
      ${pageScript && `${pageScript}\npageApi.connect(host);`}
    } catch (error) {
      send({ scriptFailure: String(error) });
    }
    return receive;
  })();`;
}
