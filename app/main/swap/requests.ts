import { loadAreas } from "../load-areas.js";

await loadAreas("./swap", {
  exolix: () => import("./exolix/requests.js"),
  providers: () => import("./providers/requests.js"),
  "coin-icons": () => import("./coin-icons/requests.js"),
  "direct-deposit": () => import("./direct-deposit/requests.js"),
});
