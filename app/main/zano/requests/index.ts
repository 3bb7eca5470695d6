import { loadAreas } from "../../load-areas.js";

await loadAreas("./zano/requests", {
  process: () => import("./process.js"),
  calls: () => import("./calls.js"),
  wallets: () => import("./wallets.js"),
  rescan: () => import("./rescan.js"),
  node: () => import("./node.js"),
  companion: () => import("./companion.js"),
  notes: () => import("./notes.js"),
});
