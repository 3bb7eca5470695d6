// The stand-in behind the bridge that the pages reach.
import "../../../support/data-folder.js";
import { openStandIn } from "./support.js";

export const standIn = await openStandIn();
globalThis.fetch = standIn.fetch;

await import("../../../../app/main/swap/requests.js");
