// Alias registrations that the chain doesn't know about yet. Until it does, the wallet seems to own no
// alias, and another registration would burn the price a second time. They are kept on disk because the page
// is unloaded whenever the user switches to another network.
import { createLogger } from "../../lib/logger.js";
import { createKeptRecord } from "../../lib/page/kept-record.js";
import { state } from "../state.js";

const log = createLogger("alias-register");
/** Names by wallet address, oldest first. */
const registrations = createKeptRecord<string[]>("zuderud_eviduv_alias_registrations");

const listNames = new Intl.ListFormat("en-GB");

/** Await this before sending a registration, so that a crash in between can't lose track of it. */
export function noteRegistration(address: string, name: string): Promise<void> {
  return registrations.change((all) => {
    all.set(address, [...new Set(all.get(address)).add(name)]);
  });
}

/** Forgets a refused name, or all names of a wallet that is known to own an alias. Never throws. */
export async function forgetRegistrations(address: string, name?: string): Promise<void> {
  if (!registrations.read().has(address)) return;
  const change = registrations.change((all) => {
    const others = name ? all.get(address)?.filter((other) => other !== name) : [];
    if (others?.length) all.set(address, others);
    else all.delete(address);
  });
  // At worst, the user sees a needless warning.
  await change.catch((error) => log.warn("a note of a registration remains:", error));
}

export function mayBeRegistered(name: string): boolean {
  return getNames().includes(name);
}

/** The warning to show before another alias is registered for the open wallet, or "". */
export function earlierRegistrationWarning(): string {
  const earlier = getNames().map((name) => `@${name}`);
  if (!earlier.length) return "";
  const [opening, verb] =
    earlier.length === 1 ? ["An earlier registration", "was"] : ["Earlier registrations", "were"];
  return `${opening} of ${listNames.format(earlier)} ${verb} not confirmed and may already have gone through. Check History before you register again.`;
}

const getNames = () => registrations.read().get(state.walletAddress) ?? [];
