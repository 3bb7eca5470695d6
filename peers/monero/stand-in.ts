// The wallet program that misbehaves, for an application that starts it as its own.
import { writeFileSync } from "node:fs";
import path from "node:path";
import { temporaryFolder } from "../../test/support/temporary-folder.js";
import { buildProgram } from "../build-program.js";
import type { ProgramBehaviour } from "./behaviour.js";
import { REAL_WALLET_PROGRAM } from "./programs.js";

/** The shell starts the program with these lines. JavaScript reads them as a string and a comment. */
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
    /** For the program's environment, and so for that of the application which starts it. */
    env: { MONERO_STAND_IN: file, MONERO_REAL_PROGRAM: REAL_WALLET_PROGRAM },
    /** Replaces the program's whole behaviour from now on. */
    behave,
  };
}
