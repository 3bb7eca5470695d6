// Builds the stand-in program for tests and the sandbox, and creates wallet files for it.
import path from "node:path";
import { buildProgram } from "../build-program.js";
import { writeSeed } from "./keys.js";
import { writeWallet } from "./session.js";
import { newWallet } from "./wallet-file.js";

/**
 * The shell starts the program and finds out whether SIGPIPE is ignored. JavaScript reads a string and a comment. With a
 * single arena, all memory comes from the heap, as in the real program while it waits for its password.
 */
const FIRST_LINES = `#!/bin/sh
":" //; sh -c 'kill -PIPE $$' && export ZANO_STAND_IN_OUTLIVES_READER=yes; export MALLOC_ARENA_MAX=1; exec node "$0" "$@"`;

export const buildSimplewallet = (): Promise<string> =>
  buildProgram({
    entry: path.join(import.meta.dirname, "program.ts"),
    name: "simplewallet",
    firstLines: FIRST_LINES,
  });

export interface CreatedWallet {
  file: string;
  password: string;
  address: string;
  seed: string;
}

export function createWalletFile(file: string, password: string): CreatedWallet {
  const wallet = newWallet(Math.floor(Date.now() / 1000));
  writeWallet({ file, password, wallet });
  return { file, password, address: wallet.address, seed: writeSeed(wallet.secret) };
}
