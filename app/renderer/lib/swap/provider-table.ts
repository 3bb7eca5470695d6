// The swap providers that this wallet knows, and how each is shown.
import { NATIVE_PROVIDER_ID, NATIVE_PROVIDER_NAME } from "../../../bridge/native-provider.js";

interface ProviderLook {
  name: string;
  /** Behind the monogram. */
  color: string;
  /** Two letters, drawn where there is no icon. */
  mono: string;
  /** From the folder of the Zano page. */
  icon?: string;
}

export type ProviderMeta = ProviderLook & { id: string };

const PROVIDER_META: Record<string, ProviderLook> = {
  [NATIVE_PROVIDER_ID]: {
    name: NATIVE_PROVIDER_NAME,
    color: "#16a34a",
    mono: "QD",
    icon: "./assets/qusd.svg",
  },
  exolix: { name: "Exolix", color: "#3b82f6", mono: "EX" },
  changenow: { name: "ChangeNOW", color: "#00c26f", mono: "CN" },
  stealthex: { name: "StealthEX", color: "#7c3aed", mono: "SX" },
  simpleswap: { name: "SimpleSwap", color: "#0ea5e9", mono: "SS" },
  letsexchange: { name: "LetsExchange", color: "#f59e0b", mono: "LE" },
  changelly: { name: "Changelly", color: "#84cc16", mono: "CL" },
  pegasusswap: { name: "PegasusSwap", color: "#6366f1", mono: "PG" },
  swapter: { name: "Swapter", color: "#8b5cf6", mono: "SW" },
  wizardswap: { name: "WizardSwap", color: "#3a6ea3", mono: "WZ" },
  zavar: { name: "ZAVAR", color: "#ec4899", mono: "KS" },
  ccecash: { name: "CCE Cash", color: "#1fb574", mono: "CC" },
  moonpay: { name: "MoonPay", color: "#7d00ff", mono: "MP" },
};

/** The operator may enable others than those of the table. */
export function providerMeta(provider = ""): ProviderMeta {
  const id = provider.toLowerCase();
  const known = findKnown(id);
  if (known) return { id, ...known };
  const name = id ? id[0]!.toUpperCase() + id.slice(1) : "Exchange";
  return { id, name, color: "#64748b", mono: name.slice(0, 2).toUpperCase() };
}

/** "" for any other. */
export function knownProviderName(provider = ""): string {
  return findKnown(provider.toLowerCase())?.name ?? "";
}

function findKnown(id: string): ProviderLook | undefined {
  return Object.hasOwn(PROVIDER_META, id) ? PROVIDER_META[id] : undefined;
}
