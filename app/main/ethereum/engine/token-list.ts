// The tokens that the open wallet knows and can send, including the hidden ones.
import type { EthereumToken } from "../../../contract/records/ethereum.js";
import { isSameHex } from "../same-hex.js";
import type { EthereumSession } from "../session.js";

/** Read every time, since the user can add tokens. Without a readable list there is still ether. */
export function tokenListFor({ tokensFor, network }: EthereumSession): readonly EthereumToken[] {
  try {
    return tokensFor?.(network) ?? [];
  } catch {
    return [];
  }
}

export function findToken(session: EthereumSession, address: string): EthereumToken {
  const token = tokenListFor(session).find((entry) => isSameHex(address, entry.address));
  if (!token) throw new Error("Unknown token — add it to the token list first");
  return token;
}
