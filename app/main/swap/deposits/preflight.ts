import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { callForNumber, router, vault } from "./contracts.js";
import type { PreparedDeposit } from "./prepare-deposit.js";

type Contracts = Pick<
  PreparedDeposit,
  "routerContract" | "bridgeContract" | "swapTarget" | "envelopeLength"
>;

/**
 * Throws an error worded for the user unless the bridge's contracts accept this deposit. The known vault
 * vouches for the router, and the router for the exchange, so the bridge's server can't substitute others.
 */
export async function preflight(
  request: RpcRequest,
  { routerContract, bridgeContract, swapTarget, envelopeLength }: Contracts,
): Promise<void> {
  const read = (to: string, input: Uint8Array) => callForNumber(request, to, input);
  const [allowsTarget, authorizesRouter] = await Promise.all([
    read(routerContract, router.allowedSwapTargets.encodeInput(swapTarget)),
    read(bridgeContract, vault.authorizedDepositors.encodeInput(routerContract)),
  ]);
  if (!allowsTarget) {
    throw new Error(
      "The bridge router does not recognise this swap target. Please try again later.",
    );
  }
  if (!authorizesRouter) {
    throw new Error(
      "The bridge vault does not currently accept deposits from this router. Please try again later.",
    );
  }
  // Not every vault states a limit.
  const limit = await read(bridgeContract, vault.maxPayloadBytes.encodeInput()).catch(() => null);
  if (limit && envelopeLength > limit) {
    const sizes = `${envelopeLength} > ${limit} bytes`;
    throw new Error(`The deposit payload is too large for the bridge (${sizes}).`);
  }
}
