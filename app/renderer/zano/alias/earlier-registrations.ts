// What has become of the open wallet's registrations, as long as the chain doesn't show their aliases.
import { createLogger } from "../../lib/logger.js";
import { isSince } from "../../lib/send/lost-sends.js";
import { readHistory } from "../history/recent-txs.js";
import { isAliasRegistration, type Transfer } from "../history/transfer.js";
import { state } from "../state.js";
import { listOpenRegistrations, type NotedRegistration } from "./registration-notes.js";

type Outcome =
  /** It has gone out, and the chain doesn't show the alias yet. */
  | "waiting"
  /** It may have gone out. */
  | "unknown"
  /** Another wallet has the name. */
  | "taken"
  /** It has never gone out, or the network has dropped it. */
  | "dropped";

/** A registration that the wallet doesn't list by then won't go out any more. */
const MAX_DELAY_MS = 15 * 60_000;

const log = createLogger("alias-register");
const listNames = new Intl.ListFormat("en-GB");
/** As last looked up, by the time at which the registration was noted. */
const outcomes = new Map<number, Outcome>();

/** Looks up the outcomes. Never throws. */
export async function followRegistrations(): Promise<void> {
  const { walletAddress } = state;
  const notes = listOpen().filter(({ notedAt }) => notedAt);
  if (!notes.length) return;
  const sent = await listSentSince(notes[0]!.notedAt).catch((error: Error) => {
    log.debug("could not look for a registration:", error.message);
    return null;
  });
  const named = new Set(notes.map(({ txId }) => txId));
  const isOf = (note: NotedRegistration, transfer: Transfer) =>
    note.txId
      ? transfer.tx_hash === note.txId
      : isSince(transfer, note.notedAt) && !named.has(transfer.tx_hash);
  for (const note of notes) {
    const holder = await zano.resolveAlias(note.name).catch(() => null);
    if (holder?.ok && holder.address !== walletAddress) outcomes.set(note.notedAt, "taken");
    else if (sent?.some((transfer) => isOf(note, transfer))) outcomes.set(note.notedAt, "waiting");
    else if (sent && holder && !holder.ok && holder.notFound && isOverdue(note)) {
      outcomes.set(note.notedAt, "dropped");
    }
  }
}

/** Whether another look may tell more. */
export const areRegistrationsOpen = () =>
  listOutcomes().some(({ notedAt, outcome }) => notedAt && /waiting|unknown/.test(outcome));

/** The name that the chain will show soon, or "". */
export const findWaitingName = () =>
  listOutcomes().findLast(({ outcome }) => outcome === "waiting")?.name ?? "";

/** Says that the latest registration has failed, or "". */
export function describeFailure(): string {
  const { name, outcome } = listOutcomes().at(-1) ?? {};
  if (outcome === "taken") {
    return `@${name} belongs to another wallet, so your registration didn't go through.`;
  }
  return outcome === "dropped" ? `Your registration of @${name} didn't go through.` : "";
}

export function mayBeRegistered(name: string): boolean {
  return getUnknownNames().includes(name);
}

/** The warning to show before another alias is registered for the open wallet, or "". */
export function earlierRegistrationWarning(): string {
  const earlier = getUnknownNames().map((name) => `@${name}`);
  if (!earlier.length) return "";
  const [opening, verb] =
    earlier.length === 1 ? ["An earlier registration", "was"] : ["Earlier registrations", "were"];
  return `${opening} of ${listNames.format(earlier)} ${verb} not confirmed and may already have gone through. Check History before you register again.`;
}

function getUnknownNames(): string[] {
  const unknown = listOutcomes().filter(({ outcome }) => outcome === "unknown");
  return [...new Set(unknown.map(({ name }) => name))];
}

function listOutcomes() {
  return listOpen().map((note) => {
    const outcome = outcomes.get(note.notedAt) ?? (note.txId ? "waiting" : "unknown");
    return { ...note, outcome };
  });
}

const listOpen = () => listOpenRegistrations(state.walletAddress, state.aliases);

const isOverdue = ({ notedAt }: NotedRegistration) => Date.now() - notedAt > MAX_DELAY_MS;

/** The wallet's registrations of aliases, of any name, and perhaps earlier ones. */
async function listSentSince(madeAt: number): Promise<Transfer[]> {
  const sent: Transfer[] = [];
  for await (const transfers of readHistory({ withMined: false })) {
    sent.push(...transfers.filter((one) => isAliasRegistration(one) && !one.is_failed));
    if (transfers.some((one) => one.height && !isSince(one, madeAt))) break;
  }
  return sent;
}
