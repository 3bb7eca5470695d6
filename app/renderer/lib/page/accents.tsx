import { CHAINS, type Chain, NETWORKS } from "../../../contract/networks.js";

const BRIGHT =
  "--fill: var(--accent); --fill-hover: color-mix(in srgb, var(--accent), var(--white) 15%); --on-fill: var(--window);";

/** The networks' colours, from which the style sheets mix all other accent colours. */
export function Accents() {
  return <style>{CHAINS.map(accentRule).join("\n")}</style>;
}

function accentRule(chain: Chain, index: number): string {
  const { accent, isAccentBright } = NETWORKS[chain];
  // A page that belongs to no network has the first one's colour.
  const selector = `${index === 0 ? ":root, " : ""}[data-chain=${chain}]`;
  return `${selector} { --accent: ${accent}; ${isAccentBright ? BRIGHT : ""} }`;
}
