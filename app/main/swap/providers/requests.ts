// One list of providers, quotes and orders for the pages. Behind each is an exchange that the operator's proxy
// reaches, or the stablecoin's own bridge.
import { handle } from "../../handle.js";
import { sendToPage } from "../../window/send-to-page.js";
import { answerOf } from "../failure.js";
import { listBridgeAssets } from "./bridge-assets.js";
import { checkPayout, createOrder, fetchOrderStatus } from "./orders.js";
import { listProviders } from "./provider-list.js";
import { fetchQuotes } from "./quotes.js";

handle("swap2:providers", () => answerOf(listProviders));
handle("swap2:bridgeAssets", () => answerOf(listBridgeAssets));
handle("swap2:quotes", (request) =>
  answerOf(() =>
    fetchQuotes(request, (quotes) => {
      const { requestId } = request;
      if (requestId) sendToPage("swap2:firstQuotes", { requestId, quotes });
    }),
  ),
);
handle("swap2:create", (request) => answerOf(() => createOrder(request)));
handle("swap2:payPreflight", (request) => answerOf(() => checkPayout(request)));
handle("swap2:status", (request) => answerOf(() => fetchOrderStatus(request)));
