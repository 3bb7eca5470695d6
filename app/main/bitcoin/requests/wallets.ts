// Creates, restores, opens and closes Bitcoin wallets.
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { assertPasswordConfirmed, endSession, waitToOpen } from "../../wallets/password-records.js";
import { describeSeed } from "../../wallets/recovery-phrase.js";
import { markRestored } from "../../wallets/restored-wallets.js";
import { listWallets } from "../../wallets/wallet-lists.js";
import {
  readNewWallet,
  readWalletToOpen,
  rememberLastWallet,
  rememberNewWallet,
} from "../../wallets/wallet-requests.js";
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
  getSeedForDisplay,
  open,
  restoreWalletFile,
} from "../engine/index.js";
import { loadWallet } from "../store.js";

handle("btc:listWallets", () => listWallets("bitcoin"));

handle("btc:generate", ({ words, ...request }) => {
  const { walletFile, address } = createWalletFile({
    ...readNewWallet("bitcoin", request),
    network: getConfig().bitcoin.network,
    words: Number(words) === 24 ? 24 : 12,
  });
  rememberNewWallet("bitcoin", walletFile, address);
  return { ok: true, walletFile };
});

handle("btc:restore", ({ mnemonic, ...request }) => {
  const { walletFile } = restoreWalletFile({
    ...readNewWallet("bitcoin", request),
    network: getConfig().bitcoin.network,
    mnemonic: String(mnemonic ?? ""),
  });
  rememberNewWallet("bitcoin", walletFile);
  markRestored({ chain: "bitcoin", walletFile });
  return { ok: true, walletFile };
});

handle("btc:open", async (request) => {
  const wanted = readWalletToOpen("bitcoin", request);
  await waitToOpen({ chain: "bitcoin", ...wanted });
  const { walletFile, network, instance } = open({
    ...wanted,
    serversFor: bitcoinElectrumServersFor,
    preferredFor: bitcoinLastServerFor,
    onServerAdopted: rememberBitcoinServer,
  });
  // The engine has just decrypted the file with this password.
  const { password } = wanted;
  walletSession.recordPassword({ chain: "bitcoin", walletFile, password, instance });
  rememberLastWallet("bitcoin", walletFile);
  return { ok: true, walletFile, network, state: getBitcoinState() };
});

handle("btc:close", () => {
  endSession("bitcoin");
  return close();
});

handle("btc:showSeed", (wallet) => {
  if (wallet) {
    const { walletFile, password } = readWalletToOpen("bitcoin", wallet);
    return { ok: true, ...describeSeed(loadWallet(walletFile, password)) };
  }
  assertPasswordConfirmed("bitcoin");
  return { ok: true, ...getSeedForDisplay() };
});
