import { loadAreas } from "../../load-areas.js";

await loadAreas("./bitcoin/requests", {
  wallets: () => import("./wallets.js"),
  reads: () => import("./reads.js"),
  payments: () => import("./payments.js"),
});
