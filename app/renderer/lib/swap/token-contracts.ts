// The contracts of the tokens that the application knows, on every network. Whatever is paid to one of them is lost.
import { CURATED_TOKENS } from "../../../contract/ethereum-tokens.js";
import { createLogger } from "../logger.js";
import { readConfiguration } from "../page/configuration.js";
import { externalAssets } from "./asset-catalogue.js";

interface TokenContract {
  address: string;
  symbol: string;
}

const log = createLogger("swap");

/** The tokens that the user has added to the Ethereum wallet. */
let ownTokens: readonly TokenContract[] = [];

/** Call this when the Swap view opens: the user adds tokens in another view. Never rejects. */
export async function loadOwnTokens(): Promise<void> {
  try {
    ownTokens = (await readConfiguration()).ethereum.customTokens;
  } catch (error) {
    log.warn("the user's own tokens are unknown:", error);
  }
}

/** The symbol of the token whose contract has this address, or "". */
export function findTokenAt(address: string): string {
  const offered = externalAssets().map(({ contract = "", ticker }) => {
    return { address: contract, symbol: ticker };
  });
  const known: TokenContract[] = [...CURATED_TOKENS.mainnet, ...ownTokens, ...offered];
  const wanted = address.toLowerCase();
  return known.find((token) => token.address.toLowerCase() === wanted)?.symbol ?? "";
}
