// What the pages can ask of swap services, and of the records that keep a deposit from being paid twice.
import { loadAreas } from "../load-areas.js";

await loadAreas("./swap", {
  payments: () => import("./payments/requests.js"),
  exolix: () => import("./exolix/requests.js"),
  bridge: () => import("./bridge/registered-bridge.js"),
  providers: () => import("./providers/requests.js"),
  "coin-icons": () => import("./coin-icons/requests.js"),
  "direct-deposit": () => import("./direct-deposit/requests.js"),
  ionic: () => import("./ionic/requests.js"),
  deposits: () => import("./deposits/requests.js"),
  "deposit-run": () => import("./deposit-run/requests.js"),
  "wallet-connect": () => import("./wallet-connect/requests.js"),
});
