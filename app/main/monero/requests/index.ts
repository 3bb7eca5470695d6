// What the Monero page can request.
import "../engine.js";
import { loadAreas } from "../../load-areas.js";

await loadAreas("./monero/requests", {
  process: () => import("./process.js"),
  calls: () => import("./calls.js"),
  wallets: () => import("./wallets.js"),
  secrets: () => import("./secrets.js"),
  node: () => import("./node.js"),
});
