/*
 * Feeds codes to the payment request parser and compares what it returns with tables of expected
 * results. Each row goes through check, which fills in the fields that a row leaves out and
 * compares the whole object, so a field that is set by surprise fails just as a missing one does.
 * The tests go from bare addresses through the coins' own schemes to web links. Throughout, a
 * refused code is expected to give its problem without an address or an amount, so a caller can't
 * pay half of a request.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { ZANO_PAY_HOST } from "../../../../app/contract/build-settings.js";
import {
  parsePaymentRequest,
  type ParsedPaymentRequest,
} from "../../../../app/renderer/lib/payment-request/index.js";

/**
 * What blank text gives. The annotation makes the type check fail here when the type gains another
 * required field.
 */
const nothing: ParsedPaymentRequest = {
  address: "",
  amount: null,
  atomicAmount: null,
  assetId: null,
  assetTicker: null,
  coin: null,
  chainId: null,
  action: null,
  memo: null,
  problem: null,
  scheme: null,
};
/**
 * The capitals show which values the parser rewrites: an asset or contract must come back in lower
 * case, while the recipient keeps its spelling.
 */
const asset = "AB".repeat(32);
const evm = `0x${"aB".repeat(20)}`;
const contract = `0x${"Cd".repeat(20)}`;

/** A field that a case doesn't name has its default value. */
function check(cases: [code: string, expected: Partial<ParsedPaymentRequest>][]): void {
  for (const [code, expected] of cases) {
    // Derives the expected scheme, so that rows needn't repeat it: "ZANO:ZxA" expects "zano". The
    // letters must reach the colon, so "0:fff" and ":x" expect null.
    const [scheme] = /^[a-z]+(?=:)/i.exec(code) ?? [];
    // The row's own fields come last and win over the defaults.
    const all = { ...nothing, scheme: scheme?.toLowerCase() ?? null, ...expected };
    assert.deepEqual(parsePaymentRequest(code), all, code);
  }
}

test("text without a scheme is an address", () => {
  check([
    ["  ", {}],
    [" @alice ", { address: "@alice" }],
    [`0:${"f".repeat(64)}`, { address: `0:${"f".repeat(64)}` }],
    [":x", { address: ":x" }],
  ]);
});

// Blanks go only if the rest is one well-formed address. Otherwise the text stays as it is,
// because joining unrelated pieces could produce a wrong destination.
test("removes the blanks from a copied address, and never joins it with other text", () => {
  const segwit = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
  const ethereum = "0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed";
  const addresses = [
    "ZxCDcagswk74pApceb7F4fWhMmJbMpQDUM9dJqadtUQm6xBkP433M7VCKr6rfGGzX58sX8UZKtiMfb43c7xb714b1ehm1purT",
    "44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A",
    "1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2",
    segwit,
    "bc1p5cyxnuxmeuwuvkwfem96lqzszd02n6xdcjrs20cac6yqjjwudpxqkedrcr",
    ethereum,
  ];
  // Trimming alone wouldn't pass: trim leaves a zero-width space, a soft hyphen and a word joiner
  // in place, and one of each blank also sits inside the address.
  const blanks = ["\r\n", "\t", " \u00a0", "\u200b", "\ufeff", "\u00ad\n", "\u2060", "\u2028"];
  // A cut after 21 characters falls inside each address used here, as the shortest has 34.
  const split = (address: string, blank = "\n") => address.slice(0, 21) + blank + address.slice(21);
  for (const address of addresses) {
    for (const blank of blanks) check([[`${blank}${split(address, blank)}${blank}`, { address }]]);
    // Changes the last character to "2", or to "3" where it is "2" already, so the text always
    // differs from the address. With its checksum broken, it must keep the line break.
    const mistyped = split(address.replace(/.$/, (last) => (last === "2" ? "3" : "2")));
    for (const other of [`${address} ${address}`, `${address} 12`, `1 ${address}`, mistyped]) {
      check([[other, { address: other }]]);
    }
  }
  // In lower case an Ethereum address has no checksum, so only its form can be judged: 42
  // characters are joined, but a "1" after them would make 43, and the text stays.
  const lowerCase = ethereum.toLowerCase();
  check([
    [split(lowerCase), { address: lowerCase }],
    [`${split(lowerCase)} 1`, { address: `${split(lowerCase)} 1` }],
    ["name .eth", { address: "name .eth" }],
    [`bitcoin:${split(segwit)}?label=a b`, { coin: "bitcoin", address: segwit }],
    [`ethereum:${split(ethereum)}@1`, { coin: "ethereum", chainId: 1, address: ethereum }],
    // The memo's check must see the address without the blank.
    [
      "zcash:t 1Hsc1LR8yKnbbe3twRp88p6vFfC5t7DLbs?memo=YQ",
      { coin: "zcash", problem: "memoNotAllowed" },
    ],
  ]);
});

// Unknown schemes keep their address but name no coin. "constructor" is one of them because plain
// objects inherit a property of that name, which a lookup by scheme could mistake for an entry. An
// address in the path wins over one in the query. In "+7%2B1+" a plus is a space and %2B is a
// plus, so the trimmed memo is "7+1".
test("zano, monero, tron and unknown schemes", () => {
  const zano = { coin: "zano" } as const;
  check([
    ["zano:action=send&address=ZxA", { ...zano, action: "send", address: "ZxA" }],
    ["ZANO:ZxA?amount=1.50&memo=hi", { ...zano, address: "ZxA", amount: "1.50" }],
    ["zano:action=Escrow&address=ZxA", { ...zano, action: "escrow" }],
    [`zano:ZxA?asset_id=${asset}`, { ...zano, address: "ZxA", assetId: asset.toLowerCase() }],
    [`zano:ZxA?asset=${asset}`, { ...zano, address: "ZxA", assetId: asset.toLowerCase() }],
    ["zano:ZxA?comment=Order+1", { ...zano, address: "ZxA", memo: "Order 1" }],
    ["zano:ZxA?comment=100%", { ...zano, problem: "malformed" }],
    [`zano:ZxA?payment_id=${"0f".repeat(8)}`, { ...zano, problem: "paymentId" }],
    ["zano:ZxA?asset=qUSD", { ...zano, address: "ZxA", assetTicker: "qUSD" }],
    ["zano:ZxA?address=ZxB&amount=%zz", { ...zano, address: "ZxA" }],
    ["monero:4Ab?tx_amount=2", { coin: "monero", address: "4Ab", amount: "2" }],
    ["tron://TAb", { coin: "tron", address: "TAb" }],
    ["litecoin:LAb?amount=1&dt=+7%2B1+", { address: "LAb", amount: "1", memo: "7+1" }],
    ["constructor:x", { address: "x" }],
    ["wc:topic@2?relay-protocol=irn", { problem: "walletConnect" }],
  ]);
});

// A payee may be unable to assign a payment that lacks its ID, so the code is refused rather than
// read without it. Names are decoded before they are compared, as tx%5Fpayment_id is
// tx_payment_id. An empty ID asks for nothing and is accepted.
test("monero: refuses a payment ID that the address doesn't hold", () => {
  const refused = { coin: "monero", problem: "paymentId" } as const;
  check([
    [`monero:4Ab?tx_payment_id=${"0f".repeat(8)}&tx_amount=2`, refused],
    [`monero:4Ab?tx_payment_id=${"0f".repeat(32)}`, refused],
    // The broken escape must not hide the ID.
    ["monero:4Ab?tx_description=100%&tx%5Fpayment_id=0f", refused],
    ["monero:4Ab?tx_payment_id=", { coin: "monero", address: "4Ab" }],
  ]);
});

// Addresses in capitals return to lower case, but 1AbC stays, since case carries information in
// Base58. BIP 21 forbids ignoring an unknown parameter that starts with req-, so it refuses the
// code even in capitals or escaped, where %72 is "r".
test("bitcoin and bitcoincash: restores the network's spelling, and refuses unknown requirements", () => {
  const bitcoin = { coin: "bitcoin" } as const;
  const cash = { coin: "bitcoinCash" } as const;
  const refused = { problem: "unsupportedRequirement" } as const;
  check([
    ["BITCOIN:BC1QAB?amount=0.1", { ...bitcoin, address: "bc1qab", amount: "0.1" }],
    [`bitcoin:1AbC?asset_id=${asset}&memo=x`, { ...bitcoin, address: "1AbC" }],
    ["bitcoin:1AbC?address=1Other&to=1Other", { ...bitcoin, address: "1AbC" }],
    ["bitcoin:?address=1AbC", { ...bitcoin, address: "1AbC" }],
    ["bitcoin:1AbC?REQ-pop=1", { ...bitcoin, ...refused }],
    ["bitcoin:1AbC?%72eq-pop=1", { ...bitcoin, ...refused }],
    // The broken escape must not hide the requirement.
    ["bitcoin:1AbC?label=100%&req-pop=1", { ...bitcoin, ...refused }],
    ["bitcoincash:qab?req-x=%", { ...cash, ...refused }],
    ["bitcoincash:QPZ2?amount=3", { ...cash, address: "bitcoincash:qpz2", amount: "3" }],
    ["bitcoincash:1AbCdEf", { ...cash, address: "1AbCdEf" }],
  ]);
});

// In a transfer, the address before the slash is the token's contract, and the recipient is a
// parameter. The amount stays atomic, because the code doesn't tell the token's decimals. Without
// a recipient, or with a name for the contract, only the action is returned. A value counts wei:
// 2.014e18 is 2.014 ether, but 1.55e1 is 15.5 wei, which can't be paid. Chain 0x89 is 8 × 16 + 9 =
// 137.
test("ethereum: reads plain payments and token transfers, and nothing else", () => {
  const coin = "ethereum" as const;
  const token = { coin, address: evm, assetId: `ethereum:${contract.toLowerCase()}` };
  check([
    [`ethereum:pay-${evm}@1?value=2.014e18`, { coin, chainId: 1, address: evm, amount: "2.014" }],
    [`ethereum:${evm}@0x89`, { coin, chainId: 137, address: evm }],
    [`ethereum:${evm}@polygon?value=1`, { coin, problem: "malformed" }],
    [`ethereum:${evm}?value=1e60&amount=3`, { coin, address: evm, amount: "3" }],
    // A fraction of a wei and a negative amount: ignoring them would lose part of what the code asks for.
    [`ethereum:${evm}?value=1.55e1`, { coin, problem: "invalidAmount" }],
    [`ethereum:${evm}?value=-1`, { coin, problem: "invalidAmount" }],
    [
      `ethereum:${contract}/transfer?address=${evm}&uint256=1e6`,
      { ...token, atomicAmount: "1000000" },
    ],
    [`ethereum:${contract}@137/transfer?address=${evm}`, { ...token, chainId: 137 }],
    [`ethereum:${contract}/transfer?address=${evm}&uint256=x`, { coin, problem: "invalidAmount" }],
    [`ethereum:${contract}/transfer?uint256=1`, { coin, action: "transfer" }],
    [`ethereum:name.eth/transfer?address=${evm}`, { coin, action: "transfer" }],
    [`ethereum:${contract}/Approve?address=${evm}`, { coin, action: "approve" }],
    [`ethereum:${contract}/`, { coin, action: "call" }],
  ]);
});

// One TON has 1,000,000,000 nanotons, so 1500 belongs in atomicAmount; as an amount it would ask
// for 1500 whole coins.
test("ton: reads amounts in nanotons, and comments as memos", () => {
  check([
    [
      "ton://transfer/EQab?amount=1500&text=Hello%20there",
      { coin: "ton", address: "EQab", atomicAmount: "1500", memo: "Hello there" },
    ],
    ["ton:EQab", { coin: "ton", address: "EQab" }],
  ]);
});

// A subdomain of the host counts too, but a name that merely ends in the same letters doesn't, so
// the comparison has to respect the dot. Text after the # is ignored.
test("reads web links that name a destination, and only one host means Zano", () => {
  check([
    [
      `https://${ZANO_PAY_HOST}/?address=ZxA&amount=1`,
      { coin: "zano", address: "ZxA", amount: "1" },
    ],
    [`https://app.${ZANO_PAY_HOST}/?to=ZxA#to=ZxB`, { coin: "zano", address: "ZxA" }],
    [`https://${ZANO_PAY_HOST}/?to=ZxA&comment=a+b`, { coin: "zano", address: "ZxA", memo: "a b" }],
    [`https://${ZANO_PAY_HOST}/?to=ZxA&payment_id=0f`, { coin: "zano", problem: "paymentId" }],
    [`http://not${ZANO_PAY_HOST}/?to=ZxA`, { address: "ZxA" }],
    ["https://shop.example/?action=buy&address=ZxA", {}],
    ["https://shop.example/page", {}],
    ["https://", {}],
  ]);
});

test("zcash: reads a code completely or refuses it", () => {
  const coin = "zcash" as const;
  // Lists of numbers allow bytes that aren't valid text. The result has no padding, so the "="
  // added to one memo below makes it invalid.
  const encode = (bytes: string | number[]) => Buffer.from(bytes as string).toString("base64url");
  const u1 = "u1abc";
  check([
    [`zcash:${u1}?amount=1.500`, { coin, address: u1, amount: "1.5" }],
    [`zcash:?address=U1ABC&amount=.5`, { coin, address: u1, amount: "0.5" }],
    [`zcash:${u1}?amount=0.0&memo=`, { coin, address: u1 }],
    [`zcash:${u1}?amount=21000000`, { coin, address: u1, amount: "21000000" }],
    [`zcash:${u1}?memo=${encode("Grüße")}`, { coin, address: u1, memo: "Grüße" }],
    ["zcash:?amount=1", { coin }],
  ]);
  // Amounts may have eight decimals and reach 21000000, so one more digit or one smallest unit
  // above that fails. Five Base64 characters can't occur, since the last would hold only 6 bits of
  // a byte. A memo has at most 512 bytes, 0xf6 can't start a UTF-8 character, and 0xc3 begins one
  // that is cut off.
  const refusals: [query: string, problem: ParsedPaymentRequest["problem"]][] = [
    ["amount=1.000000001", "invalidAmount"],
    ["amount=5.", "invalidAmount"],
    ["amount=1+", "invalidAmount"],
    ["amount=21000000.00000001", "invalidAmount"],
    ["address.1=t1b", "multipleRecipients"],
    ["req-x=1", "unsupportedRequirement"],
    ["label=a&LABEL=b", "malformed"],
    ["label=%", "malformed"],
    ["address=u1b", "malformed"],
    [`memo=${encode("ab")}=`, "invalidMemo"],
    ["memo=a+b/", "invalidMemo"],
    ["memo=abcde", "invalidMemo"],
    [`memo=${encode("x".repeat(513))}`, "invalidMemo"],
    [`memo=${encode([0xf6])}`, "invalidMemo"],
    [`memo=${encode([0x41, 0xc3])}`, "invalidMemo"],
  ];
  check(refusals.map(([query, problem]) => [`zcash:${u1}?${query}`, { coin, problem }]));
  // Transparent addresses can't carry a memo, so even an empty one is refused here, though the
  // address above accepts it.
  check([["zcash:t1abc?memo=", { coin, problem: "memoNotAllowed" }]]);
});
