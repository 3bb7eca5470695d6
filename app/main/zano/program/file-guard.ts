// Looks after a wallet's file when the application has ended. Its program may go on with a scan for hours, and then
// saves, although the user may have put another wallet in place of the file meanwhile.
import { type ChildProcess, spawn } from "node:child_process";
import { MARK_BYTES } from "../../wallet-program/file-mark.js";

/** Reads the file's mark from its input, which ends with the application. A file that can't be read is left alone. */
const SCRIPT = `
while read -r line; do mark=$line; done
while kill -0 "$1" 2>/dev/null; do
  found=$(head -c ${MARK_BYTES} "$2" 2>/dev/null | od -An -v -tx1 | tr -d ' \\n')
  if [ -n "$mark" ] && [ -n "$found" ] && [ "$found" != "$mark" ]; then
    kill -KILL "$1"
    exit
  fi
  sleep 1
done`;

export function startFileGuard(program: ChildProcess, walletFile: string) {
  // On Windows the application itself stays, without a window, until its programs have ended.
  if (process.platform === "win32") return { noteMark: (_mark: string | null) => {} };
  const guard = spawn("/bin/sh", ["-c", SCRIPT, "sh", String(program.pid), walletFile], {
    detached: true,
    stdio: ["pipe", "ignore", "ignore"],
  });
  const input = guard.stdin;
  for (const part of [guard, input]) part.on("error", () => {});
  guard.unref();
  (input as unknown as { unref: () => void }).unref();
  program.once("exit", () => input.end());
  return { noteMark: (mark: string | null) => void input.write(`${mark ?? ""}\n`) };
}
