import tls from "node:tls";
import { runTool } from "../run-tool.js";
import { withTimeLimit } from "../time-limit.js";

const READ_LIMIT_MS = 60_000;
const START_DELAY_MAX_MS = 3000;

const READ_SCRIPT =
  'process.stdout.write(JSON.stringify(require("node:tls").getCACertificates("system")))';

/** Node 22.19 and 24.5 brought these functions. The types are those of Node 20, which lacks them. */
type Tls = typeof tls & {
  getCACertificates?: (type: "default" | "system") => string[];
  setDefaultCACertificates?: (certificates: string[]) => void;
};
const { getCACertificates, setDefaultCACertificates }: Tls = tls;

/**
 * Makes Node accept the certificates that the user's browser accepts, as well as its own. Antivirus programs and
 * companies that read HTTPS connections sign them with a certificate that only the system's store has.
 *
 * Resolves when connections may begin. If the store takes too long, that is before its certificates are in use.
 */
export async function trustSystemCertificates(): Promise<void> {
  const trusting = addSystemCertificates().catch((error: unknown) => {
    console.warn("[main] the system's certificates can't be read:", error);
  });
  await withTimeLimit(trusting, START_DELAY_MAX_MS).catch(() => {});
}

/** A process of its own reads the store: that can take seconds, during which this one could neither work nor quit. */
async function addSystemCertificates(): Promise<void> {
  if (!getCACertificates || !setDefaultCACertificates) return;
  const output = await runTool(process.execPath, ["--eval", READ_SCRIPT], READ_LIMIT_MS);
  setDefaultCACertificates([...getCACertificates("default"), ...(JSON.parse(output) as string[])]);
}
