/*
 * Checks what the form says about a payout address, where an empty string means that it has no
 * objection. Most cases go through `judge`, which finds the asset and returns the message for the
 * address. The addresses cover checksums, names, memos and token contracts. Contracts from the
 * settings and from the bridge are known only after their loaders have run, and these read the
 * simulated `zano` object that is set up before the tests.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { base58 } from "@scure/base";
import { isValidTronAddress } from "../../../../../app/contract/coin-address.js";
import { checksumAddress } from "../../../../../app/contract/ethereum-address.js";
import {
  describeAddressProblem,
  describePayoutProblem,
} from "../../../../../app/renderer/lib/swap-view/form/payout-problem.js";
import { findCuratedAsset } from "../../../../../app/renderer/lib/swap/asset-catalogue.js";
import { loadBridgePayoutAssets } from "../../../../../app/renderer/lib/swap/providers.js";
import {
  CURATED_EXTERNAL_ASSETS,
  PINNED_ZANO_ASSETS,
} from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { loadOwnTokens } from "../../../../../app/renderer/lib/swap/token-contracts.js";
import { formatAddress } from "../../../../../peers/zano-address.js";

const USDT = "0xdAC17F958D2ee523a2206206994597C13D831ec7";
const USDC_ON_SOLANA = "EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v";
const OWN_TOKEN = "0x514910771AF9Ca656af840dff83E8264EcF986CA";
const OFFERED_TOKEN = "0x5f98805A4E8be255a32880FDeC7F6728C6568bA0";

// Gives the two loaders one token each: LINK from the user's settings and LUSD from the bridge's
// assets.
Object.assign(globalThis, {
  zano: {
    onConfigChange() {},
    async configGet() {
      const row = {
        network: "mainnet",
        address: OWN_TOKEN,
        symbol: "LINK",
        name: "",
        decimals: 18,
      };
      return { ethereum: { customTokens: [row] } };
    },
    async swap2BridgeAssets() {
      const row = { coin: "LUSD", network: "ETH", ticker: "LUSD", name: "", decimals: 18 };
      const asset = { ...row, address: OFFERED_TOKEN, networkLabel: "ERC20", icon: "" };
      return { ok: true, data: { assets: [asset] } };
    },
  },
});

function judge(coin: string, network: string, address: string): string {
  const asset = network === "ZANO" ? PINNED_ZANO_ASSETS[0] : findCuratedAsset(coin, network);
  return describeAddressProblem(address, asset!);
}

/** Replaces the last character with another one that every alphabet here has. */
const damaged = (address: string) => address.slice(0, -1) + (address.endsWith("2") ? "3" : "2");

/**
 * Each key serves as both the coin and the network in `judge`. The addresses differ in form as
 * well as in value, since each form has to pass and has to fail once its last character is
 * changed.
 */
const CHECKSUMMED = {
  BTC: [
    "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4",
    "BC1QW508D6QEJXTDG4Y5R3ZARVARY0C5XW7KV8F3T4",
    "bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0",
    "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa",
    "3P14159f73E4gFr7JterCCQh9QjiTjiZrG",
  ],
  XMR: [
    "44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A",
    "888tNkZrPN6JsEgekjMnABU4TBzc2Dt29EPAvkRxbANsAnjyPbb3iQ1YBRk1UXcdRsiKc9dhwMVgN5S9cQUiyoogDavup3H",
    "4LL9oSLmtpccfufTMvppY6JwXNouMBzSkbLYfpAV5Usx3skxNgYeYTRj5UzqtReoS44qo9mtmXCqY45DJ852K5Jv2bYXZKKQePHES9khPK",
  ],
  ZANO: [
    formatAddress(Buffer.alloc(64, 2)),
    formatAddress(Buffer.alloc(64, 2), "0123456789abcdef"),
  ],
};

test("a single wrong character is refused, and every kind of address accepted", () => {
  for (const [coin, addresses] of Object.entries(CHECKSUMMED)) {
    for (const address of addresses) {
      // The space and the line break stand for what is easily copied along with an address; they
      // mustn't count against it.
      assert.equal(judge(coin, coin, ` ${address}\n`), "", address);
      assert.match(judge(coin, coin, damaged(address)), /^This isn't a valid \w+ address/, address);
    }
  }
  const address = "0x9858EfFD232B4033E47d90003D41EC34EcaEda94";
  // The mix of upper and lower case carries the checksum of an Ethereum address. Text in a single
  // case has none and is accepted, whereas one changed letter in the mixed form, "Ef" to "ef", is
  // refused.
  const upperCase = `0x${address.slice(2).toUpperCase()}`;
  for (const [coin, network] of [
    ["ETH", "ETH"],
    ["USDT", "ETH"],
    ["USDT", "BSC"],
  ] as const) {
    for (const text of [address, address.toLowerCase(), upperCase]) {
      assert.equal(judge(coin, network, text), "", text);
    }
    assert.match(judge(coin, network, address.replace("Ef", "ef")), /^This isn't a valid/);
  }
});

test("what only the provider can check is left to it", () => {
  for (const alias of ["@holiday-savings", "@Holiday-Savings", "holiday-savings", "@al"]) {
    assert.equal(judge("ZANO", "ZANO", alias), "");
  }
  assert.equal(judge("NEAR", "NEAR", "bob.near"), "");
  // A name with a dot gets its own message on these networks, unlike "bob.near" above, which
  // passes on NEAR.
  for (const [coin, network] of [
    ["ETH", "ETH"],
    ["USDT", "BSC"],
    ["SOL", "SOL"],
  ] as const) {
    for (const name of ["vitalik.eth", "a.sol"]) {
      const reason = "A swap can't pay to a name. Enter the address.";
      assert.equal(judge(coin, network, name), reason);
    }
  }
  assert.match(judge("ZANO", "ZANO", "ZxD64rj6Bhs8Qjsx4dSH"), /^This isn't a valid Zano address/);
  assert.equal(judge("ZANO", "ZANO", `gwZ${"C".repeat(54)}`), "");
  assert.equal(judge("LTC", "LTC", "LAnUnknownAddress"), "");
  const xrp = findCuratedAsset("XRP", "XRP")!;
  const payout = { address: "rHb9CJAWyB4rj91VRWn96DkukG4bwdtyTh", memo: "" };
  // The address is the same in both calls, so the missing memo alone causes the first message.
  assert.match(describePayoutProblem(payout, xrp), /^Enter the memo/);
  assert.equal(describePayoutProblem({ ...payout, memo: "77" }, xrp), "");
});

test("refuses the contracts of all tokens that the application knows", async () => {
  // This has to come before the loaders: the token's contract still passes as an ordinary address,
  // which shows that the later refusal comes from the loaded lists.
  assert.equal(judge("ETH", "ETH", OWN_TOKEN), "");
  await Promise.all([loadOwnTokens(), loadBridgePayoutAssets()]);
  const contracts = { USDT, LINK: OWN_TOKEN, LUSD: OFFERED_TOKEN };
  for (const [symbol, address] of Object.entries(contracts)) {
    // A contract is refused on BSC as well as on Ethereum, and in lower case too, so neither the
    // network chosen nor the spelling lets it through.
    for (const network of ["ETH", "BSC"]) {
      for (const text of [address, address.toLowerCase()]) {
        assert.match(
          judge("USDT", network, text),
          new RegExp(`^This is the contract of ${symbol},`),
        );
      }
    }
  }
  for (const coin of ["USDC", "SOL"]) {
    assert.match(judge(coin, "SOL", USDC_ON_SOLANA), /^This is the contract of USDC,/);
  }
});

test("refuses the contract of the asset itself on every network", () => {
  const isValid: Record<string, (address: string) => boolean> = {
    TRX: isValidTronAddress,
    BSC: (address) => checksumAddress(address) === address,
    SOL: (address) => base58.decode(address).length === 32,
  };
  const assets = CURATED_EXTERNAL_ASSETS.filter(({ contract }) => contract);
  // Sorted lists must match exactly, so there is one asset with a contract for each network in
  // `isValid`. Adding an asset on another network, or a second one on the same, fails here until
  // the test is adapted.
  assert.deepEqual(assets.map(({ network }) => network).sort(), Object.keys(isValid).sort());
  for (const asset of assets) {
    const { ticker, network, contract = "" } = asset;
    // A mistyped contract in the catalogue would still equal itself in the next check, so its form
    // is verified separately first.
    assert.ok(isValid[network]!(contract), contract);
    assert.match(
      describeAddressProblem(contract, asset),
      new RegExp(`^This is the contract of ${ticker},`),
    );
  }
});
