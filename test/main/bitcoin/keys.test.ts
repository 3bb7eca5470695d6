/*
 * Key derivation, address encoding and phrase checks are compared with fixed values, many of them
 * published test vectors. A phrase becomes a seed, the seed a root node, the root an account, and
 * the account an address with its path and scripts, so a mistake early in that chain shows up in
 * later tests too. The root made from one well-known phrase is shared by several tests. Tables of
 * bad input pin down the exact messages, and with them the order in which the checks run.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  accountPath,
  addressAt,
  addressToScript,
  assertBip39Mnemonic,
  classifyMnemonic,
  deriveAccount,
  mnemonicToSeed,
  privateKeyAt,
  rootFromSeed,
  validateAddress,
  scriptToAddress,
} from "../../../app/main/bitcoin/keys.js";
import type { ChainIndex, Purpose } from "../../../app/main/bitcoin/model.js";
import { generateMnemonic } from "../../../app/main/wallets/recovery-phrase.js";
import { WRONG_ORDER } from "../../../app/main/wallets/unlisted-words.js";

/**
 * The repeated part ends in a space, so this makes twelve words, and "about" in last place gives
 * them a valid checksum.
 */
const ZERO_PHRASE = `${"abandon ".repeat(11)}about`;
const root = rootFromSeed(mnemonicToSeed(ZERO_PHRASE));
/**
 * Null passes through, so a script that doesn't exist compares as null and not as an empty string.
 */
const toHex = (bytes: Uint8Array | null) => bytes && Buffer.from(bytes).toString("hex");

test("derives the keys of BIP32 from seeds, leading zeros included", () => {
  // The second seed gives a master private key that begins with a zero byte. If that byte were
  // dropped, the hardened child would be hashed from different data and its extended key would not
  // match.
  const keys = [
    [
      "000102030405060708090a0b0c0d0e0f",
      "m/0'/1/2'/2/1000000000",
      "xprvA41z7zogVVwxVSgdKUHDy1SKmdb533PjDz7J6N6mV6uS3ze1ai8FHa8kmHScGpWmj4WggLyQjgPie1rFSruoUihUZREPSL39UNdE3BBDu76",
    ],
    [
      "4b381541583be4423346c643850da4b320e46a87ae3d2a4e6da11eba819cd4acba45d239319ac14f863b8d5ab5a0d0c64d2e8a1e7d1457df2e5a3c51c73235be",
      "m/0'",
      "xprv9uPDJpEQgRQfDcW7BkF7eTya6RPxXeJCqCJGHuCJ4GiRVLzkTXBAJMu2qaMWPrS7AANYqdq6vcBcBUdJCVVFceUvJFjaPdGZ2y9WACViL4L",
    ],
  ] as const;
  for (const [seed, path, key] of keys) {
    const node = rootFromSeed(Buffer.from(seed, "hex")).derive(path);
    assert.equal(node.privateExtendedKey, key);
  }
});

test("derives the addresses of BIP84, BIP49 and BIP44", () => {
  // The columns are purpose, network, chain, index and address. Chain 0 receives and chain 1 takes
  // change, so the third row must report the path 1/0, relative to the account.
  const addresses: [Purpose, string, ChainIndex, number, string][] = [
    [84, "mainnet", 0, 0, "bc1qcr8te4kr609gcawutmrza0j4xv80jy8z306fyu"],
    [84, "mainnet", 0, 1, "bc1qnjg0jd8228aq7egyzacy8cys3knf9xvrerkf9g"],
    [84, "mainnet", 1, 0, "bc1q8c6fshw2dlwun7ekn9qwf37cu2rn755upcp6el"],
    [49, "testnet", 0, 0, "2Mww8dCYPUpKHofjgcXcBCEGmniw9CoaiD2"],
    [44, "mainnet", 0, 0, "1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA"],
  ];
  for (const [purpose, network, chain, index, expected] of addresses) {
    const account = deriveAccount(root, purpose, network);
    const { address, path, script } = addressAt(account, purpose, network, chain, index);
    assert.deepEqual([address, path], [expected, `${chain}/${index}`]);
    // The address is turned into a script and the script back into an address, so the three
    // functions have to agree with each other as well as with the table.
    assert.equal(toHex(script), toHex(addressToScript(address, network)));
    assert.equal(scriptToAddress(script, network), address);
  }

  // A nested address has two scripts. The redeem script is 0014 and a 20-byte key hash; the output
  // script holds the hash of that redeem script between a914 and 87. A purpose 44 address has no
  // redeem script, hence the null below.
  const nested = addressAt(deriveAccount(root, 49, "signet"), 49, "signet", 0, 0);
  assert.equal(toHex(nested.redeemScript), "001438971f73930f6c141d977ac4fd4a727c854935b3");
  assert.equal(toHex(nested.script), "a914336caa13e08b96080a32b5d818d59b4ab3b3674287");
  assert.equal(addressAt(root, 44, "mainnet", 0, 0).redeemScript, null);
});

test("derives an address without its account's private keys", () => {
  const account = deriveAccount(root, 84, "mainnet");
  const { publicKey } = addressAt(account, 84, "mainnet", 0, 0);
  const expected = "0330d54fd0dd420a6e5f8d3624f5f3482cae350f79d5f0753bf5beef9c2d91af3c";
  assert.equal(toHex(publicKey), expected);
  const privateKey = "4609be01a6390aecee876877012df1048ec14bb7a665de61277db77547f6a6f7";
  assert.equal(toHex(privateKeyAt(account, 0, 0)), privateKey);
  // Once the private data is wiped, asking for a private key has to throw, so that a caller can't
  // go on with a missing key.
  assert.throws(() => privateKeyAt(account.wipePrivateData(), 0, 0), /Account node is not private/);
});

test("derives the keys that can sign for each address", () => {
  const account = deriveAccount(root, 84, "mainnet");
  // The squares run from 0 to 59 * 59 = 3481 and spread the samples out. The last index, 2 ** 31 -
  // 1, is the highest one before hardened derivation begins.
  const indexes = [...Array.from({ length: 60 }, (_, index) => index * index), 2 ** 31 - 1];
  for (const index of indexes) {
    const { publicKey } = addressAt(account, 84, "mainnet", 1, index);
    // The same key is reached here through the node's own path derivation. If the two ways
    // differed at an index, the wallet would show an address that its derived private key couldn't
    // spend from.
    assert.equal(toHex(publicKey), toHex(account.derive(`m/1/${index}`).publicKey));
  }
});

test("refuses path steps that would lead to other keys", () => {
  // Several rows are wrong in two ways and so fix which check comes first. For an address it is
  // chain, index, network, purpose; for an account path it is purpose, account index, network. The
  // network "toString" is there because plain objects inherit a property of that name, which a
  // careless lookup would find.
  const cases: [() => unknown, string][] = [
    [
      () => addressAt(root, 84, "mainnet", 2 as ChainIndex, -1),
      "Chain must be 0 (receive) or 1 (change)",
    ],
    [() => addressAt(root, 84, "nonet", 0, 1.5), "Bad address index"],
    [() => addressAt(root, 84, "mainnet", 0, 2 ** 31), "Bad address index"],
    [() => addressAt(root, 86 as Purpose, "toString", 0, 0), "Unknown Bitcoin network: toString"],
    [() => addressAt(root, 86 as Purpose, "mainnet", 0, 0), "Unsupported purpose: 86"],
    [() => accountPath(86 as Purpose, "mainnet", -1), "Unsupported purpose: 86"],
    [() => accountPath(84, "nonet", -1), "Bad account index"],
    [() => accountPath(84, "nonet"), "Unknown Bitcoin network: nonet"],
  ];
  // A message given as a string in this object must match in full, so changed wording fails here
  // too.
  for (const [step, message] of cases) assert.throws(step, { message });
  // Test networks share coin type 1, where mainnet has 0. The third argument becomes the hardened
  // account step 3'.
  assert.equal(accountPath(84, "testnet4", 3), "m/84'/1'/3'");
});

test("tells a phrase from an Electrum seed and from an invalid one", () => {
  const phrase = generateMnemonic();
  // With a string as its pattern, replace changes just the first space. The input therefore mixes
  // a run of newline, tab and space with single spaces, in capitals and with padding, and must
  // come back in the plain form that was generated.
  assert.equal(assertBip39Mnemonic(`  ${phrase.toUpperCase().replace(" ", "\n\t ")} `), phrase);
  const electrumSeeds = {
    standard: "cycle rocket west magnet parrot shuffle foot correct salt library feed song",
    segwit: "wild father tree among universe such mobile favorite target dynamic credit identify",
    "2fa": "kiss live scene rude gate step hip quarter bunker oxygen motor glove",
    "2fa-segwit":
      "universe topic remind silver february ranch shine worth innocent cattle enhance wise",
  };
  for (const [type, seed] of Object.entries(electrumSeeds)) {
    const found = classifyMnemonic(seed);
    // For any other kind the left side is false, so one comparison checks both the kind and the
    // type.
    assert.equal(found.kind === "electrum" && found.electrumType, type);
    assert.throws(() => mnemonicToSeed(seed), /looks like an Electrum seed/);
  }
  // The word count is checked in two steps: 11 and 25 are out of range, while 13 is in range but
  // no phrase length. Twelve times "abandon" has known words and a wrong checksum. A single
  // unknown word is named with its position, but when most words are unknown the language is given
  // as the reason.
  const invalid = [
    ["", "Expected 12–24 words, got 0"],
    ["zoo ".repeat(11), "Expected 12–24 words, got 11"],
    ["zoo ".repeat(25), "Expected 12–24 words, got 25"],
    ["abandon ".repeat(12), WRONG_ORDER],
    ["abandon ".repeat(13), "A BIP39 phrase has 12, 15, 18, 21 or 24 words, got 13"],
    [
      `${"abandon ".repeat(11)}abuot`,
      "Word 12 (“abuot”) isn't on the English word list. Check its spelling.",
    ],
    [
      `${"ábaco ".repeat(11)}abierto`,
      "Most of these words aren't on the English word list. Only a phrase in English can be restored.",
    ],
  ] as const;
  for (const [phrase, reason] of invalid) {
    assert.deepEqual(classifyMnemonic(phrase), { kind: "invalid", reason });
  }
});

test("checks addresses by BIP173 and BIP350, and by their network", () => {
  // Scripts show the type: 0014 and 0020 are version 0 with 20 or 32 bytes, 5120 is version 1 with
  // 32 bytes. Bech32 allows all capitals, as in the first row, whose outer whitespace both
  // functions have to ignore.
  const valid = [
    [
      "mainnet",
      " BC1QW508D6QEJXTDG4Y5R3ZARVARY0C5XW7KV8F3T4\n",
      "wpkh",
      "0014751e76e8199196d454941c45d1b3a323f1433bd6",
    ],
    [
      "signet",
      "tb1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3q0sl5k7",
      "wsh",
      "00201863143c14c5166804bd19203356da136c985678cd4d27a1b8c6329604903262",
    ],
    [
      "mainnet",
      "bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0",
      "tr",
      "512079be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798",
    ],
    [
      "testnet",
      "tb1pqqqqp399et2xygdj5xreqhjjvcmzhxw4aywxecjdzew6hylgvsesf3hn0c",
      "tr",
      "5120000000c4a5cad46221b2a187905e5266362b99d5e91c6ce24d165dab93e86433",
    ],
    [
      "mainnet",
      "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa",
      "pkh",
      "76a91462e907b15cbf27d5425399ebf6f0fb50ebb88f1888ac",
    ],
    [
      "testnet4",
      "2Mww8dCYPUpKHofjgcXcBCEGmniw9CoaiD2",
      "sh",
      "a914336caa13e08b96080a32b5d818d59b4ab3b3674287",
    ],
  ] as const;
  for (const [network, address, type, script] of valid) {
    assert.deepEqual(validateAddress(address, network), { ok: true, type }, address);
    assert.equal(toHex(addressToScript(address, network)), script);
  }

  const unknown = "Not a valid Bitcoin address";
  // Outer whitespace is dropped, so a lone space counts as empty, but a space inside an address is
  // refused and not closed up. Signet and the testnets share their prefixes, which is why the
  // messages speak of a test network and don't name one.
  const refused = [
    ["mainnet", " ", "Address is empty"],
    [
      "mainnet",
      "bc1qw508d6qejxtdg4y5 r3zarvary0c5xw7kv8f3t4",
      "Address contains whitespace or control characters",
    ],
    ["nonet", "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4", "Unknown Bitcoin network: nonet"],
    [
      "mainnet",
      "2Mww8dCYPUpKHofjgcXcBCEGmniw9CoaiD2",
      "This is a test-network address, not a mainnet Bitcoin address",
    ],
    [
      "signet",
      "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4",
      "This is a mainnet address, not a test-network address",
    ],
    // The checksum of the other witness versions.
    ["mainnet", "bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqh2y7hd", unknown],
    ["mainnet", "bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kemeawh", unknown],
    // Well formed, of a later version or with another length.
    ["mainnet", "bc1zw508d6qejxtdg4y5r3zarvaryvaxxpcs", unknown],
    [
      "mainnet",
      "bc1pw508d6qejxtdg4y5r3zarvary0c5xw7kw508d6qejxtdg4y5r3zarvary0c5xw7kt5nd6y",
      unknown,
    ],
    ["mainnet", "bc1pfeessrawgf", unknown],
    // Mixed case, another prefix, a wrong length of version 0, a wrong digit.
    ["testnet", "tb1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3q0sL5k7", unknown],
    ["mainnet", "tc1qw508d6qejxtdg4y5r3zarvary0c5xw7kg3g4ty", unknown],
    ["mainnet", "BC1QR508D6QEJXTDG4Y5R3ZARVARYV98GJ9P", unknown],
    ["mainnet", "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNb", unknown],
  ] as const;
  for (const [network, address, reason] of refused) {
    assert.deepEqual(validateAddress(address, network), { ok: false, reason }, address);
    // validateAddress returns its reason, whereas addressToScript has to throw for the same input,
    // so that no script is ever built from a refused address.
    assert.throws(() => addressToScript(address, network));
  }
});
