import type { Argument } from "../../../contract/channels.js";
import type { OpenedMoneroWallet } from "../../../contract/records/monero.js";
import { recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import { markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { markRestored } from "../../wallets/restored-wallets.js";
import { explainRefusedSeed } from "../../wallets/unlisted-words.js";
import { validatePasswordForSimplewallet } from "../../wallets/validators.js";
import { readNodeHeight } from "../sync/node-height.js";
import { isEnglishSeedWord } from "./english-seed-words.js";
import { loadMoneroWallet } from "./loaded-wallet.js";
import { freeName, moneroWalletPathForName, readNewWalletName } from "./wallet-files.js";

const RESTORE_TIMEOUT_MS = 180_000;
const WRONG_WORDS = /word list failed verification/i;

/** Throws if the name is taken. */
export async function restoreMoneroWallet(
  request: Argument<"monero:restoreWallet">,
): Promise<OpenedMoneroWallet> {
  const { password, language = "English", seedOffset = "" } = request;
  const filename = readNewWalletName(request.filename);
  validatePasswordForSimplewallet(password, "wallet password");
  const seed = readSeed(request.seed);
  const restoreHeight = readRestoreHeight(request.restoreHeight);
  const params = {
    filename,
    password,
    seed,
    seed_offset: String(seedOffset),
    restore_height: restoreHeight,
    language,
  };
  const method = "restore_deterministic_wallet";
  return loadMoneroWallet({
    filename,
    password,
    async load(call) {
      if (restoreHeight > 0) await checkRestoreHeight(restoreHeight);
      freeName(filename);
      const { result, ...reply } = await call({
        method,
        params,
        timeoutMs: RESTORE_TIMEOUT_MS,
      }).catch((error: Error) => explainRefusal(error, seed));
      const wallet = { chain: "monero", walletFile: moneroWalletPathForName(filename) } as const;
      const { address } = result as { address: string };
      recordKnownWalletAddress({ ...wallet, address });
      markPendingFullScan({
        ...wallet,
        startedAt: Date.now(),
        ...(restoreHeight > 0 && { startHeight: restoreHeight }),
      });
      markRestored({ ...wallet, startHeight: restoreHeight });
      // The program's reply repeats the seed, which no page needs.
      return { ...reply, result: { address } };
    },
  });
}

function explainRefusal(error: Error, seed: string): never {
  if (!WRONG_WORDS.test(error.message)) throw error;
  throw new Error(explainRefusedSeed("monero", seed, isEnglishSeedWord), { cause: error });
}

/** The program only recognises words with composed accents, separated by single spaces. */
function readSeed(seed: unknown): string {
  const words = String((seed as string | undefined) ?? "")
    .normalize("NFC")
    .toLowerCase()
    .trim()
    .replace(/\s+/g, " ");
  if (!words) throw new Error("Missing Monero seed phrase");
  return words;
}

function readRestoreHeight(height: unknown): number {
  const block = Math.floor(Number(height));
  return block > 0 ? block : 0;
}

async function checkRestoreHeight(height: number): Promise<void> {
  const nodeHeight = await readNodeHeight();
  if (nodeHeight === null) {
    throw new Error(
      "The Monero node doesn't answer, so the restore height can't be checked. Check your internet connection, choose another node in Settings, or leave the height empty to read the whole chain.",
    );
  }
  refuseBlockToCome(height, nodeHeight);
}

/** The program accepts a block that doesn't exist yet, and then finds nothing. */
export function refuseBlockToCome(height: number, nodeHeight: number): void {
  if (height <= nodeHeight) return;
  throw new Error(
    `The restore height ${height} is above the last block of the chain, ${nodeHeight}: the wallet would stay empty. Enter a block from before the wallet's first payment, or leave the height empty.`,
  );
}
