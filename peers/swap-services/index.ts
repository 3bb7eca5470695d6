// Everything that swaps need outside the application, on the simulated networks: services that take payments
// there and pay out there, too.
import { randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import {
  COINGECKO_URL,
  MEXC_URL,
  STABLECOIN_SITE_URL,
  ZANO_ASSET_IDS,
} from "../../app/contract/build-settings.js";
import { addBridge } from "../ethereum/bridge.js";
import type { NodeError } from "../ethereum/node.js";
import { startIonicSwapServer } from "../ionic-swap-server/index.js";
import { serve } from "../serve.js";
import { startStablecoinBridge } from "../stablecoin-bridge/index.js";
import { startWalletConnectRelay } from "../walletconnect-relay/index.js";
import { startPhone } from "../walletconnect-relay/phone.js";
import { ZANO_ASSET_ID } from "../zano-node/index.js";
import { followBridge } from "./bridge-progress.js";
import { followExchanges } from "./exchange-progress.js";
import { createPayOut, type Networks } from "./pay-out.js";

export type { Networks };

/** How long a swap stays at each step. */
const STEP_MS = 4000;
/**
 * 5000 tokens with six decimals, so 5,000,000,000 units.
 */
const PHONE_DOLLARS = 5_000n * 10n ** 6n;

/**
 * The networks must be running already and still belong to the caller: `stop` ends only what is
 * started here. Until then the timer keeps moving swaps.
 */
export async function startSwapServices(networks: Networks) {
  const { zano, ethereum } = networks;
  const payOut = createPayOut(networks);
  const [contracts, bridge, relay, ionic] = await Promise.all([
    addBridge(ethereum),
    startStablecoinBridge(),
    startWalletConnectRelay(),
    startIonicSwapServer({
      assets: [
        { ticker: "qUSD", id: ZANO_ASSET_IDS.qUSD, decimals: 4, price: 1 },
        { ticker: "ZANO", id: ZANO_ASSET_ID, decimals: 12, price: 10 },
        { ticker: "BTCX", id: ZANO_ASSET_IDS.BTCX, decimals: 8, price: 60_000 },
      ],
      completeSwap: (proposal) => zano.completeSwap(proposal),
    }),
  ]);
  // Both followers share `payOut`, but each keeps to its own orders. They do nothing until
  // `proceed` or `pay` is called.
  const exchangeOrders = followExchanges(ethereum.services.exchanges, payOut);
  const bridgeOrders = followBridge({ bridge, contracts, zano, payOut });
  // The first step comes after a full interval. Neither `proceed` waits for its payouts, so a slow
  // one doesn't hold up other swaps. A paid exchange order needs four steps from "waiting" to
  // "success".
  const timer = setInterval(() => {
    exchangeOrders.proceed();
    bridgeOrders.proceed();
  }, STEP_MS);

  // Holds the promise, not the phone, so that a second link sent while the phone is still opening
  // gets the same one. It stays undefined if no link is ever sent.
  let phone: ReturnType<typeof openPhone> | undefined;
  async function openPhone() {
    // A random address without a private key: the phone can't sign, so the node has to send its
    // transactions.
    const account = `0x${randomBytes(20).toString("hex")}`;
    // One ether, in wei.
    await ethereum.fund(account, 10n ** 18n);
    await ethereum.fund(account, PHONE_DOLLARS, ethereum.tokens.USDC.address);
    await ethereum.fund(account, PHONE_DOLLARS, ethereum.tokens.USDT.address);
    await ethereum.mine();
    const opened = await startPhone(relay.url, account);
    opened.behaviour.answer = async (method, [transaction]) => {
      // Other requests, such as one to switch the chain, get null, which wallets return for a
      // successful switch.
      if (method !== "eth_sendTransaction") return { result: null };
      // The node's refusal is turned into an error reply. If the promise were rejected instead,
      // the phone would only log it and the application would get no answer.
      return ethereum.rpc<string>(method, transaction).then(
        (result) => ({ result }),
        ({ answer: { code, message } }: NodeError) => ({ error: { code, message } }),
      );
    };
    return opened;
  }

  /** Does what the user would do elsewhere: pays the order whose id is sent here, or scans the link. */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Trimmed because a line break at the end, as a shell adds it, would keep the id from
    // matching.
    const sent = (await text(request)).trim();
    if (sent.startsWith("wc:")) {
      phone ??= openPhone();
      await (await phone).scan(sent);
      return void response.end("The phone has scanned the link.\n");
    }
    // The exchanges are asked first, and the bridge only if they don't know the id.
    const isKnown = exchangeOrders.pay(sent) || bridgeOrders.pay(sent);
    response.end(isKnown ? "The deposit is on its way.\n" : "Nobody knows of this order.\n");
  }
  const elsewhere = await serve({ answer });

  return {
    settings: {
      ethRpcUrl: ethereum.endpoints[0]!.url,
      qusdBridgeGasUnits: 300_000,
      walletconnectRelayUrl: relay.url,
    },
    env: {
      STAND_IN_ADDRESSES: JSON.stringify({
        [`${STABLECOIN_SITE_URL}/api/qusd-swap`]: `${bridge.url}/api/qusd-swap`,
        [STABLECOIN_SITE_URL]: ionic.url,
        [MEXC_URL]: ethereum.services.url,
        [COINGECKO_URL]: ethereum.services.url,
      }),
    },
    /** Takes an order's id, or the link that pairs a wallet. */
    url: elsewhere.url,
    // The order matters: without the timer no new step begins during the shutdown, and the phone
    // closes its connection while the relay is still there. A phone that is still opening is
    // awaited first, so that it can be stopped too.
    async stop(): Promise<void> {
      clearInterval(timer);
      const opened = await phone;
      await opened?.stop();
      await Promise.all([bridge, relay, ionic, elsewhere].map((service) => service.stop()));
    },
  };
}
