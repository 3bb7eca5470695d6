// A file whose drive takes some seconds to wake up.
import { execFileSync, spawn } from "node:child_process";
import { linkSync, renameSync } from "node:fs";

const SLEEP_S = 2;

/** From now on, opening the file takes until its drive is awake. Needs a system with named pipes. */
export function letDriveSleep(file: string): void {
  const [pipe, content] = [`${file}.pipe`, `${file}.content`];
  execFileSync("mkfifo", [pipe]);
  renameSync(file, content);
  // Opening a named pipe takes until someone writes to it, under whichever name.
  linkSync(pipe, file);
  // The pipe stays open for a while, because an attempt may have found it just before it was replaced.
  const wake = `sleep ${SLEEP_S}; mv "$1" "$2"; sleep 1 <> "$3"`;
  spawn("sh", ["-c", wake, "sh", content, file, pipe], { stdio: "ignore" });
}
