import type { EventEmitter } from "node:events";
import type { DesktopEvents } from "./desktop.js";

interface LifecycleOptions {
  events: EventEmitter<DesktopEvents>;
  closeWindows: () => void;
  /** Resolves when no browser process is left. */
  endBrowser: () => Promise<void>;
}

/** Quits the application. A listener may hold the quit back to clean up, and then calls `quit` again. */
export function createLifecycle({ events, closeWindows, endBrowser }: LifecycleOptions) {
  let stage: "running" | "ending" | "held" = "running";

  async function end(): Promise<void> {
    let isHeld = false;
    events.emit("will-quit", { hold: () => (isHeld = true) });
    if (isHeld) {
      stage = "held";
      return;
    }
    await endBrowser();
    events.emit("quit");
    process.exit(0);
  }

  function quit(): void {
    if (stage === "ending") return;
    const isFirst = stage === "running";
    stage = "ending";
    if (isFirst) events.emit("before-quit");
    closeWindows();
    setImmediate(() => void end());
  }

  return { quit, isQuitting: () => stage !== "running" };
}
