import { loadAreas } from "../load-areas.js";

await loadAreas("./swap", {
  "direct-deposit": () => import("./direct-deposit/requests.js"),
});
