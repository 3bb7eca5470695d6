// A bridge deposit that the Zano page has handed over because it can't sign on Ethereum.
import { NATIVE_PROVIDER_ID } from "../../../contract/native-provider.js";
import { consumeSwapIntent } from "../../lib/page/chain-switch.js";
import { plainDecimal } from "../../lib/swap/amounts.js";
import { findAssetByKey } from "../../lib/swap/asset-catalogue.js";
import { CURATED_EXTERNAL_ASSETS, PINNED_ZANO_ASSETS } from "../../lib/swap/swap-assets.js";
import type { StartedSwapView } from "../../lib/swap-view/start-swap-view.js";
import { currentSession } from "../state.js";

/** The bridge has no fixed rates, so it makes no offer if the user wants one. */
const BRIDGE = { provider: NATIVE_PROVIDER_ID, rateType: "float" } as const;

/**
 * Called after every unlock. Only fills in the form: the user still sees the quotes and starts the deposit. Never throws.
 */
export async function applyPendingSwapIntent(
  swapView: StartedSwapView,
  showSwap: () => void,
): Promise<void> {
  const intent = consumeSwapIntent("ethereum");
  if (intent?.kind !== "bridgeDeposit") return;
  const { ownAsset, counterAsset, payoutAddress } = intent;
  const from = findAssetByKey(ownAsset, CURATED_EXTERNAL_ASSETS);
  const to = findAssetByKey(counterAsset, PINNED_ZANO_ASSETS);
  const amount = plainDecimal(intent.amount);
  if (from?.network !== "ETH" || !to || !amount) return;
  showSwap();
  const isCurrent = currentSession();
  const isOwn = await zano.walletsIsOwnAddress("zano", payoutAddress).catch(() => false);
  if (!isCurrent()) return;
  // Any page can write the note that this comes from, so it must not name a stranger.
  const payout = isOwn ? payoutAddress : "";
  await swapView.fill({ from, to, amount, payoutAddress: payout, chosen: BRIDGE });
}
