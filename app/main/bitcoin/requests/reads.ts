// What the page asks without spending or revealing anything.
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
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
handle("btc:getReceiveAddress", () => ({ ok: true, ...getReceiveAddress() }));
handle("btc:estimateFee", async () => ({ ok: true, tiers: await estimateFeeTiers() }));

// A payment is judged by its wallet's network, whatever the settings name by now.
handle("btc:validateAddress", ({ address }) =>
  validateAddress(String(address ?? ""), getBitcoinState().network ?? getConfig().bitcoin.network),
);

handle("btc:probeEndpoints", async (request) => ({
  ok: true,
  servers: await probeEndpoints(request?.servers),
}));
