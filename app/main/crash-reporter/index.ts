// Logs every failure that can take the application down or reach the user, one JSON object per line,
// and forwards failures to an upload address when the configuration file names one.
import { randomBytes } from "node:crypto";
import path from "node:path";
import { desktop, type DesktopWindow } from "../../shell/index.js";
import { handle } from "../handle.js";
import { PAGE_API } from "../window/app-pages.js";
import { describeError, type ErrorRecord } from "./error-record.js";
import { createFailureCounter } from "./failure-counter.js";
import { openLogFile } from "./log-file.js";
import { toScrubbedJson } from "./scrub.js";
import { getUnreportedComponent } from "./unreported.js";
import { createUploader } from "./upload.js";

const sessionId = randomBytes(8).toString("hex");
const countFailure = createFailureCounter();
const uploader = createUploader(`ZuderudEviduv/${desktop.appVersion}`);
let log: ReturnType<typeof openLogFile> | undefined;

/**
 * Logs a failure. One that keeps coming is logged the first time, the second, the fourth, the eighth and so on,
 * with its count: a loop would otherwise push everything else out of the log.
 */
export function report(source: string, error: unknown, meta: object = {}): void {
  const record = describeError(error);
  const count = countFailure(source, record);
  if (!isPowerOfTwo(count)) return;
  console.error(`[crash-reporter] ${source}: ${record.message}`);
  const entry = toEntry(source, record, count > 1 ? { ...meta, count } : meta);
  log?.append(entry);
  uploader.queue(entry);
}

/** Logs something that isn't a failure; it is never uploaded. */
export function note(source: string, meta: object): void {
  log?.append(toEntry(source, null, meta));
}

export function setUploadUrl(url: unknown): void {
  uploader.setUrl(url);
}

export function init(): void {
  if (log) return;
  log = openLogFile(path.join(desktop.getFolder("userData"), "crash-log.jsonl"));
  // The program that reads the output may have ended. Each line would then fail, and its report write another one.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});
  process.on("uncaughtException", (error) => report("uncaughtException", error));
  process.on("unhandledRejection", (reason) => {
    const component = getUnreportedComponent();
    if (component) console.warn(`[${component}] ${describeError(reason).message}`);
    else report("unhandledRejection", reason);
  });
  desktop.on("helper-process-gone", (details) => {
    report("child-process-gone", `child gone: ${details.type}/${details.reason}`, { details });
  });
  handle("crash:report", (payload, sender) => {
    report("renderer", payload, { senderFrameUrl: sender.frameUrl });
    return { ok: true as const };
  });
}

/** Watches the page process of a window; call it before the window's first page loads. */
export function attachWindow(window: DesktopWindow): void {
  window.on("page-process-gone", (details) => {
    report("render-process-gone", `renderer gone: ${details.reason}`, { details });
  });
  window.on("unresponsive", () => report("unresponsive", "renderer event loop unresponsive"));
  window.on("page-error", ({ frameUrl, ...error }) => {
    report("renderer", error, { senderFrameUrl: frameUrl });
  });
  window.on("page-script-failed", (error) => {
    report("page-api-failed", error, { pageApi: PAGE_API });
  });
}

function isPowerOfTwo(count: number): boolean {
  return Number.isInteger(Math.log2(count));
}

function toEntry(source: string, error: ErrorRecord | null, meta: object): string {
  return toScrubbedJson({
    ts: new Date().toISOString(),
    sessionId,
    appVersion: desktop.appVersion,
    platform: process.platform,
    arch: process.arch,
    source,
    error,
    meta,
  });
}
