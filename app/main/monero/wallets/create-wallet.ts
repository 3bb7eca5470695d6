import type { Argument } from "../../../contract/channels.js";
import type { OpenedMoneroWallet } from "../../../contract/records/monero.js";
import { forgetKnownWalletAddress } from "../../wallets/known-wallets.js";
import { clearPendingFullScan } from "../../wallets/pending-full-scans.js";
import { validatePasswordForSimplewallet } from "../../wallets/validators.js";
import { highestPossibleBlock, readNodeHeight } from "../sync/node-height.js";
import { pauseScan } from "../turns.js";
import { loadMoneroWallet } from "./loaded-wallet.js";
import { freeName, moneroWalletPathForName, readNewWalletName } from "./wallet-files.js";

const CREATE_TIMEOUT_MS = 120_000;

/** Throws if the name is taken. */
export async function createMoneroWallet(
  request: Argument<"monero:createWallet">,
): Promise<OpenedMoneroWallet> {
  const { password, language = "English" } = request;
  const filename = readNewWalletName(request.filename);
  validatePasswordForSimplewallet(password, "wallet password");
  const params = { filename, password, language };
  return loadMoneroWallet({
    filename,
    password,
    async load(call) {
      freeName(filename);
      const create = () => call({ method: "create_wallet", params, timeoutMs: CREATE_TIMEOUT_MS });
      // The program asks the node where the chain ends, and looks for payments from there on. If the node
      // doesn't answer, the program waits for minutes, and if the node lies, the program believes it. Without a
      // node, it estimates the height from the clock, with a month to spare.
      const height = await readNodeHeight();
      const isPlausible = height && height < highestPossibleBlock();
      const reply = await (isPlausible ? create() : pauseScan(create));
      const wallet = { chain: "monero", walletFile: moneroWalletPathForName(filename) } as const;
      clearPendingFullScan(wallet);
      forgetKnownWalletAddress(wallet);
      return reply;
    },
  });
}
