// Whether a name can be registered as an alias, and what that costs.
import type { Failure } from "../../../contract/records/application.js";
import { ZANO_ALIAS_RE } from "../../../contract/zano-recipient.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { FEE_ATOMIC } from "../constants.js";
import { state } from "../state.js";
import { mayBeRegistered } from "./earlier-registrations.js";

/** In ZANO, as decimal text. */
export interface AliasCost {
  /** Burnt by the registration. The network sets it by the length of the name. */
  reward: string;
  fee: string;
  total: string;
}

export interface NameCheck {
  /** What to tell the user about the name. "not-found" marks a name that someone else owns. */
  status?: { state: "resolving" | "resolved" | "not-found" | "invalid" | "error"; text: string };
  /** Set only if the name can be registered. */
  offer?: { name: string; cost: AliasCost };
}

const MIN_LENGTH = 6;
const MAX_LENGTH = 25;

const refuse = (error: string): Failure => ({ ok: false, error });

/** Takes the name as typed, and returns it as it will be registered. */
export function validateAliasName(text: string): { ok: true; name: string } | Failure {
  const name = text.trim().replace(/^@/, "").toLowerCase();
  if (!name) return refuse("Enter an alias name.");
  if (name.length < MIN_LENGTH) {
    return refuse("Aliases under 6 characters are reserved for the Zano Core Team.");
  }
  if (name.length > MAX_LENGTH) return refuse("Aliases can be at most 25 characters.");
  if (!ZANO_ALIAS_RE.test(name)) return refuse("Use lowercase a-z, 0-9, dots and hyphens only.");
  return { ok: true, name };
}

/** Asks the chain about a valid name. A failed lookup refuses it: a taken name would burn its price. */
export async function checkName(name: string): Promise<NameCheck> {
  const holder = await zano.resolveAlias(name).catch(() => null);
  if (holder?.ok) {
    return { status: { state: "not-found", text: await describeHolder(name, holder.address) } };
  }
  if (!holder?.notFound) {
    return { status: { state: "error", text: "Couldn't check availability — try again." } };
  }
  const preview = await previewCost(name).catch(() => refuse("Cost lookup failed."));
  if (!preview.ok) return { status: { state: "error", text: preview.error } };
  return { status: freeNameStatus(name), offer: { name, cost: preview.cost } };
}

async function describeHolder(name: string, address: string): Promise<string> {
  if (address === state.walletAddress) return `@${name} already belongs to this wallet.`;
  const wallet = await zano.walletsFindZanoWallet(address).catch(() => null);
  if (!wallet) return `@${name} is already taken.`;
  return wallet.isDeleted
    ? `@${name} belongs to your earlier wallet “${wallet.name}”. Payments to it still go there.`
    : `@${name} belongs to your wallet “${wallet.name}”.`;
}

function freeNameStatus(name: string): NameCheck["status"] {
  return mayBeRegistered(name)
    ? { state: "invalid", text: `@${name} may already be registered` }
    : { state: "resolved", text: `@${name} is available` };
}

async function previewCost(name: string): Promise<{ ok: true; cost: AliasCost } | Failure> {
  const answer = await zano.getAliasReward(name);
  if (!answer.ok) return refuse(answer.error || "Could not fetch alias cost.");
  if (!/^\d+$/.test(answer.reward)) return refuse("Daemon returned an invalid reward value.");
  const reward = BigInt(answer.reward);
  const cost = {
    reward: atomicToDisplayString(reward),
    fee: atomicToDisplayString(FEE_ATOMIC),
    total: atomicToDisplayString(reward + FEE_ATOMIC),
  };
  return { ok: true, cost };
}
