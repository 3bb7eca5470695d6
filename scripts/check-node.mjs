// `setup.mjs` imports this first, because an older Node fails in the first lines of other files and doesn't say why.
import { readFileSync } from "node:fs";

const { engines } = JSON.parse(readFileSync(new URL("../package.json", import.meta.url), "utf8"));
const needed = engines.node.replace(">=", "");
const { node: installed } = process.versions;
if (needed.localeCompare(installed, "en", { numeric: true }) > 0) {
  console.error(
    `This needs Node.js ${needed} or newer. Yours is ${installed}. Get the newest from nodejs.org.`,
  );
  process.exit(1);
}
