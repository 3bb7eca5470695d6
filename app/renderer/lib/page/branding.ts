// Gives each page the name, logo and colours of its network, since the pages share their markup.
import { type Chain, CHAINS, isChain, NETWORKS } from "../../../contract/networks.js";
import { assetUrl } from "./asset-url.js";

export interface Brand {
  chain: Chain;
  walletName: string;
  title: string;
  tagline: string;
  logoUrl: string;
  assetLogoUrl: string;
  ticker: string;
  accent: string;
}

export const PRODUCT_NAME = "Zuderud Eviduv";

export const BRAND = Object.fromEntries(
  CHAINS.map((chain) => [chain, createBrand(chain)]),
) as Readonly<Record<Chain, Readonly<Brand>>>;

/** Returns null for an unknown chain and changes nothing: a wallet never gets another chain's colours. */
export function applyChainBranding(
  chain: string,
  root: ParentNode = document,
): Readonly<Brand> | null {
  if (!isChain(chain)) {
    console.warn("[branding] unknown chain:", chain);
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

function createBrand(chain: Chain): Readonly<Brand> {
  const { tagline, logo, coinMark, ticker, accent } = NETWORKS[chain];
  return {
    chain,
    walletName: PRODUCT_NAME,
    title: PRODUCT_NAME,
    tagline,
    logoUrl: assetUrl(logo),
    assetLogoUrl: assetUrl(coinMark),
    ticker,
    accent,
  };
}
