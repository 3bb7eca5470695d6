// Makes a wallet begin to read the chain at another block. The wallet program only sets that block when it makes
// the file with the wallet's keys, so the wallet gets a new one. Its other file stays, except for what was read from
// the chain: the words or keys alone don't restore accounts, their names and the proofs of payments.
import { readFileSync } from "node:fs";
import { writeFileAtomic } from "../../atomic-file.js";
import { isAnswered } from "../../request-errors.js";
import { markFile } from "../../wallet-program/file-mark.js";
import { refusalCodeOf } from "../../wallet-program/json-rpc.js";
import { toProgramPassword } from "../../wallets/validators.js";
import { forgetOpenPayment } from "../payments/open-payment.js";
import { walletRpcCall } from "../rpc/calls.js";
import { NO_CONNECTION_CODE } from "../rpc/refusal-codes.js";
import { readSecret } from "./secrets.js";
import { deleteTemporaryWallet, TEMPORARY_NAME } from "./temporary-wallet.js";
import { moneroWalletPathForName } from "./wallet-files.js";

export interface NewStart {
  walletFile: string;
  password: string;
  recipe: WalletRecipe;
  /** The first block to read; 0 for the whole chain. */
  restoreHeight: number;
}

/** The call that makes a wallet again. */
export interface WalletRecipe {
  address: string;
  method: "restore_deterministic_wallet" | "generate_from_keys";
  params: object;
}

const TIMEOUT_MS = 60_000;

/** Reads the recipe of the open wallet. */
export async function readRecipe(): Promise<WalletRecipe> {
  const address = await readAddress();
  const seed = await readSecretIfAny("mnemonic");
  if (seed) return { address, method: "restore_deterministic_wallet", params: { seed } };
  // A view-only wallet has no words, and one that was restored from its keys may have none either.
  const viewkey = await readSecret("view_key");
  const spendkey = await readSecretIfAny("spend_key");
  return { address, method: "generate_from_keys", params: { address, viewkey, spendkey } };
}

/**
 * Call this while no wallet is open and the program can't reach its node. If this throws, or the computer loses power,
 * the wallet opens as it was.
 */
export async function startOver(start: NewStart): Promise<void> {
  const { walletFile, password, recipe, restoreHeight } = start;
  const keysFile = `${walletFile}.keys`;
  const keysMark = markFile(keysFile);
  const temporaryFile = moneroWalletPathForName(TEMPORARY_NAME);
  const wallet = { filename: TEMPORARY_NAME, password: toProgramPassword(password) };
  const call = (method: string, params: object = {}) =>
    walletRpcCall({ method, params, timeoutMs: TIMEOUT_MS });
  deleteTemporaryWallet();
  try {
    const beginning = { restore_height: restoreHeight };
    await call(recipe.method, { ...wallet, ...recipe.params, ...beginning });
    await call("close_wallet");
    // The new keys have to open what the wallet has on record, before either replaces anything.
    copyFile(walletFile, temporaryFile);
    await call("open_wallet", wallet);
    if ((await readAddress()) !== recipe.address) {
      throw new Error("The wallet's keys don't lead to its address.");
    }
    await forgetChain();
    // The record names the payment's coins by their places in a list that is gone. The page still warns before a repeat.
    await forgetOpenPayment();
    await call("close_wallet");
    if (markFile(keysFile) !== keysMark) throw new Error("The wallet's files were replaced.");
    // Between these two, the wallet would open as it was before.
    copyFile(`${temporaryFile}.keys`, keysFile);
    copyFile(temporaryFile, walletFile);
  } finally {
    // The program would save a wallet that is still open after its files were deleted.
    await call("close_wallet").catch(() => {});
    deleteTemporaryWallet();
  }
}

function copyFile(from: string, to: string): void {
  writeFileAtomic(to, readFileSync(from), { ownerOnly: true });
}

/** Without its node, the program stops right after that, before it reads anything. */
async function forgetChain(): Promise<void> {
  // A hard rescan would also forget the keys that prove payments.
  const call = { method: "rescan_blockchain", params: { hard: false } };
  await walletRpcCall({ ...call, timeoutMs: TIMEOUT_MS }).catch((error) => {
    if (refusalCodeOf(error) !== NO_CONNECTION_CODE) throw error;
  });
}

async function readAddress(): Promise<string> {
  const { result } = await walletRpcCall({ method: "get_address", params: { account_index: 0 } });
  return (result as { address: string }).address;
}

/** "" if the wallet has none. */
async function readSecretIfAny(kind: "mnemonic" | "spend_key"): Promise<string> {
  return readSecret(kind).catch((error: unknown) => {
    if (isAnswered(error)) return "";
    throw error;
  });
}
