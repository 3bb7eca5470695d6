import { existsSync } from "node:fs";
import type { Answer, Argument } from "../../../contract/channels.js";
import { getConfig } from "../../config/config.js";
import { getLastWalletPath } from "../../config/last-wallet.js";
import { captureEnabled, recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import { findPendingFullScan, markPendingFullScan } from "../../wallets/pending-full-scans.js";
import { toProgramPassword, validatePasswordForSimplewallet } from "../../wallets/validators.js";
import { walletRpcCall } from "../rpc/calls.js";
import { loadMoneroWallet } from "./loaded-wallet.js";
import { explainFailure } from "./open-failure.js";
import { openDespiteCache } from "./refused-cache.js";
import { deleteTemporaryWallet } from "./temporary-wallet.js";
import {
  finishFirstSave,
  moneroFilenameFromPath,
  moneroWalletPathForName,
  readWalletName,
} from "./wallet-files.js";

const OPEN_TIMEOUT_MS = 60_000;
const ADDRESS_TIMEOUT_MS = 20_000;

/** Without a name or a file, opens the wallet that was open last. */
export async function openMoneroWallet(
  request: Argument<"monero:openWallet">,
): Promise<Answer<"monero:openWallet">> {
  const { password } = request;
  validatePasswordForSimplewallet(password, "wallet password");
  const filename = nameWallet(request);
  let address = "";
  const opened = await loadMoneroWallet({
    filename,
    password,
    async load(call) {
      finishFirstSave(filename);
      deleteTemporaryWallet();
      const walletFile = moneroWalletPathForName(filename);
      const hasCache = existsSync(walletFile);
      const params = { filename, password: toProgramPassword(password) };
      const open = () => call({ method: "open_wallet", params, timeoutMs: OPEN_TIMEOUT_MS });
      const reply = await openDespiteCache(walletFile, () => explainFailure(walletFile, open));
      // Many backups only contain the keys. The balance is 0 then until the chain has been read.
      const wallet = { chain: "monero", walletFile } as const;
      if (!hasCache && !findPendingFullScan(wallet)) {
        markPendingFullScan({ ...wallet, startedAt: Date.now() });
      }
      // The address is read in the same turn: later, it could be the next wallet's.
      if (captureEnabled()) address = await readAddress();
      return reply;
    },
  });
  const { walletFile } = opened;
  recordKnownWalletAddress({ chain: "monero", walletFile, address, name: opened.filename });
  return opened;
}

function nameWallet({ filename, walletFile }: Argument<"monero:openWallet">): string {
  if (filename) return readWalletName(filename);
  return moneroFilenameFromPath(walletFile || getLastWalletPath(getConfig(), "monero") || "wallet");
}

/** "" if the wallet doesn't answer: it is open all the same. */
async function readAddress(): Promise<string> {
  const params = { account_index: 0 };
  const call = { method: "get_address", params, timeoutMs: ADDRESS_TIMEOUT_MS };
  const reply = await walletRpcCall(call).catch(() => null);
  return (reply?.result as { address?: string } | undefined)?.address ?? "";
}
