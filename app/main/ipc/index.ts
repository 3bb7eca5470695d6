// The requests that belong to no network. Each area registers its channels when it loads.
import { loadAreas } from "../load-areas.js";
import { pages } from "../window/pages.js";

await loadAreas("./ipc", {
  application: () => import("./application.js"),
  configuration: () => import("./configuration.js"),
  "kept-items": () => import("./kept-items.js"),
  passwords: () => import("./passwords.js"),
  groups: () => import("../groups/requests.js"),
  wallets: () => import("./wallets.js"),
  camera: () => import("./camera.js"),
  dialogs: () => import("./dialogs.js"),
  contacts: () => import("../contacts/requests.js"),
  prices: () => import("./prices.js"),
  swaps: () => import("../swap/requests.js"),
});

export const { init, noteLoadedPage } = pages;
