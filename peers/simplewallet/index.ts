// Builds the stand-in program for tests and the sandbox, and creates wallet files for it.
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { buildProgram } from "../build-program.js";
import { readSeed, writeSeed } from "./keys.js";
import { keyImagesBeside, writeWallet } from "./session.js";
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

/** The copy counts every coin that the wallet ever received, like one that has read the chain again. */
export function copyAsViewOnly({ seed, password }: CreatedWallet, file: string): void {
  const wallet = newWallet(0, readSeed(seed));
  mkdirSync(path.dirname(file), { recursive: true });
  writeWallet({ file, password, wallet: { ...wallet, viewOnly: { setAside: [] } } });
  writeFileSync(keyImagesBeside(file), "");
}
