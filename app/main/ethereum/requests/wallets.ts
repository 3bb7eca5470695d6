// Creates, restores, opens and closes Ethereum wallets.
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import {
  assertMaySpend,
  assertPasswordConfirmed,
  endSession,
  waitToOpen,
} from "../../wallets/password-records.js";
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
  close,
  createWalletFile,
  getEthereumState,
  getSeedForDisplay,
  open,
  restoreWalletFile,
} from "../engine/index.js";
import { ethereumRpcEndpointsFor, spareEndpointsFor } from "../rpc/endpoints.js";
import { refreshEthereumPremiumEndpoints } from "../rpc/premium.js";
import { loadWallet } from "../store.js";
import { ethereumTokensFor } from "../tokens/tracked-tokens.js";

handle("eth:listWallets", () => listWallets("ethereum"));

// `words` is taken out first, so `readNewWallet` sees only the rest of the request. Both 24 and
// "24" give 24 words; anything else, even a missing value, gives 12.
handle("eth:generate", ({ words, ...request }) => {
  const made = createWalletFile({
    ...readNewWallet("ethereum", request),
    network: getConfig().ethereum.network,
    words: Number(words) === 24 ? 24 : 12,
  });
  // Runs only once the file has been made, so a failed creation leaves no wallet remembered.
  rememberNewWallet("ethereum", made.walletFile, made.address);
  return { ok: true, ...made };
});

// The phrase is kept out of what `readNewWallet` gets, and goes to the engine as text.
handle("eth:restore", ({ mnemonic, ...request }) => {
  const made = restoreWalletFile({
    ...readNewWallet("ethereum", request),
    network: getConfig().ethereum.network,
    mnemonic: String(mnemonic ?? ""),
  });
  const { walletFile, address } = made;
  rememberNewWallet("ethereum", walletFile, address);
  // What sets a restored wallet apart from a generated one, which never gets this mark.
  markRestored({ chain: "ethereum", walletFile });
  return { ok: true, ...made };
});

handle("eth:open", async (request) => {
  const wanted = readWalletToOpen("ethereum", request);
  // Must finish before the password is tried below; if it rejects, the file isn't opened.
  await waitToOpen({ chain: "ethereum", ...wanted });
  // The endpoint and token lookups are passed as functions, so the engine can call them again
  // while the wallet is open.
  const { walletFile, network, address, instance } = open({
    ...wanted,
    endpointsFor: ethereumRpcEndpointsFor,
    sparesFor: spareEndpointsFor,
    renewEndpoints: refreshEthereumPremiumEndpoints,
    tokensFor: ethereumTokensFor,
    // Reads the setting at each call, so a change applies without reopening the wallet. The proxy
    // base below is read just once, and a blank one becomes undefined.
    spamFilterFor: () => getConfig().ethereum.tokenSpamFilter,
    proxyBase: getConfig().zavarPartnerProxyBase.trim() || undefined,
    // Runs when the engine calls it, not at opening, so it judges the password confirmation as it
    // stands then.
    authorize: () => assertMaySpend("ethereum"),
  });
  // The engine has just decrypted the file with this password.
  const { password } = wanted;
  // Comes after `open`, so a password that failed to open the file is never recorded. The file
  // name is the one that the engine returned.
  walletSession.recordPassword({ chain: "ethereum", walletFile, password, instance });
  rememberLastWallet("ethereum", walletFile);
  recordKnownWalletAddress({ chain: "ethereum", walletFile, address });
  return { ok: true, walletFile, network, address, state: getEthereumState() };
});

handle("eth:close", () => {
  // Goes first, so the session has ended even if closing the wallet then throws.
  endSession("ethereum");
  return close();
});

// There are two ways to the phrase. A request that names a wallet must bring its password, which
// decrypts that file directly without touching the open wallet. An empty request means the open
// wallet.
handle("eth:showSeed", (wallet) => {
  if (wallet) {
    const { walletFile, password } = readWalletToOpen("ethereum", wallet);
    return { ok: true, ...describeSeed(loadWallet(walletFile, password)) };
  }
  // No password comes with this request, so an earlier confirmation must stand in for it. This
  // throws before the phrase is read.
  assertPasswordConfirmed("ethereum");
  return { ok: true, ...getSeedForDisplay() };
});
