// Confirms the password of the open wallet, and keeps passwords for switching between wallets.
import { CHAINS } from "../../contract/networks.js";
import type { MemberWallet } from "../../contract/records/groups.js";
import { listPasswordForms } from "../../contract/typed-password.js";
import { getConfig } from "../config/config.js";
import { groups, lockGroup } from "../groups/groups.js";
import { handle } from "../handle.js";
import { wipeKeys } from "../notes/keys.js";
import { isWalletOpen } from "../wallets/engines.js";
import * as sessionVault from "../wallets/session-vault.js";
import * as walletSession from "../wallets/wallet-session.js";
import type { VerifyResult } from "../wallets/wallet-session.js";

walletSession.configure({ isOpen: isWalletOpen });

const keepsAll = () => getConfig().crossChainUnlock === "session";
sessionVault.configure({
  isEnabled: () => keepsAll() || groups.hasActiveSession(),
  isFallbackEnabled: keepsAll,
  isWalletAllowed: (chain, walletFile) =>
    keepsAll() || groups.isActiveMember({ chain, walletFile }),
});

handle("wallet:verifyPassword", ({ authorize, ...wallet }) => {
  // An unlock goes on to use what was typed as the wallet's own password, so a group's isn't accepted there.
  const verdict = authorize === false ? walletSession.verify(wallet) : verifyForGrant(wallet);
  if (!verdict.ok) return verdict;
  if (authorize !== false) walletSession.grant(verdict);
  return { ok: true };
});

/** Also accepts other forms of the typed password, and the master password of a group that the wallet is in. */
function verifyForGrant(wallet: { walletFile: string; password: string }): VerifyResult {
  const verdict = walletSession.verify(wallet);
  const isWrong = "reason" in verdict && verdict.reason === "wrong_password";
  if (!isWrong) return verdict;
  const { walletFile } = wallet;
  const chain = CHAINS.find((each) => walletSession.hasProvenPassword({ chain: each, walletFile }));
  if (!chain) return verdict;
  for (const password of findOtherPasswords({ chain, ...wallet })) {
    // Anyone at the keyboard can make a group, and it may hold a password that was never checked.
    const ownVerdict = walletSession.verify({ walletFile, password });
    if (ownVerdict.ok) return ownVerdict;
  }
  return verdict;
}

function* findOtherPasswords(wallet: MemberWallet): Generator<string> {
  yield* listPasswordForms(wallet.password).slice(1);
  yield* groups.findOwnPasswords(wallet);
}

handle("wallet:forgetPassword", () => {
  walletSession.endAll();
  wipeKeys();
  return { ok: true };
});

handle("wallet:clearAuthorization", () => {
  walletSession.clearGrants();
  return { ok: true };
});

// Pages call this after an unlock, so the user has typed the password.
handle("session:cache", (entry) => sessionVault.cache({ ...entry, typed: true }));
handle("session:take", (wallet) => sessionVault.take(wallet));
handle("session:evict", (wallet) => {
  groups.refuseMoved(wallet);
  return sessionVault.evict(wallet);
});
// Pages call this at every lock, which locks the group with the wallet.
handle("session:clear", lockGroup);
