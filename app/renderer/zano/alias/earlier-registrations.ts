// The registrations of which the chain doesn't know yet. Until it does, the wallet seems to own no alias,
// and another registration would burn its price a second time.
import { walletFileIdentity } from "../../lib/page/same-wallet-file.js";
import { state } from "../state.js";

/** By wallet, the oldest first. */
const names = new Map<string, Set<string>>();

const listNames = new Intl.ListFormat("en-GB");

export function noteRegistration(walletFile: string, name: string): void {
  const wallet = walletFileIdentity(walletFile);
  names.set(wallet, (names.get(wallet) ?? new Set()).add(name));
}

/** For a wallet that is known to own an alias. */
export function forgetRegistrations(walletFile: string): void {
  names.delete(walletFileIdentity(walletFile));
}

export function mayBeRegistered(name: string): boolean {
  return getNames().includes(name);
}

/** A warning for whoever is about to register another alias for the open wallet, or "". */
export function earlierRegistrationWarning(): string {
  const earlier = getNames().map((name) => `@${name}`);
  if (!earlier.length) return "";
  const [opening, verb] =
    earlier.length === 1 ? ["An earlier registration", "was"] : ["Earlier registrations", "were"];
  return `${opening} of ${listNames.format(earlier)} ${verb} not confirmed and may already have gone through. Check History before you register again.`;
}

const getNames = () => [...(names.get(walletFileIdentity(state.currentWalletFile)) ?? [])];
