import { readNumber, router, toHex, vault } from "./contracts.js";
import type { PreparedDeposit } from "./prepare-deposit.js";
import type { ReadNode } from "./read-node.js";

type Contracts = Pick<
  PreparedDeposit,
  "routerContract" | "bridgeContract" | "swapTarget" | "envelopeLength"
>;

/**
 * Throws an error worded for the user unless the bridge's contracts accept this deposit. The known vault
 * vouches for the router, and the router for the exchange, so the bridge's server can't substitute others.
 */
export async function preflight(
  ethCall: ReadNode["ethCall"],
  { routerContract, bridgeContract, swapTarget, envelopeLength }: Contracts,
): Promise<void> {
  const read = async (to: string, data: Uint8Array) =>
    readNumber(await ethCall({ to, data: toHex(data) }));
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
