// A browser that reaches no other host than the price source's stand-in, since pages fetch prices themselves.
import { createHash, X509Certificate } from "node:crypto";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { COINGECKO_URL } from "../../app/contract/build-settings.js";
import { findBrowser } from "../../app/shell/find-browser.js";

/** The certificate and its key. All stand-ins share them, and they protect nothing. */
export const CERTIFICATE = readFileSync(
  path.join(import.meta.dirname, "../electrum/certificate.pem"),
);

/** The environment that makes the application start this browser. Empty without a browser, or a shell to wrap it. */
export function providePriceBrowser({ tlsPort }: { tlsPort: number }): Record<string, string> {
  const browser = findBrowser();
  if (!browser || process.platform === "win32") return {};
  const key = new X509Certificate(CERTIFICATE).publicKey.export({ type: "spki", format: "der" });
  const trusted = createHash("sha256").update(key).digest("base64");
  const priceRule = `MAP ${new URL(COINGECKO_URL).host}:443 127.0.0.1:${tlsPort}`;
  const switches = [
    `--host-resolver-rules="${priceRule}, MAP * ~NOTFOUND"`,
    `--ignore-certificate-errors-spki-list=${trusted}`,
  ];
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-browser-"));
  // The application may start the browser once more while it quits, so the file has to last until then.
  process.once("exit", () => rmSync(folder, { recursive: true, force: true }));
  const file = path.join(folder, "browser");
  writeFileSync(file, `#!/bin/sh\nexec "${browser}" ${switches.join(" ")} "$@"\n`, { mode: 0o755 });
  return { ZUDERUD_EVIDUV_BROWSER: file };
}
