// Gives the chain pages, which share their markup, the name, the mark and the colours of their chain.
import type { Chain } from "../../bridge/records/application.js";

export interface Brand {
  chain: Chain;
  walletName: string;
  title: string;
  tagline: string;
  /** Both addresses are relative to the chain's own page. */
  logoUrl: string;
  assetLogoUrl: string;
  ticker: string;
  accent: string;
}

const name = { walletName: "Zuderud Eviduv", title: "Zuderud Eviduv" };

export const BRAND: Readonly<Record<Chain, Readonly<Brand>>> = {
  zano: {
    ...name,
    chain: "zano",
    tagline: "Private qUSD on Zano",
    logoUrl: "./assets/zuderud-eviduv.svg",
    assetLogoUrl: "./assets/zano-logo.svg",
    ticker: "ZANO",
    accent: "#0094F8",
  },
  monero: {
    ...name,
    chain: "monero",
    tagline: "Private Monero wallet",
    logoUrl: "../assets/zuderud-eviduv-orange.svg",
    assetLogoUrl: "../assets/xmr.png",
    ticker: "XMR",
    accent: "#FF6600",
  },
  bitcoin: {
    ...name,
    chain: "bitcoin",
    tagline: "Self-custodial Bitcoin wallet",
    logoUrl: "../assets/zuderud-eviduv-bitcoin.svg",
    assetLogoUrl: "../assets/btc.svg",
    ticker: "BTC",
    accent: "#F7931A",
  },
  ethereum: {
    ...name,
    chain: "ethereum",
    tagline: "Self-custodial Ethereum wallet",
    logoUrl: "../assets/zuderud-eviduv-ethereum.svg",
    assetLogoUrl: "../assets/eth.svg",
    ticker: "ETH",
    accent: "#627EEA",
  },
};

export function normalizeChain(chain: string): Chain | "" {
  return Object.hasOwn(BRAND, chain) ? (chain as Chain) : "";
}

/** Answers null for an unknown chain and changes nothing: a wallet never wears another chain's colours. */
export function applyChainBranding(
  chainId: string,
  root: ParentNode = document,
): Readonly<Brand> | null {
  const chain = normalizeChain(chainId);
  if (!chain) {
    console.warn("[branding] unknown chain:", chainId);
    return null;
  }
  const brand = BRAND[chain];
  document.documentElement.dataset.chain = chain;

  const logo = root.querySelector<HTMLImageElement>("#zanoLogo");
  if (logo) Object.assign(logo, { src: brand.logoUrl, alt: brand.title });
  const title = root.querySelector(".title");
  if (title) title.textContent = brand.title;
  const tagline = root.querySelector("#brandTagline");
  if (tagline) tagline.textContent = brand.tagline;
  document.title = brand.title;
  return brand;
}
