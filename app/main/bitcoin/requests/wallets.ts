// Creates, restores, opens and closes Bitcoin wallets.
import { existsSync } from "node:fs";
import path from "node:path";
import { getConfig, getWalletsDir, setConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import { getLastWalletPath, lastWalletChange } from "../../wallets/last-wallet.js";
import { endSession } from "../../wallets/password-records.js";
import { validatePasswordForSimplewallet } from "../../wallets/validators.js";
import { listWallets } from "../../wallets/wallet-lists.js";
import * as walletSession from "../../wallets/wallet-session.js";
import {
  bitcoinLastServerFor,
  bitcoinElectrumServersFor,
  rememberBitcoinServer,
} from "../electrum/servers.js";
import {
  close,
  createWalletFile,
  getBitcoinState,
  getReceiveAddress,
  getSeedForDisplay,
  open,
  restoreWalletFile,
} from "../engine/index.js";
import { isWalletFile, resolveWalletPath } from "../store.js";
import { assertBitcoinAuthorized } from "./authorization.js";

const MAX_PASSPHRASE_LENGTH = 1024;

handle("btc:listWallets", () => listWallets("bitcoin"));

handle("btc:generate", ({ words, ...request }) => {
  const wallet = readNewWallet(request);
  const { walletFile } = createWalletFile({ ...wallet, words: Number(words) === 24 ? 24 : 12 });
  rememberWallet(walletFile);
  return { ok: true, walletFile };
});

handle("btc:restore", ({ mnemonic, ...request }) => {
  const wallet = readNewWallet(request);
  const { walletFile } = restoreWalletFile({ ...wallet, mnemonic: String(mnemonic ?? "") });
  rememberWallet(walletFile);
  return { ok: true, walletFile };
});

handle("btc:open", ({ password, ...wanted }) => {
  validatePasswordForSimplewallet(password, "wallet password");
  const file = wanted.walletFile?.trim() || getLastWalletPath(getConfig(), "bitcoin");
  if (!file) throw new Error("Missing walletFile");
  const { walletFile, network, instance } = open({
    walletFile: path.resolve(file),
    password,
    serversFor: bitcoinElectrumServersFor,
    preferredFor: bitcoinLastServerFor,
    onServerAdopted: rememberBitcoinServer,
  });
  // The engine has just decrypted the file with this password.
  walletSession.record({ chain: "bitcoin", walletFile, password, instance });
  rememberWallet(walletFile);
  const { address } = getReceiveAddress();
  recordKnownWalletAddress({ chain: "bitcoin", walletFile, address });
  return { ok: true, walletFile, network, state: getBitcoinState() };
});

handle("btc:close", () => {
  endSession("bitcoin");
  return close();
});

handle("btc:showSeed", () => {
  assertBitcoinAuthorized("btc:showSeed");
  return { ok: true, ...getSeedForDisplay() };
});

interface NewWalletRequest {
  name?: string;
  walletFile?: string;
  password: string;
  passphrase?: string;
}

function readNewWallet({ name, walletFile, password, passphrase }: NewWalletRequest) {
  validatePasswordForSimplewallet(password, "wallet password");
  const file = newWalletPath(name, walletFile);
  if (existsSync(file)) throw new Error("A Bitcoin wallet with that name already exists");
  const seedPassphrase = String(passphrase ?? "");
  if (seedPassphrase.length > MAX_PASSPHRASE_LENGTH) throw new Error("Seed passphrase too long");
  const { network } = getConfig().bitcoin;
  return { walletFile: file, password, passphrase: seedPassphrase, network };
}

function newWalletPath(name: string | undefined, walletFile: string | undefined): string {
  const file = walletFile?.trim();
  if (!file) return resolveWalletPath(getWalletsDir("bitcoin"), String(name ?? "").trim());
  if (!isWalletFile(file)) throw new Error("Bitcoin wallet files must end in .btcw");
  return path.resolve(file);
}

/** The wallet is there, whether or not the settings can say so. */
function rememberWallet(walletFile: string): void {
  try {
    setConfig(lastWalletChange("bitcoin", walletFile));
  } catch (error) {
    console.warn("[btc] could not save which wallet was used last:", (error as Error).message);
  }
}
