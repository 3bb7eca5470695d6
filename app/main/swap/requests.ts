// What the pages can ask about swaps, by how the names of the channels begin; the first line that fits counts.
// Each subject loads with the first request for it: a page that only shows the icon of a coin needs no bridge.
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
// One exchange alone.
provide("extswap:", { exolix: () => import("./exolix/requests.js") });
// What a deposit at the bridge costs, and one that an outside Ethereum wallet signs.
provide("bridge:", { deposits: () => import("./deposits/requests.js") });
provide("wc:bridge", { "deposit-run": () => import("./deposit-run/requests.js") });
// The pairing with that wallet.
provide("wc:", { "wallet-connect": () => import("./wallet-connect/requests.js") });
provide("zavar:", { "coin-icons": () => import("./coin-icons/requests.js") });
provide("zavarDd:", { "direct-deposit": () => import("./direct-deposit/requests.js") });

function provide(beginning: string, areas: Parameters<typeof loadAreas>[1]): void {
  desktop.requests.provide(beginning, () => loadAreas("./swap", areas));
}
