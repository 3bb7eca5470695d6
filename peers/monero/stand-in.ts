// The wallet program that misbehaves, for an application that starts it as its own.
import { writeFileSync } from "node:fs";
import path from "node:path";
import { temporaryFolder } from "../../test/support/temporary-folder.js";
import { buildProgram } from "../build-program.js";
import type { ProgramBehaviour } from "./behaviour.js";

/** For the shell a start, for JavaScript a text and a comment. */
const FIRST_LINES = `#!/bin/sh
":" //; exec node "$0" "$@"`;

export async function provideMisbehavingProgram(behaviour: ProgramBehaviour = {}) {
  const file = path.join(temporaryFolder(), "behaviour.json");
  const behave = (next: ProgramBehaviour) => writeFileSync(file, JSON.stringify(next));
  behave(behaviour);
  return {
    program: await buildProgram({
      entry: path.join(import.meta.dirname, "wallet-program.ts"),
      name: "monero/monero-wallet-rpc",
      firstLines: FIRST_LINES,
    }),
    /** The program needs it in its environment, and so does the application that starts it. */
    env: { MONERO_STAND_IN: file },
    /** Counts from now on, in place of all that was said before. */
    behave,
  };
}
