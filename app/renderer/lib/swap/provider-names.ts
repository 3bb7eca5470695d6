// The swap services that this wallet knows: their names, and how they are drawn in a list.
import {
  NATIVE_PROVIDER_ID,
  NATIVE_PROVIDER_NAME,
  NATIVE_PROVIDER_SITE,
} from "../../../contract/native-provider.js";
import { assetUrl } from "../page/asset-url.js";

interface ProviderMeta {
  name: string;
  /** Its own web site, where users find its support. Only one that is certain: a wrong one leads to thieves. */
  site?: string;
  /** The background of the monogram. */
  color: string;
  /** Two letters, drawn if there is no icon. */
  mono: string;
  icon?: string;
}

const PROVIDERS: Record<string, ProviderMeta> = {
  [NATIVE_PROVIDER_ID]: {
    name: NATIVE_PROVIDER_NAME,
    site: NATIVE_PROVIDER_SITE,
    color: "#16a34a",
    mono: "QD",
    icon: assetUrl("qusd.svg"),
  },
  exolix: { name: "Exolix", site: "exolix.com", color: "#3b82f6", mono: "EX" },
  changenow: { name: "ChangeNOW", site: "changenow.io", color: "#00c26f", mono: "CN" },
  stealthex: { name: "StealthEX", site: "stealthex.io", color: "#7c3aed", mono: "SX" },
  simpleswap: { name: "SimpleSwap", site: "simpleswap.io", color: "#0ea5e9", mono: "SS" },
  letsexchange: { name: "LetsExchange", site: "letsexchange.io", color: "#f59e0b", mono: "LE" },
  changelly: { name: "Changelly", site: "changelly.com", color: "#84cc16", mono: "CL" },
  pegasusswap: { name: "PegasusSwap", color: "#6366f1", mono: "PG" },
  swapter: { name: "Swapter", color: "#8b5cf6", mono: "SW" },
  wizardswap: { name: "WizardSwap", color: "#3a6ea3", mono: "WZ" },
  zavar: { name: "ZAVAR", color: "#ec4899", mono: "KS" },
  ccecash: { name: "CCE Cash", color: "#1fb574", mono: "CC" },
  moonpay: { name: "MoonPay", site: "moonpay.com", color: "#7d00ff", mono: "MP" },
};

const PLAIN_ID = /^[a-z\d]{1,20}$/i;

/** The operator may also enable providers that this wallet doesn't know. */
export function providerMeta(provider = ""): ProviderMeta {
  const name = providerName(provider);
  return find(provider) ?? { name, color: "#64748b", mono: name.slice(0, 2).toUpperCase() };
}

/** "" for a provider that this wallet doesn't know. */
const knownProviderName = (provider = "") => find(provider)?.name ?? "";

/** The provider's name within a sentence. */
export const serviceName = (provider?: string) => knownProviderName(provider) || "the swap service";

/** The provider's name in a row or a link. */
export function providerName(provider = ""): string {
  const id = PLAIN_ID.test(provider) ? provider : "exchange";
  return knownProviderName(id) || id.charAt(0).toUpperCase() + id.slice(1).toLowerCase();
}

/** The provider's name with its site, if that is known. */
export function providerWithSite(provider = ""): string {
  const site = find(provider)?.site;
  return providerName(provider) + (site ? ` (${site})` : "");
}

function find(provider: string): ProviderMeta | undefined {
  const id = provider.toLowerCase();
  return Object.hasOwn(PROVIDERS, id) ? PROVIDERS[id] : undefined;
}
