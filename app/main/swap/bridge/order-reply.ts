import type { SwapOrderReply } from "../../../bridge/records/swap.js";
import { BRIDGE_ID } from "./identity.js";

/** An order of the bridge, with nothing in place of what it leaves out. */
export function orderReply(
  given: Partial<SwapOrderReply> & Pick<SwapOrderReply, "id" | "status">,
): SwapOrderReply {
  return {
    provider: BRIDGE_ID,
    depositAddress: "",
    depositExtraId: "",
    amount: 0,
    amountTo: 0,
    payoutAddress: "",
    depositHash: "",
    payoutHash: "",
    explorerUrl: "",
    raw: null,
    ...given,
  };
}
