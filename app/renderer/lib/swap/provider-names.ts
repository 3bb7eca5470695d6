// The swap services that this wallet knows, by the names that they go by.

const NAMES: Record<string, string> = {
  dazodadorozur: "DazodadOrozur",
  exolix: "Exolix",
  changenow: "ChangeNOW",
  stealthex: "StealthEX",
  simpleswap: "SimpleSwap",
  letsexchange: "LetsExchange",
  changelly: "Changelly",
  pegasusswap: "PegasusSwap",
  swapter: "Swapter",
  wizardswap: "WizardSwap",
  zavar: "ZAVAR",
  ccecash: "CCE Cash",
  moonpay: "MoonPay",
};

/** "" for any other. */
export function knownProviderName(provider = ""): string {
  const id = provider.toLowerCase();
  return Object.hasOwn(NAMES, id) ? NAMES[id]! : "";
}

/** For a sentence. */
export const serviceName = (provider?: string) => knownProviderName(provider) || "the swap service";

/** For a row or a link. */
export function providerName(provider = ""): string {
  const id = provider || "exchange";
  return knownProviderName(id) || id.charAt(0).toUpperCase() + id.slice(1).toLowerCase();
}
