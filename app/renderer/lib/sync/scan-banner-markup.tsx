import type { ComponentChildren } from "preact";

interface ScanBannerProps {
  /** What else the user should know about this network's scans. */
  children?: ComponentChildren;
}

/** Shown during a scan of the whole chain, while `data-open` is "true". */
export function ScanBanner({ children }: ScanBannerProps) {
  return (
    <section id="scanBanner" class="card cardBody" data-open="false" aria-label="Chain scan">
      <div class="scanBannerHeader">
        <h2>Scanning the blockchain</h2>
        <span id="scanBannerStatus" class="figures" />
      </div>
      <p class="muted">
        Your balance and history will appear when this one-time scan finishes. Your funds are safe.{" "}
        {children}
      </p>
      <div id="scanBannerBar" class="progressBar">
        <div id="scanBannerFill" />
      </div>
      <p id="scanBannerBlocks" class="hint figures" />
    </section>
  );
}
