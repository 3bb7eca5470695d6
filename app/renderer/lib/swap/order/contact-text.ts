import { NO_SEED_NEEDED_TEXT } from "../../../../contract/native-provider.js";
import { providerWithSite } from "../provider-names.js";
import type { SwapOrder } from "./order.js";
import { orderIdText } from "./tx-ids.js";

/** How to ask the provider about an order. It ends a sentence, and adds one. */
export function contactText({ provider, txId }: Pick<SwapOrder, "provider" | "txId">): string {
  const id = orderIdText(txId);
  return `contact ${providerWithSite(provider)} and give them the order id${id && ` ${id}`}. ${NO_SEED_NEEDED_TEXT}`;
}
