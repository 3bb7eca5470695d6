// Confirming the password of the open wallet, and keeping passwords for a change between wallets.
import { getConfig } from "../config/config.js";
import { groups, lockGroup } from "../groups/groups.js";
import { handle } from "../handle.js";
import { wipeKeys } from "../notes/keys.js";
import { isWalletOpen } from "../wallets/engines.js";
import * as sessionVault from "../wallets/session-vault.js";
import * as walletSession from "../wallets/wallet-session.js";

walletSession.configure({ isOpen: isWalletOpen });

const keepsAll = () => getConfig().crossChainUnlock === "session";
sessionVault.configure({
  isEnabled: () => keepsAll() || groups.hasActiveSession(),
  isFallbackEnabled: keepsAll,
  isWalletAllowed: (chain, walletFile) =>
    keepsAll() || groups.isActiveMember({ chain, walletFile }),
});

handle("wallet:verifyPassword", ({ walletFile, password, authorize }) => {
  const verdict = walletSession.verify({ walletFile, password });
  if (!verdict.ok) return verdict;
  if (authorize !== false) walletSession.grant(verdict);
  return { ok: true };
});

handle("wallet:forgetPassword", () => {
  walletSession.endAll();
  wipeKeys();
  return { ok: true };
});

handle("wallet:clearAuthorization", () => {
  walletSession.clearGrants();
  return { ok: true };
});

// Pages ask this after an unlock, so the user has typed the password.
handle("session:cache", (entry) => sessionVault.cache({ ...entry, typed: true }));
handle("session:take", (wallet) => sessionVault.take(wallet));
handle("session:evict", (wallet) => sessionVault.evict(wallet));
// Every lock of a page asks for it, and locks the group with the wallet.
handle("session:clear", lockGroup);
