// The page's requests that neither spend nor reveal anything.
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import { probeEndpoints } from "../electrum/servers.js";
import {
  estimateFeeTiers,
  getBalance,
  getBitcoinState,
  getHistory,
  getReceiveAddress,
} from "../engine/index.js";
import { validateAddress } from "../keys.js";

handle("btc:state", () => getBitcoinState());
handle("btc:balance", () => ({ ok: true, balance: getBalance() }));
handle("btc:history", () => ({ ok: true, items: getHistory() }));
handle("btc:getReceiveAddress", () => {
  const receiving = getReceiveAddress();
  const { walletFile } = getBitcoinState();
  // Other wallets' pages offer it as a destination, so it must be as fresh as the one on this page.
  if (walletFile && !receiving.mayBeUsed) {
    recordKnownWalletAddress({ chain: "bitcoin", walletFile, address: receiving.address });
  }
  return { ok: true, ...receiving };
});
handle("btc:estimateFee", async () => ({ ok: true, tiers: await estimateFeeTiers() }));

// The network of the open wallet counts, whatever the settings say by now.
handle("btc:validateAddress", ({ address }) =>
  validateAddress(String(address ?? ""), getBitcoinState().network ?? getConfig().bitcoin.network),
);

handle("btc:probeEndpoints", async (request) => ({
  ok: true,
  ...(await probeEndpoints(request?.servers)),
}));
