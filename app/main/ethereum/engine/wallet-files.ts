// Creates wallet files. The open wallet isn't touched, and the phrase stays in the file until the user
// asks to see it.
import type { EthereumNetwork } from "../../../contract/records/ethereum.js";
import { generateMnemonic } from "../../wallets/recovery-phrase.js";
import { accountAt } from "../accounts/account-list.js";
import { assertBip39Mnemonic } from "../keys.js";
import type { EthereumWalletPayload } from "../model.js";
import { chainIdFor } from "../rpc/endpoints.js";
import { saveWallet } from "../store.js";

interface NewWallet {
  walletFile: string;
  password: string;
  passphrase?: string;
  network?: EthereumNetwork;
}

interface NewWalletFile {
  walletFile: string;
  /** The first account's address. */
  address: string;
}

export function createWalletFile({
  words,
  ...wallet
}: NewWallet & { words?: number }): NewWalletFile {
  return save(wallet, { mnemonic: generateMnemonic(words) });
}

export function restoreWalletFile({
  mnemonic,
  ...wallet
}: NewWallet & { mnemonic: string }): NewWalletFile {
  return save(wallet, { mnemonic: assertBip39Mnemonic(mnemonic), restored: true });
}

function save(
  { walletFile, password, passphrase = "", network = "mainnet" }: NewWallet,
  origin: Pick<EthereumWalletPayload, "mnemonic" | "restored">,
): NewWalletFile {
  chainIdFor(network);
  const first = accountAt(origin.mnemonic, passphrase, 0);
  const payload: EthereumWalletPayload = {
    version: 1,
    network,
    passphrase,
    address: first.address,
    accounts: [first],
    activeAccountIndex: 0,
    pendingTxs: [],
    createdAt: Date.now(),
    ...origin,
  };
  saveWallet(walletFile, payload, password);
  return { walletFile, address: first.address };
}
