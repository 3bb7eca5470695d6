import { loadAreas } from "../load-areas.js";

await loadAreas("./swap", {
  ionic: () => import("./ionic/requests.js"),
});
