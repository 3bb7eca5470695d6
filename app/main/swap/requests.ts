// The swap channels of the pages, by the beginning of their names; the first match counts. Each area loads with
// its first request: a page that only shows a coin's icon doesn't need the bridge.
import { desktop } from "../../shell/index.js";
import { loadAreas } from "../load-areas.js";

// The records that keep an order from being paid twice.
provide("swap:pay", { payments: () => import("./payments/requests.js") });
// Swaps inside the Zano chain.
provide("swap:", { ionic: () => import("./ionic/requests.js") });
// The exchanges behind the operator's proxy and the stablecoin's bridge, in one list.
provide("swap2:", {
  bridge: () => import("./bridge/registered-bridge.js"),
  providers: () => import("./providers/requests.js"),
});
// A single exchange.
provide("extswap:", { exolix: () => import("./exolix/requests.js") });
// The cost of a deposit to the bridge, and deposits that an outside Ethereum wallet signs.
provide("bridge:", { deposits: () => import("./deposits/requests.js") });
provide("wc:bridge", { "deposit-run": () => import("./deposit-run/requests.js") });
// Pairing with that wallet.
provide("wc:", { "wallet-connect": () => import("./wallet-connect/requests.js") });
provide("zavar:", { "coin-icons": () => import("./coin-icons/requests.js") });
provide("zavarDd:", { "direct-deposit": () => import("./direct-deposit/requests.js") });

function provide(beginning: string, areas: Parameters<typeof loadAreas>[1]): void {
  desktop.requests.provide(beginning, () => loadAreas("./swap", areas));
}
