// The Receive view: the active account's address, and a link for whoever is to pay it a certain amount.
import { currentSession, state } from "../state.js";

export function initReceive(): void {}

/** Fails when there is no answer. The address shown stays then. */
export async function loadAddress(): Promise<void> {
  const isCurrent = currentSession();
  const { address, path } = await eth.receiveAddress();
  if (isCurrent()) Object.assign(state, { receiveAddress: address, receivePath: path });
}
