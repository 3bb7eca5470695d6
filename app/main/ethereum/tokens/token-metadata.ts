// What a token's contract says about itself.
import { validateAddress } from "../../../contract/ethereum-address.js";
import type { TokenMetadata } from "../../../contract/records/ethereum.js";
import { decodeString, decodeUint, readBytes } from "../../ethereum-rpc/abi.js";
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { isDecimals } from "../amounts.js";
import { SELECTORS } from "./erc20.js";

export const MAX_SYMBOL_LENGTH = 16;
export const MAX_NAME_LENGTH = 64;

export async function fetchTokenMetadata(
  request: RpcRequest,
  contract: string,
): Promise<TokenMetadata> {
  const verdict = validateAddress(contract);
  if (!verdict.ok) throw new Error("Not a valid contract address");
  const { address } = verdict;
  const ask = async (data: string) => {
    try {
      return readBytes(await request("eth_call", [{ to: address, data }, "latest"]));
    } catch (error) {
      // No endpoint was reached, which says nothing about the contract.
      if ((error as { code?: string }).code === "OFFLINE") throw error;
      return null;
    }
  };
  const [decimalsAnswer, symbolAnswer, nameAnswer] = await Promise.all([
    ask(SELECTORS.decimals),
    ask(SELECTORS.symbol),
    ask(SELECTORS.name),
  ]);

  const decimals = Number(decodeUint(decimalsAnswer) ?? NaN);
  if (!isDecimals(decimals)) throw notToken("decimals()");
  const symbol = decodeString(symbolAnswer);
  if (!symbol) throw notToken("symbol()");
  const name = decodeString(nameAnswer) ?? symbol;
  return {
    address,
    name: name.slice(0, MAX_NAME_LENGTH),
    symbol: symbol.slice(0, MAX_SYMBOL_LENGTH),
    decimals,
  };
}

function notToken(missing: string): Error {
  return new Error(`This contract does not look like an ERC-20 token (no ${missing})`);
}
