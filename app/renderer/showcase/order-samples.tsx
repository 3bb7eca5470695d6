// A swap's order in each of its states, and the history below it.
import { useState } from "preact/hooks";
import { shortenAddress } from "../lib/addresses/shorten-address.js";
import type { SwapHistoryEntry } from "../lib/swap/history-entry.js";
import { describeDepositNotice } from "../lib/swap/status-line.js";
import { SwapHistory } from "../lib/swap-view/history/swap-history.js";
import type { OrderFigures } from "../lib/swap-view/order/figures.js";
import { OrderView, ResultView } from "../lib/swap-view/order/order-view.js";
import { View } from "../lib/ui/view.js";

/**
 * Used as a deposit's hash, a transaction id and part of the explorer links, so the samples all
 * point to one transaction.
 */
const TX_ID = "9b1c5f0e7a2d4c3b8e6f1a0d9c8b7a6f5e4d3c2b1a0f9e8d7c6b5a4f3e2d1c0b";
const ZANO_ADDRESS =
  "ZxDk7uPqM4s9rTbWcY2nVh8eJ5aLxG6fKdRj3tBvQmZp1wNsHgUoXyEi4CkDlFa7TzWq9uYhVbSnMeRx2P1yZ8fQ2a";
const UNIFIED_ADDRESS =
  "u1l8xunezsvhq8fgzfl7404m450nwnd76zshscn6nfys7vyz2ywyh4cc5daaq0c7q2su5lqfh23sp7fkf3kt27ve5948mzpfdvckzaect2jtte308mkwlycj2u0eac077wu70vqcetkxf";

/**
 * The order that the others are spread from, directly or through BY_HAND and PAID, so a change
 * here reaches each of them unless it overrides the field. The figures agree with each other: 0.05
 * BTC at 87,161.4 qUSD gives 4,358.07 qUSD. The address is there twice, as text and as the content
 * of the QR code, so an order with another address has to replace both.
 */
const TO_PAY: OrderFigures = {
  provider: "Exolix",
  title: "Send the deposit",
  coin: { ticker: "BTC", icon: "../assets/btc.svg" },
  amount: "0.05",
  ticker: "BTC",
  network: "Bitcoin (BTC)",
  payBefore: "05:40",
  deposit: {
    isOpen: false,
    canOpen: true,
    address: "bc1q4m8zt6yh0w3kfx2r9ue7cslvj5ndap8g6q2xwe",
    memo: "",
    altAddress: "",
    caution: describeDepositNotice(),
    qrText: "bc1q4m8zt6yh0w3kfx2r9ue7cslvj5ndap8g6q2xwe",
  },
  receives: "4,358.07 qUSD",
  rate: "1 BTC = 87,161.4 qUSD",
  destination: { text: "ZxDk7uPqM4s9…x2P1yZ8fQ2a", address: ZANO_ADDRESS, network: "ZANO" },
  orderId: "ex5c0a9f21d7",
  status: { state: "active", message: "Waiting for deposit…", chip: null },
  payNote: "",
  pay: { label: "Send from this wallet", isEnabled: true },
  leave: { label: "New swap", isEnabled: true },
};
/**
 * A spread copies only the top level, so the deposit is spread again by itself. Without that, the
 * new deposit would hold two flags and lose its address, caution and QR text. The pay button of
 * TO_PAY is kept.
 */
const BY_HAND = { ...TO_PAY, deposit: { ...TO_PAY.deposit, isOpen: true, canOpen: false } };
/**
 * The key has to be set to undefined: leaving it out would keep the pay button that comes with the
 * spread.
 */
const NOT_PAYABLE = { ...BY_HAND, pay: undefined };
/**
 * For orders past the point of paying: no deadline, no pay button, and a deposit that is closed
 * and can't be opened. "Sending" adds a pay button again, but a disabled one.
 */
const PAID = {
  ...TO_PAY,
  payBefore: "",
  deposit: { ...TO_PAY.deposit, canOpen: false },
  pay: undefined,
};

/**
 * The keys serve as the labels of the chips in OrderSamples and as what it looks the figures up
 * by, and their order here is the order of the chips. openDeposit and onNewSwap name "By hand" and
 * "To pay" as plain strings, so renaming either key means changing it there too.
 */
const ORDERS: Record<string, OrderFigures> = {
  "To pay": TO_PAY,
  "By hand": BY_HAND,
  Memo: {
    ...NOT_PAYABLE,
    coin: { ticker: "XRP", icon: "" },
    amount: "1234.567891",
    ticker: "XRP",
    network: "XRP Ledger (XRP)",
    deposit: {
      ...BY_HAND.deposit,
      address: "rPVMhWBsfF9iMXYj3aAzJVkPDTFNSyWdKy",
      qrText: "rPVMhWBsfF9iMXYj3aAzJVkPDTFNSyWdKy",
      memo: "1849203375",
    },
  },
  "Two addresses": {
    ...NOT_PAYABLE,
    coin: { ticker: "ZEC", icon: "../assets/zec.svg" },
    amount: "1234.567890123456789012",
    ticker: "ZEC",
    network: "Zcash (ZEC)",
    deposit: {
      ...BY_HAND.deposit,
      address: UNIFIED_ADDRESS,
      altAddress: "t1Rv4exT7bqhZqi2j7xz8bUHDMxwosrjADU",
      qrText: UNIFIED_ADDRESS,
    },
  },
  Sending: {
    ...PAID,
    pay: { label: "Sending…", isEnabled: false },
    leave: { label: "New swap", isEnabled: false },
  },
  Unknown: {
    ...NOT_PAYABLE,
    payBefore: "",
    payNote:
      "The wallet did not confirm this payment, so it may have been sent. Check History before you send it again.",
  },
  "Too late": {
    ...PAID,
    title: "Deposit",
    status: {
      state: "active",
      message: "Looking for a deposit that was sent in time…",
      chip: null,
    },
    payNote:
      "This order's deposit window has ended. Don't pay it now; start a new swap instead. If you have paid already, the wallet keeps following this order. If the swap does not complete, contact Exolix and give them the order id ex7f31c04e. Nobody there needs your seed phrase.",
  },
  Paid: {
    ...PAID,
    status: {
      state: "active",
      message: "Deposit sent. Waiting for confirmations (2)…",
      chip: {
        id: TX_ID,
        text: shortenAddress(TX_ID, 12),
        url: `https://explorer.example/tx/${TX_ID}`,
      },
    },
  },
  Failed: {
    ...PAID,
    status: {
      state: "error",
      message:
        "The deposit arrived after the rate had ended. Write to support with the reference below to have it sent back.",
      chip: { id: "EX-20418-77", text: "EX-20418-77", url: "https://exolix.example/EX-20418-77" },
    },
    leave: { label: "Start over", isEnabled: true },
  },
};
/**
 * "Complete" has no figures in ORDERS on purpose of the lookup: it yields undefined, which makes
 * OrderSamples draw the ResultView. An entry of that name in ORDERS would bring back the order
 * view and list the chip twice.
 */
const STATES = [...Object.keys(ORDERS), "Complete"];

const HOUR_MS = 3_600_000;
/**
 * The fourth pair names a coin without an amount, so the history also has a row whose received sum
 * is left out.
 */
const PAIRS: [from: string, to: string, provider: string, status: string][] = [
  ["0.05 BTC", "4,358.07 qUSD", "exolix", "waiting"],
  ["1200 USDT", "0.01372918 BTC", "changenow", "success"],
  ["0.02 BTC", "5.1846 XMR", "stealthex", "success"],
  ["40 XMR", "BTC", "letsexchange", "refunded"],
  ["250 qUSD", "30.788177 ZANO", "dazodadorozur", "success"],
];
/**
 * Twelve entries from five pairs: the index modulo 5 picks the pair, so entries 0, 5 and 10 are
 * the waiting ones and entry 11 repeats the second pair. The ids are built from the index and so
 * stay distinct although the pairs repeat.
 */
const ENTRIES = Array.from({ length: 12 }, (_, index): SwapHistoryEntry => {
  const [fromText, toText, provider, status] = PAIRS[index % PAIRS.length]!;
  // Decides three fields together: a native swap has a transaction id and no order id, and a cross
  // swap has it the other way round.
  const isNative = provider === "dazodadorozur";
  // The entries run from newest to oldest in steps of 61 hours. That is two days and 13 hours, so
  // the time of day differs from row to row too, and the last entry lies 671 hours, almost 28
  // days, before the first. A waiting swap has no deposit hash yet.
  return {
    id: `sample:${index}`,
    kind: isNative ? "native" : "cross",
    provider,
    walletFile: "",
    fromText,
    toText,
    status,
    txId: isNative ? TX_ID : "",
    orderId: isNative ? "" : `ex7f31c0${index}`,
    explorerUrl: "",
    envelope: {
      status,
      networkFrom: "BTC",
      envelope: { depositHash: status === "waiting" ? "" : TX_ID },
    },
    ts: Date.UTC(2026, 11, 30) - index * 61 * HOUR_MS,
    updatedAt: 0,
  };
});

/**
 * Holds the name of the chosen state and the number of history entries shown. The figures
 * themselves never change: opening the deposit of "To pay" switches to the "By hand" order instead
 * of setting a flag, and the finished swap's button leads back to "To pay". The history button
 * switches the count between 0 and 12, where slice(0, 0) gives the empty list.
 */
export function OrderSamples() {
  const [state, setState] = useState(STATES[0]!);
  const [count, setCount] = useState(ENTRIES.length);
  const ignore = () => {};
  const figures = ORDERS[state];
  const openDeposit = () => setState("By hand");
  return (
    <View name="swapOrder" title="Swap">
      <div class="assetTags" role="group" aria-label="State of the order">
        {STATES.map((name) => (
          <button
            key={name}
            class="chip"
            type="button"
            aria-pressed={name === state}
            onClick={() => setState(name)}
          >
            {name}
          </button>
        ))}
      </div>
      <section class="card swapCard">
        {figures ? (
          <OrderView figures={figures} actions={{ pay: ignore, openDeposit, leave: ignore }} />
        ) : (
          <ResultView
            figures={{
              received: "4,358.07 qUSD",
              provider: "Exolix",
              orderId: "ex7f31c04e",
              explorerUrl: `https://explorer.example/tx/${TX_ID}`,
            }}
            onNewSwap={() => setState("To pay")}
          />
        )}
      </section>
      <section class="card">
        <SwapHistory
          walletFile=""
          entries={ENTRIES.slice(0, count)}
          hasInnerSwaps
          onOpen={ignore}
        />
      </section>
      <button class="button" type="button" onClick={() => setCount(count ? 0 : ENTRIES.length)}>
        {count ? "Empty the history" : "Fill the history"}
      </button>
    </View>
  );
}
