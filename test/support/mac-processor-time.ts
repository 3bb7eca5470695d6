import { mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { TestContext } from "node:test";
import { dataFolder } from "./data-folder.js";

/**
 * Pretends to run on macOS, where this shell command tells how much processor time any program has spent.
 * Returns a function that replaces the command.
 */
export function pretendMacProcessorTime(t: TestContext, command: string): (next: string) => void {
  const folder = mkdtempSync(path.join(dataFolder, "tools-"));
  const { PATH } = process.env;
  const tell = (next: string) => {
    const script = `#!/bin/sh
case "$*" in
*time=*) ${next} ;;
*) PATH='${PATH}' exec ps "$@" ;;
esac
`;
    writeFileSync(path.join(folder, "ps"), script, { mode: 0o755 });
  };
  tell(command);
  const platform = Object.getOwnPropertyDescriptor(process, "platform")!;
  process.env.PATH = `${folder}:${PATH}`;
  Object.defineProperty(process, "platform", { ...platform, value: "darwin" });
  t.after(() => {
    process.env.PATH = PATH;
    Object.defineProperty(process, "platform", platform);
  });
  return tell;
}
