import type { ComponentChildren } from "preact";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { Accents } from "../page/accents.js";
import { assetUrl } from "../page/asset-url.js";

/** Web hosts that a page contacts itself, each as "https://host". */
export interface PageHosts {
  requests?: string[];
  images?: string[];
}

interface PageProps {
  title: string;
  /** The chain that the page belongs to, if any; the page has its colour from the start. */
  chain?: Chain;
  hosts?: PageHosts;
  /** Runs before the first paint. */
  headScript: string;
  styleSheet: string;
  /** Runs once the markup has been parsed. */
  script?: string;
  children: ComponentChildren;
}

/** Runs the script before the first paint, which takes longer: a click would wait for both anyway. Not typed yet. */
const BEFORE_PAINT = { blocking: "render" };

/** The frame of every page. */
export function Page({
  title,
  chain,
  hosts = {},
  headScript,
  styleSheet,
  script,
  children,
}: PageProps) {
  return (
    <html lang="en" data-chain={chain}>
      <head>
        <meta charset="utf-8" />
        <meta http-equiv="Content-Security-Policy" content={contentPolicy(hosts)} />
        <title>{title}</title>
        <link rel="icon" href={assetUrl(NETWORKS[chain ?? "zano"].logo)} />
        <script src={headScript} />
        <link rel="stylesheet" href={styleSheet} />
        <Accents />
        {script && <script src={script} defer {...BEFORE_PAINT} />}
      </head>
      <body>{children}</body>
    </html>
  );
}

function contentPolicy({ requests = [], images = [] }: PageHosts): string {
  return [
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    ["img-src 'self' data: blob:", ...images].join(" "),
    "media-src 'self' data: blob:",
    "font-src 'self' data: blob:",
    ["connect-src 'self'", ...requests].join(" "),
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join("; ");
}
