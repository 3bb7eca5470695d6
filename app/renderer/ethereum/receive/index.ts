// The Receive view: the active account's address, and a link that asks for a certain amount.
import { readAmount } from "../../lib/amounts/currency.js";
import { createReceive } from "../../lib/receive/receive.js";
import { ETH_DECIMALS } from "../amounts.js";
import { getChainId, MAINNET_ID } from "../chain-id.js";
import { currentSession, onSessionChange, state } from "../state.js";

let showAddress: (address: string) => void = () => {};

export function initReceive(): void {
  ({ showAddress } = createReceive({
    fields: ["recvRequestAmount"],
    readRequest: (address, amount) => ({
      link: buildEip681Uri(address, amount, getChainId()),
      ticker: "ETH",
      decimalPoint: ETH_DECIMALS,
    }),
    onSessionChange,
  }));
  onSessionChange(() => Object.assign(state, { receiveAddress: "", receivePath: "" }));
}

/** Throws if there is no answer; the shown address then stays. */
export async function loadAddress(): Promise<void> {
  const isCurrent = currentSession();
  const { address, path, accountIndex } = await eth.receiveAddress();
  if (!isCurrent() || accountIndex !== state.activeAccountIndex) return;
  Object.assign(state, { receiveAddress: address, receivePath: path });
  showAddress(address);
}

/** Returns "" if there is no amount, because the plain address says as much. */
export function buildEip681Uri(address: string, amount: string, chainId = MAINNET_ID): string {
  const reading = readAmount(amount, ETH_DECIMALS);
  // Without the chain id, some wallets pay on whichever network they have selected.
  return address && reading.ok ? `ethereum:${address}@${chainId}?value=${reading.atomic}` : "";
}
