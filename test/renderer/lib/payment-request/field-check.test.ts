import assert from "node:assert/strict";
import { test } from "node:test";
import {
  checkScanForField,
  describeForeignAddress,
  parsePaymentRequest,
  type ScanTarget,
} from "../../../../app/renderer/lib/payment-request/index.js";

const evm = `0x${"aB".repeat(20)}`;
const monero = `4${"A".repeat(94)}`;
const cash = `q${"p".repeat(41)}`;
const unusable = "That code doesn't hold a usable address.";

function scan(code: string, target?: ScanTarget): string {
  const verdict = checkScanForField(parsePaymentRequest(code), target);
  return verdict.error ?? `${verdict.address}|${verdict.memo}`;
}

test("a code fills a field that its address fits", () => {
  const cases: [code: string, target: ScanTarget | undefined, address: string, memo?: string][] = [
    [`ethereum:${evm}`, { network: "bsc", kind: "swap" }, evm],
    [monero, { network: "BTC", kind: "send" }, monero],
    [monero, { network: "XMR", kind: "swap" }, monero],
    [`bitcoincash:${cash}`, { network: "BCH", kind: "swap" }, `bitcoincash:${cash}`],
    ["@alice", { network: "ZANO", kind: "send" }, "@alice"],
    ["ripple:rAb?dt=12", { network: "XRP", kind: "swap" }, "rAb", "12"],
    ["litecoin:LAb", undefined, "LAb"],
    ["anything", { network: "BASE", kind: "swap" }, "anything"],
    ["x".repeat(512), {}, "x".repeat(512)],
  ];
  for (const [code, target, address, memo = null] of cases) {
    assert.equal(scan(code, target), `${address}|${memo}`);
  }
});

test("explains why a code doesn't fit", () => {
  const wrongChain = (code: string, needed: string) =>
    `This code is for ${code}, but this field needs ${needed} address.`;
  const cases: [code: string, target: ScanTarget, sentence: string][] = [
    ["bitcoin:1Ab", { network: "ETH" }, wrongChain("Bitcoin", "an Ethereum")],
    ["cardano:addr1", { network: "AVAXC" }, wrongChain("Cardano", "an Avalanche C-Chain")],
    [`ethereum:${evm}`, { network: "TON" }, wrongChain("Ethereum", "a TON")],
    ["@alice", { network: "ZANO", kind: "swap" }, "That doesn't look like a Zano address."],
    ["rAb", { network: "ETH", kind: "swap" }, "That doesn't look like an Ethereum address."],
    ["https://shop.example", {}, "That code isn't an address or a payment request."],
    [
      "wc:topic@2",
      { network: "ETH" },
      "This is a WalletConnect code for connecting a dApp, not an address.",
    ],
    [
      `monero:${monero}?tx_payment_id=0f`,
      { network: "XMR", kind: "swap" },
      "This request has a separate payment ID, which this wallet can't send. Ask the recipient for an integrated address, which contains it.",
    ],
    [
      "zcash:u1a?memo=!",
      { network: "BTC" },
      "This payment request is malformed. Ask the recipient for a new one.",
    ],
    ...["x".repeat(513), "a b", "a\u00a0b", "a\u202eb", "a/b", "a'b", "a\\b", "а1"].map(
      (code): [string, ScanTarget, string] => [code, {}, unusable],
    ),
  ];
  for (const [code, target, sentence] of cases) assert.equal(scan(code, target), sentence);
});

test("an Ethereum code is paid only on the chain that it names", () => {
  const [polygon, unknown] = [`ethereum:${evm}@137`, `ethereum:${evm}@4242`];
  const token = `ethereum:${evm}@137/transfer?address=${evm}&uint256=1`;
  const wallet = { network: "ETH", kind: "send", chainId: 1 } as const;
  const testWallet = { ...wallet, chainId: 11_155_111 };
  const cases: [code: string, target: ScanTarget, otherChain?: string][] = [
    [`ethereum:${evm}@1`, wallet],
    [`ethereum:${evm}`, wallet],
    [evm, testWallet],
    [`ethereum:${evm}@11155111`, testWallet],
    // Without a chain it asks for real ether.
    [`ethereum:${evm}`, testWallet, "Ethereum"],
    [polygon, wallet, "Polygon"],
    [token, wallet, "Polygon"],
    [unknown, wallet, "another network (chain 4242)"],
    [polygon, { network: "MATIC", kind: "swap" }],
    [polygon, { network: "ETH", kind: "swap" }, "Polygon"],
  ];
  for (const [code, target, otherChain] of cases) {
    const asked = `This code asks for a payment on ${otherChain}, but this field is for `;
    const result = scan(code, target);
    assert.ok(otherChain ? result.startsWith(asked) : result === `${evm}|null`, result);
  }
});

test("refuses a typed address only if it certainly belongs to another network", () => {
  const cases: [text: string, network: string, owner: string][] = [
    [evm, "ZANO", "Ethereum or a network like it"],
    [`bc1q${"0".repeat(38)}`, "ZANO", "Bitcoin"],
    ["litecoin:LAb", "ZANO", "Litecoin"],
    [monero, "BTC", "Monero"],
    [monero, "XMR", ""],
    [evm, "BSC", ""],
    ["LAb", "ZANO", ""],
    ["@alice", "ZANO", ""],
  ];
  for (const [text, network, owner] of cases) {
    const refusal = describeForeignAddress(parsePaymentRequest(text), network);
    assert.ok(owner ? refusal.startsWith(`This address is for ${owner}, but`) : !refusal, text);
  }
});

test("swaps pay out only to complete mainnet addresses", () => {
  const shapes: Record<string, string[]> = {
    ZANO: [`Zx${"a".repeat(95)}`, `aiZ${"a".repeat(88)}`, `gwZ${"a".repeat(54)}`],
    XMR: [monero, `8B${"a".repeat(93)}`, `4${"a".repeat(105)}`],
    BTC: [`bc1q${"0".repeat(38)}`, `1${"a".repeat(33)}`],
    BCH: [cash, `bitcoincash:${cash}`],
    TRX: [`T${"a".repeat(33)}`],
    ZEC: [`t1${"a".repeat(33)}`, `zs1${"a".repeat(75)}`, `u1${"a".repeat(50)}`],
    MATIC: [evm],
  };
  for (const [network, addresses] of Object.entries(shapes)) {
    for (const address of addresses) {
      const fits = (text: string) =>
        "address" in
        checkScanForField(
          { ...parsePaymentRequest("x"), address: text },
          { network, kind: "swap" },
        );
      assert.ok(fits(address), address);
      assert.ok(!fits(`x${address}`), `x${address}`);
      assert.ok(!fits(address.slice(0, 8)), address.slice(0, 8));
    }
  }
});
