// Brings the wallet program's output onto the page as it comes.
import type { SimplewalletState } from "../../../bridge/records/zano.js";
import { $, appendLog } from "../../lib/ui/dom.js";

const DEV_LOG_CAP = 512 * 1024;
/** Thousands of lines during a scan that say nothing. */
const NOISE = /^DECRYPTING ON KEY/;
const DETAIL = /^prepare_wti_decrypted/;

/** What was printed up to the last report. */
let seen = "";

export function streamBackendOutput({ status, stdoutTail = "" }: SimplewalletState): void {
  // The rest of a line may still come.
  const end = status === "stopped" ? stdoutTail.length : stdoutTail.lastIndexOf("\n") + 1;
  const output = stdoutTail.slice(0, end);
  const lines = findAddition(seen, output)
    .split("\n")
    .filter((line) => line.trim() && !NOISE.test(line.trim()));
  seen = output;

  addToDeveloperLog(lines);
  const shown = lines.filter((line) => !DETAIL.test(line.trim()));
  if (shown.length) appendLog($("logArea"), shown.join("\n"));
}

/** Both texts are the end of the output, so that the later one may have lost its beginning. */
function findAddition(before: string, now: string): string {
  if (now.startsWith(before)) return now.slice(before.length);
  const firstLine = now.slice(0, now.indexOf("\n") + 1);
  for (let at = before.indexOf(firstLine); at >= 0; at = before.indexOf(firstLine, at + 1)) {
    if (now.startsWith(before.slice(at))) return now.slice(before.length - at);
  }
  return now;
}

function addToDeveloperLog(lines: string[]): void {
  const panel = $("devLogArea");
  if (!lines.length || !$<HTMLDialogElement>("devLogsDialog").open) return;
  const text = panel.textContent + lines.map((line) => `${line}\n`).join("");
  panel.textContent = text.length > DEV_LOG_CAP ? text.slice(-0.75 * DEV_LOG_CAP) : text;
  panel.scrollTop = panel.scrollHeight;
}
