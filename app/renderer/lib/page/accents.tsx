import { CHAINS, type Chain, NETWORKS } from "../../../contract/networks.js";

const BRIGHT =
  "--fill: var(--accent); --fill-hover: color-mix(in srgb, var(--accent), var(--white) 15%); --on-fill: var(--window);";

/** The networks' colours, from which the style sheets mix all others of a page or a part of it. */
export function Accents() {
  return <style>{CHAINS.map(accentRule).join("\n")}</style>;
}

function accentRule(chain: Chain, index: number): string {
  const { accent, isAccentBright } = NETWORKS[chain];
  // A page of no network wears the first one's colour.
  const selector = `${index === 0 ? ":root, " : ""}[data-chain=${chain}]`;
  return `${selector} { --accent: ${accent}; ${isAccentBright ? BRIGHT : ""} }`;
}
