// Streams the wallet program's output into the page.
import type { SimplewalletState } from "../../../contract/records/zano.js";
import { $, appendLog } from "../../lib/ui/dom.js";

const DEV_LOG_CAP = 512 * 1024;
/** A scan prints thousands of these lines, and they tell nothing. */
const NOISE = /^DECRYPTING ON KEY/;
const DETAIL = /^prepare_wti_decrypted/;

/** The output up to the last report, in whole lines. */
let seen = "";

export function streamBackendOutput({ status, stdoutTail = "" }: SimplewalletState): void {
  // The last line may still be incomplete.
  const end = status === "stopped" ? stdoutTail.length : stdoutTail.lastIndexOf("\n") + 1;
  const output = stdoutTail.slice(0, end);
  const lines = listLines(output.slice(measureOverlap(seen, output)));
  seen = output;

  addToDeveloperLog(lines);
  const shown = lines.filter((line) => !DETAIL.test(line.trim()));
  if (shown.length) appendLog($("logArea"), shown.join("\n"));
}

/** The developer log's initial text. New lines are added to it while the log is open. */
export function getBackendOutput(): string {
  return joinLines(listLines(seen));
}

const joinLines = (lines: string[]) => lines.map((line) => `${line}\n`).join("");

function listLines(output: string): string[] {
  return output.split("\n").filter((line) => line.trim() && !NOISE.test(line.trim()));
}

/**
 * Both texts are the end of the output, and the later one may have lost its beginning. Returns how much of
 * `now` was already in `before`. Reads each text only once, because a scan prints thousands of identical
 * lines.
 */
function measureOverlap(before: string, now: string): number {
  if (now.startsWith(before)) return before.length;
  // For each beginning of `now`, the length of the longest shorter beginning that it also ends with.
  const shorter = new Uint32Array(now.length + 1);
  const extend = (length: number, character: string) => {
    let matched = length;
    while (matched > 0 && now[matched] !== character) matched = shorter[matched]!;
    return now[matched] === character ? matched + 1 : 0;
  };
  for (let at = 1; at < now.length; at++) shorter[at + 1] = extend(shorter[at]!, now[at]!);
  let overlap = 0;
  for (let at = 0; at < before.length; at++) overlap = extend(overlap, before[at]!);
  return overlap;
}

function addToDeveloperLog(lines: string[]): void {
  const panel = $("devLogArea");
  if (!lines.length || !$<HTMLDialogElement>("devLogsDialog").open) return;
  const text = panel.textContent + joinLines(lines);
  panel.textContent = text.length > DEV_LOG_CAP ? text.slice(-0.75 * DEV_LOG_CAP) : text;
  panel.scrollTop = panel.scrollHeight;
}
