// A deposit to the stablecoin's bridge, which a wallet signs: it has an order on the card before the first
// signature, and keeps it as long as the deposit may be paid.
import { SIGNED_DEPOSIT_PREFIX } from "../../../../contract/native-provider.js";
import type { BridgeStepEvent } from "../../../../contract/records/bridge-deposit.js";
import {
  BridgeDepositError,
  type DepositMade,
  makeBridgeDeposit,
  trackOrderAfterError,
} from "../../swap/bridge-deposit.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { findOrderId } from "../../swap/order/saved-order.js";
import type { SwapOrderStore } from "../../swap/order-store.js";
import { readCode } from "../../swap/read-values.js";
import { describePayout } from "../order/describe-payout.js";
import type { OrderCard } from "../order/order-card.js";
import type { SwapPage } from "../page.js";
import { draftOrder, quotedPayout, type SwapChoice } from "../swap-choice.js";

export interface BridgeRunsOptions {
  page: SwapPage;
  card: Pick<OrderCard, "getOrder" | "put" | "save" | "drop">;
  store: Pick<SwapOrderStore, "read">;
  /** The user looks at the card, and would read below the form why a deposit has failed. */
  isWatched: () => boolean;
}

export interface BridgeRuns {
  /**
   * Settles once the deposit is made, or the user has backed out or left the card. Fails with a sentence for the
   * user when nothing was deposited.
   */
  start: (choice: SwapChoice) => Promise<void>;
  /** The user leaves the card: a run that still signs ends. */
  abandon: () => void;
}

const NO_ANSWER_TEXT =
  "The wallet did not say what became of this deposit. Check the history of your Ethereum wallet before you pay again.";

export function createBridgeRuns({ page, card, store, isWatched }: BridgeRunsOptions): BridgeRuns {
  const signer = page.bridgeSigner;
  let current: { order: SwapOrder; leave: () => void } | null = null;

  async function start(choice: SwapChoice): Promise<void> {
    if (!signer) return;
    const target = {
      token: choice.from.coin,
      amount: choice.depositAmount,
      zanoAddress: choice.payoutAddress,
    };
    const order = describeDeposit(choice, page.wallet.getFile());
    const prepared = await signer.prepare(target, describePayout(order));
    if (!prepared) return;
    // One may be under way that this page knows nothing of.
    await signer.cancel();

    order.ethAccount = prepared.account ?? "";
    const { runId, payoutAsset: destinationAsset } = order;
    await card.put(order);
    const stopListening = signer.onStep((event) => {
      if (event.runId === runId) void change(order, (copy) => takeStep(copy, event));
    });
    const left = new Promise<void>((resolve) => (current = { order, leave: resolve }));
    const request = { ...target, payoutAmount: choice.payoutAmount, runId, destinationAsset };
    const ended = makeBridgeDeposit(() => prepared.ask(request))
      .then(
        (made) => change(order, (copy) => track(copy, made)),
        (error: unknown) => endFailed(order, error),
      )
      .finally(() => {
        stopListening();
        if (current?.order === order) current = null;
        if (signer.kind === "native") page.payer.refreshWallet();
      });
    await Promise.race([ended, left]);
  }

  async function endFailed(order: SwapOrder, error: unknown): Promise<void> {
    const answer = error instanceof BridgeDepositError ? error : null;
    const message = answer?.message ?? NO_ANSWER_TEXT;
    const { uuid } = findCopy(order);
    if (trackOrderAfterError(error, uuid)) {
      return change(order, (copy) => {
        track(copy, answer ?? { uuid });
        copy.signError = message;
      });
    }
    const isCancelled = answer?.code === "CANCELLED";
    if (!isCancelled && (current?.order !== order || !isWatched())) {
      return change(order, (copy) => fail(copy, message));
    }
    await card.drop(findCopy(order));
    if (!isCancelled) throw new Error(message, { cause: error });
  }

  /** Of an order that has left the card, the saved one is followed and changed without this page's doing. */
  function findCopy(order: SwapOrder): SwapOrder {
    const shown = card.getOrder();
    if (shown?.runId === order.runId) return shown!;
    return store.read(findOrderId(order)) ?? order;
  }

  async function change(order: SwapOrder, edit: (copy: SwapOrder) => void): Promise<void> {
    const copy = findCopy(order);
    edit(copy);
    await card.save(copy);
  }

  function abandon(): void {
    if (!current) return;
    void signer?.cancel(current.order.runId);
    current.leave();
    current = null;
  }

  // What a page asks for any later doesn't arrive.
  addEventListener("beforeunload", () => {
    // Of a deposit that is begun from now on, nobody would learn the id.
    if (current && !findOrderId(current.order)) abandon();
  });

  return { start, abandon };
}

function describeDeposit(choice: SwapChoice, walletFile: string): SwapOrder {
  const { depositAmount, quote, payoutAddress } = choice;
  return {
    ...draftOrder(choice, walletFile),
    txId: null,
    runId: crypto.randomUUID(),
    route: "bridge",
    payoutAsset: readCode(quote.payoutAsset) || "QUSD",
    fromNetworkLabel: "Ethereum",
    amount: Number(depositAmount),
    envelope: { amountTo: quotedPayout(choice), payoutAddress },
  };
}

function takeStep(order: SwapOrder, event: BridgeStepEvent): void {
  order.signSteps = [...(order.signSteps ?? []), { ...event }];
  // The wallet may send the deposit from here on, whether or not anybody learns of it.
  if ("uuid" in event) order.uuid = event.uuid;
  if (event.step === "depositSent") order.payTxId = event.hash;
  if (event.step === "error") order.signError = event.label;
}

/** Nothing was deposited, and the order is where the user finds out. */
function fail(order: SwapOrder, message: string): void {
  order.signError = message;
  if (!order.uuid) return;
  track(order, { uuid: order.uuid });
  order.status = "failed";
  order.envelope.failureMessage = message;
}

function track(order: SwapOrder, { uuid, depositTxHash }: Partial<DepositMade>): void {
  order.uuid = uuid;
  order.txId = `${SIGNED_DEPOSIT_PREFIX}${uuid}`;
  if (depositTxHash) order.payTxId = depositTxHash;
}
