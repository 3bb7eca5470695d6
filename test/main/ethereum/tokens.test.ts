/*
 * Checks how tokens get into the list of a network, how they are hidden, restored and removed, and
 * how their descriptions and pictures are fetched. Contracts and picture hosts are functions that
 * answer from memory, so nothing reaches a network. The list lives in the shared settings, which
 * are reset before each test. The folder of pictures isn't reset, and only the last test looks
 * into it.
 */
import assert from "node:assert/strict";
import { readdirSync } from "node:fs";
import path from "node:path";
import { beforeEach, test } from "node:test";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import type { RpcRequest } from "../../../app/main/ethereum-rpc/client.js";
import { addToken, hideToken, removeToken } from "../../../app/main/ethereum/tokens/edit-tokens.js";
import { erc20TransferData, SELECTORS } from "../../../app/main/ethereum/tokens/erc20.js";
import { tokenIcon } from "../../../app/main/ethereum/tokens/token-icon.js";
import { fetchTokenMetadata } from "../../../app/main/ethereum/tokens/token-metadata.js";
import { ethereumTokensFor } from "../../../app/main/ethereum/tokens/tracked-tokens.js";
import { word } from "./support.js";

const USDT = "0xdAC17F958D2ee523a2206206994597C13D831ec7";
const MKR = "0x9f8F72aA9304c8B593d555F12eF6589cC3A579A2";
const SHOP = "0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed";

const digits = (text: string) => Buffer.from(text).toString("hex");
/**
 * One 32-byte word with the text at its start: "MKR" gives 4d4b52 and then 58 zeros.
 */
const shortText = (text: string) => `0x${digits(text).padEnd(64, "0")}`;
/**
 * The ABI's dynamic string: the offset 32, the length in bytes, then the text. The text is filled
 * up to 192 digits, so it may have at most 96 bytes; the longest one here has 72.
 */
const longText = (text: string) =>
  `0x${word(32)}${word(Buffer.byteLength(text))}${digits(text).padEnd(192, "0")}`;

/** A contract that describes itself like this; calls for what is missing fail. */
function contract(says: Partial<Record<keyof typeof SELECTORS, string>>): RpcRequest {
  return async (_method, [transaction] = []) => {
    const { data } = transaction as { data: string };
    // The whole call data must equal the selector, so only calls without arguments are answered.
    // The address called isn't looked at, so one such contract answers for every address.
    const answer = Object.entries(SELECTORS).find(([, selector]) => selector === data);
    const said = answer && says[answer[0] as keyof typeof SELECTORS];
    if (said === undefined) throw new Error("execution reverted");
    return said;
  };
}

const maker = contract({
  decimals: `0x${word(18)}`,
  symbol: shortText("MKR"),
  name: shortText("Maker"),
});

beforeEach(() =>
  setConfig({ ethereum: { network: "mainnet", customTokens: [], hiddenTokens: [] } }),
);

/** Hidden tokens are in brackets. */
const symbols = (network: "mainnet" | "sepolia" = "mainnet") =>
  ethereumTokensFor(network).map(({ symbol, hidden }) => (hidden ? `(${symbol})` : symbol));

test("a payment in tokens names the payee and the amount", () => {
  // The selector takes 4 bytes, then the payee and the amount take 32 bytes each, filled with
  // zeros on the left. 1,500,000 is 0x16e360.
  const data = erc20TransferData(SHOP, 1_500_000n);
  const expected =
    "0xa9059cbb0000000000000000000000005aaeb6053f3e94c9b9a09f33669435e7ef1beaed" +
    "000000000000000000000000000000000000000000000000000000000016e360";
  assert.equal(data, expected);
  // The values just outside a uint256, whose range is 0 to 2^256 - 1. Cut to 32 bytes, they would
  // turn into other amounts.
  for (const amount of [-1n, 2n ** 256n]) {
    assert.throws(() => erc20TransferData(SHOP, amount), RangeError);
  }
});

test("reads a contract's symbol and name in both encodings, and shortens them", async () => {
  assert.deepEqual(await fetchTokenMetadata(maker, MKR.toLowerCase()), {
    address: MKR,
    symbol: "MKR",
    name: "Maker",
    decimals: 18,
  });
  // Zero decimals are valid and must not pass for a missing answer. The name has 71 characters but
  // 72 bytes, as "é" takes two in UTF-8. What is left is 64 characters, or 65 bytes, so the limit
  // counts characters and can't split one.
  const wordy = contract({
    decimals: `0x${word(0)}`,
    symbol: longText("S".repeat(20)),
    name: longText(`é${"n".repeat(70)}`),
  });
  const { symbol, name } = await fetchTokenMetadata(wordy, MKR);
  assert.deepEqual([symbol, name], ["S".repeat(16), `é${"n".repeat(63)}`]);
  const nameless = contract({ decimals: `0x${word(6)}`, symbol: longText("X"), name: "0x" });
  assert.equal((await fetchTokenMetadata(nameless, MKR)).name, "X");
});

test("tells a contract that isn't a token from an unreachable network", async () => {
  const decimals = `0x${word(6)}`;
  const noDecimals = "This contract does not look like an ERC-20 token (no decimals())";
  const noSymbol = "This contract does not look like an ERC-20 token (no symbol())";
  const offline = async () =>
    Promise.reject(Object.assign(new Error("Nobody answers"), { code: "OFFLINE" }));
  // The first address is MKR's with one capital letter made small, which breaks its checksum.
  // Decimals of 37 and 2^255 count as no decimals at all. The last symbol claims a length of 2^40
  // bytes with no text behind it, and must be refused for that. A failed connection keeps its own
  // message, so that it isn't blamed on the contract.
  const refused: [RpcRequest, string, string][] = [
    [maker, "0x9f8F72aa9304c8B593d555F12eF6589cC3A579A2", "Not a valid contract address"],
    [contract({}), MKR, noDecimals],
    [contract({ decimals: `0x${word(37)}`, symbol: shortText("X") }), MKR, noDecimals],
    [contract({ decimals: `0x${word(2n ** 255n)}`, symbol: shortText("X") }), MKR, noDecimals],
    [contract({ decimals }), MKR, noSymbol],
    [contract({ decimals, symbol: `0x${word(32)}${word(2 ** 40)}` }), MKR, noSymbol],
    [offline, MKR, "Nobody answers"],
  ];
  for (const [request, address, message] of refused) {
    await assert.rejects(fetchTokenMetadata(request, address), { message });
  }
});

test("adds a token once, with what its contract says", async () => {
  const wallet = { network: "mainnet", request: maker } as const;
  // The address comes with spaces and in small letters, but is kept in its checksummed form.
  const added = await addToken(` ${MKR.toLowerCase()} `, wallet);
  assert.deepEqual([added.address, added.network, added.custom], [MKR, "mainnet", true]);
  assert.deepEqual(symbols(), ["USDT", "USDC", "DAI", "MKR"]);
  assert.deepEqual(symbols("sepolia"), []);
  await assert.rejects(addToken(MKR, wallet), { message: "MKR is already in the list" });
});

test("requests at the same time add each token once, and lose none", async () => {
  const wallet = { network: "mainnet", request: maker } as const;
  // All three start before any contract has answered. If each wrote back the list as it was at its
  // start, the last to finish would drop the others' tokens, and the second MKR would not be
  // noticed as a duplicate.
  const results = await Promise.allSettled([MKR, SHOP, MKR].map((one) => addToken(one, wallet)));
  assert.deepEqual(
    results.map(({ status }) => status),
    ["fulfilled", "fulfilled", "rejected"],
  );
  assert.deepEqual(
    getConfig().ethereum.customTokens.map(({ address }) => address),
    [MKR, SHOP],
  );
});

test("changes the list of the open wallet's network, whatever the settings say", async () => {
  // The settings say mainnet here, so the token lands on sepolia only because the wallet's network
  // is used.
  const wallet = { network: "sepolia", request: maker } as const;
  await addToken(MKR, wallet);
  assert.deepEqual([symbols("sepolia"), symbols()], [["MKR"], ["USDT", "USDC", "DAI"]]);
  hideToken("sepolia", MKR);
  assert.deepEqual(symbols("sepolia"), ["(MKR)"]);
});

test("a hidden token comes back with all that was known about it, without its contract", async () => {
  await addToken(MKR, { network: "mainnet", request: maker });
  const before = ethereumTokensFor("mainnet");
  // Every call to this contract fails, so a token can come back only from what is already stored
  // or built in.
  const silent = { network: "mainnet", request: contract({}) } as const;
  // USDT is hidden twice, in two spellings. The second time is no error, and one restore is enough
  // to show it again.
  for (const address of [USDT, USDT.toLowerCase(), MKR.toLowerCase()]) {
    hideToken("mainnet", address);
  }
  assert.deepEqual(symbols(), ["(USDT)", "USDC", "DAI", "(MKR)"]);
  assert.throws(() => hideToken("mainnet", SHOP), { message: "That token is not in the list" });

  // Upper case would also change the prefix to "0X", so that is put back. The digits are all
  // capitals, which carries no checksum.
  const restored = await addToken(USDT.toUpperCase().replace("0X", "0x"), silent);
  assert.deepEqual(restored, { ...before[0], network: "mainnet" });
  await addToken(MKR, silent);
  assert.deepEqual(ethereumTokensFor("mainnet"), before);
  assert.deepEqual(getConfig().ethereum.hiddenTokens, []);
  await assert.rejects(addToken(USDT, silent), { message: "USDT is already in the list" });
});

test("a token that is added shows, although a token of that address was hidden before", async () => {
  setConfig({ ethereum: { hiddenTokens: [{ network: "mainnet", address: MKR }] } });
  await addToken(MKR, { network: "mainnet", request: maker });
  assert.deepEqual(symbols(), ["USDT", "USDC", "DAI", "MKR"]);
});

test("a token that the user added can be removed, and added again", async () => {
  const wallet = { network: "mainnet", request: maker } as const;
  await addToken(MKR, wallet);
  await addToken(SHOP, wallet);
  await addToken(MKR, { ...wallet, network: "sepolia" });
  hideToken("mainnet", MKR);
  // No network is given, so the token goes from mainnet and sepolia alike, and only SHOP is left.
  removeToken(` ${MKR.toLowerCase()} `);
  assert.deepEqual(
    getConfig().ethereum.customTokens.map(({ address }) => address),
    [SHOP],
  );
  // MKR has just been removed, and USDT is built in: it can be hidden, but was never in the custom
  // list.
  for (const address of [MKR, USDT]) {
    assert.throws(() => removeToken(address), { message: "That token is not in the custom list" });
  }
  await addToken(MKR, wallet);
  // The first MKR is the token at SHOP, since `maker` gives every address the same symbol. The
  // second is the one added again, at the end and no longer hidden.
  assert.deepEqual(symbols(), ["USDT", "USDC", "DAI", "MKR", "MKR"]);
});

test("a corrupt row in the settings affects no other token, and can't pose as a known one", () => {
  const row = { network: "mainnet", address: MKR, symbol: " MKR ", name: "", decimals: 18 };
  // Only the sixth row gets through, and without its icon, price id and stable mark. The others
  // have a built-in token's address, a wrong checksum, another network, a blank symbol, or a
  // fraction as decimals. The last repeats the sixth's address in small letters, and the earlier
  // row wins.
  const rows = [
    { ...row, address: USDT.toLowerCase(), decimals: 0 },
    { ...row, address: "0x9f8F72aa9304c8B593d555F12eF6589cC3A579A2" },
    { ...row, network: "sepolia" },
    { ...row, symbol: " " },
    { ...row, decimals: 1.5 },
    { ...row, icon: "usdt.svg", coingeckoId: "tether", stable: true },
    { ...row, address: MKR.toLowerCase(), symbol: "SECOND" },
  ];
  setConfig({ ethereum: { customTokens: rows } });
  // Skips the three built-in tokens, which must still come first.
  const [, , , ...custom] = ethereumTokensFor("mainnet");
  const expected = { address: MKR, symbol: "MKR", name: "MKR", decimals: 18, custom: true };
  assert.deepEqual(custom, [expected]);
});

/** The price source, which names `source` as the picture's address, and the picture's host. */
function pictures(source: unknown, picture: Buffer) {
  const asked: string[] = [];
  const fetchImpl = (async (address: string) => {
    asked.push(address);
    if (address.includes("/contract/")) return Response.json({ image: { small: source } });
    return new Response(new Uint8Array(picture));
  }) as unknown as typeof fetch;
  return { asked, fetchImpl };
}

test("fetches a token's picture once, and keeps only a good one", async () => {
  const token = { address: MKR, symbol: "mkr" };
  const source = "https://pictures.example/mkr";
  const folder = path.join(getUserDataPaths().userData, "eth-token-icons");
  // In turn: an address without TLS, no address, an empty picture, a web page instead of a
  // picture, and 524,289 bytes, which is one more than 512 × 1024.
  const bad: [unknown, Buffer][] = [
    ["http://pictures.example/mkr", Buffer.from("picture")],
    [undefined, Buffer.from("picture")],
    [source, Buffer.alloc(0)],
    [source, Buffer.from("<html>Sign in to this network")],
    [source, Buffer.alloc(524_289)],
  ];
  for (const [from, picture] of bad) {
    const answer = await tokenIcon(token, pictures(from, picture));
    assert.equal(answer.dataUrl, null);
    assert.equal(answer.monogram.letter, "M");
  }

  // Just the opening bytes of a WebP file. The response names no content type, so the type in the
  // data URL has to come from these bytes. The token is the one that failed five times above, so a
  // failure must not be remembered as final.
  const webp = Buffer.from("RIFF1234WEBPVP8 ");
  const { asked, fetchImpl } = pictures(source, webp);
  for (const address of [MKR, MKR.toLowerCase()]) {
    const { dataUrl } = await tokenIcon({ ...token, address }, { fetchImpl });
    assert.equal(dataUrl, `data:image/webp;base64,${webp.toString("base64")}`);
  }
  // One request to the price source and one for the picture. The second spelling of the address
  // caused none, and shares the one stored file, named in small letters.
  assert.equal(asked.length, 2);
  assert.deepEqual(readdirSync(folder), [`${MKR.toLowerCase()}.png`]);
  const { dataUrl, monogram } = await tokenIcon({ address: "", symbol: "abc" }, { fetchImpl });
  assert.deepEqual([dataUrl, monogram, asked.length], [null, { letter: "A", hue: 234 }, 2]);
});
