import { loadAreas } from "../../load-areas.js";

await loadAreas("./ethereum/requests", {
  wallets: () => import("./wallets.js"),
  accounts: () => import("./accounts.js"),
  reads: () => import("./reads.js"),
  payments: () => import("./payments.js"),
  tokens: () => import("./tokens.js"),
  "bridge-deposits": () => import("./bridge-deposits.js"),
});
