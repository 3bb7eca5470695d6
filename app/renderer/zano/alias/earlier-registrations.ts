// The registrations of which the chain doesn't know yet. Until it does, the wallet seems to own no alias,
// and another registration would burn its price a second time. They are kept on the disk: the page goes with
// every change to another network.
import { createLogger } from "../../lib/logger.js";
import { createKeptRecord } from "../../lib/page/kept-record.js";
import { state } from "../state.js";

const log = createLogger("alias-register");
/** The names by the wallet's address, the oldest first. */
const registrations = createKeptRecord<string[]>("zuderud_eviduv_alias_registrations");

const listNames = new Intl.ListFormat("en-GB");

/** To be awaited before a registration goes out, which a crash may cut off. */
export function noteRegistration(address: string, name: string): Promise<void> {
  return registrations.change((all) => {
    all.set(address, [...new Set(all.get(address)).add(name)]);
  });
}

/** For a name that was refused or, without one, for a wallet that is known to own an alias. Never fails. */
export async function forgetRegistrations(address: string, name?: string): Promise<void> {
  if (!registrations.read().has(address)) return;
  const change = registrations.change((all) => {
    const others = name ? all.get(address)?.filter((other) => other !== name) : [];
    if (others?.length) all.set(address, others);
    else all.delete(address);
  });
  // At worst a needless warning follows.
  await change.catch((error) => log.warn("a note of a registration remains:", error));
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

const getNames = () => registrations.read().get(state.walletAddress) ?? [];
