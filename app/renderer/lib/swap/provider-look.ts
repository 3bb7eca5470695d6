// How a swap provider is drawn in a list.
import { NATIVE_PROVIDER_ID } from "../../../bridge/native-provider.js";
import { assetUrl } from "../page/asset-url.js";
import { providerName } from "./provider-names.js";

interface ProviderLook {
  /** Behind the monogram. */
  color: string;
  /** Two letters, drawn where there is no icon. */
  mono: string;
  icon?: string;
}

export interface ProviderMeta extends ProviderLook {
  id: string;
  name: string;
}

const LOOKS: Record<string, ProviderLook> = {
  [NATIVE_PROVIDER_ID]: { color: "#16a34a", mono: "QD", icon: assetUrl("qusd.svg") },
  exolix: { color: "#3b82f6", mono: "EX" },
  changenow: { color: "#00c26f", mono: "CN" },
  stealthex: { color: "#7c3aed", mono: "SX" },
  simpleswap: { color: "#0ea5e9", mono: "SS" },
  letsexchange: { color: "#f59e0b", mono: "LE" },
  changelly: { color: "#84cc16", mono: "CL" },
  pegasusswap: { color: "#6366f1", mono: "PG" },
  swapter: { color: "#8b5cf6", mono: "SW" },
  wizardswap: { color: "#3a6ea3", mono: "WZ" },
  zavar: { color: "#ec4899", mono: "KS" },
  ccecash: { color: "#1fb574", mono: "CC" },
  moonpay: { color: "#7d00ff", mono: "MP" },
};

/** The operator may also enable providers that this wallet doesn't know. */
export function providerMeta(provider = ""): ProviderMeta {
  const id = provider.toLowerCase();
  const name = providerName(id);
  const look = Object.hasOwn(LOOKS, id) ? LOOKS[id] : undefined;
  return { id, name, ...(look ?? { color: "#64748b", mono: name.slice(0, 2).toUpperCase() }) };
}
