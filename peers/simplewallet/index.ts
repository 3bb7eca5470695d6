// The stand-in program as tests and the sandbox need it: its file, and wallets that it opens.
import path from "node:path";
import { buildProgram } from "../build-program.js";
import { writeSeed } from "./keys.js";
import { writeWallet } from "./session.js";
import { newWallet } from "./wallet-file.js";

/** For the shell a start that finds out whether SIGPIPE is ignored, for JavaScript a text and a comment. */
const FIRST_LINES = `#!/bin/sh
":" //; sh -c 'kill -PIPE $$' && export ZANO_STAND_IN_OUTLIVES_READER=yes; exec node "$0" "$@"`;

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
