// Connects the pages' requests for the bridge to the stand-in.
import { openStandIn } from "./support.js";

export const standIn = await openStandIn();
globalThis.fetch = standIn.fetch;

await import("../../../../app/main/swap/requests.js");
