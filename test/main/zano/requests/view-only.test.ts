/*
 * Copies a wallet as view-only, funds the address that both share, and compares what each may do.
 * The copy is opened first and must see the balance but be refused payments, then the full wallet
 * makes the same payment. The requests to the program name no wallet, so they reach the one that
 * open started last.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { request } from "../../../support/request.js";

/**
 * One coin in the smallest units. Five coins are 5 × 10^12, well below 2^53, so converting them to
 * Number loses nothing.
 */
const ZANO = 10n ** 12n;

test("a view-only wallet is recognised, pays nothing, and shows the keys that it has", async (t) => {
  const { wallet, network } = await prepareZanoPage(t);
  const keyImages = path.join(path.dirname(wallet.walletFile), "watch.outkey2ki");
  const walletFile = keyImages.replace("outkey2ki", "zan");
  network.copyAsViewOnly({ ...wallet, file: wallet.walletFile }, walletFile);
  const watch = { walletFile, password: wallet.password };
  network.fund(wallet.address, 5n * ZANO);
  network.mine(11);

  const open = async (opened: typeof watch) => {
    await request("simplewallet:start", opened);
    await request("wallet:verifyPassword", opened);
    // Until the state has a height, isViewOnly is not yet taken as an answer.
    for (;;) {
      const { walletHeight, isViewOnly } = await request("simplewallet:state");
      if (walletHeight) return isViewOnly;
      await sleep(10);
    }
  };
  const ask = async (method: string, params = {}) => {
    const answer = await request("wallet:rpc", { method, params });
    if (!answer.ok) throw new Error(answer.error);
    return answer.data.result as { balance: number; tx_hash: string };
  };
  const balance = async () => (await ask("getbalance")).balance;
  const destinations = [{ address: wallet.address, amount: Number(ZANO) }];
  const payment = { destinations, fee: 10_000_000_000, mixin: 15 };

  assert.equal(await open(watch), true);
  while ((await balance()) !== 5 * Number(ZANO)) await sleep(10);
  for (const method of ["transfer", "register_alias", "ionic_swap_generate_proposal"]) {
    await assert.rejects(ask(method, payment), /^Error: This is a view-only wallet/);
  }
  // The program would have set a coin aside.
  assert.equal(await balance(), 5 * Number(ZANO));

  const own = { ...wallet, power: "view" } as const;
  // The view keys must not differ between the copy and the wallet it came from.
  assert.deepEqual(
    await request("wallet:showKeys", { ...watch, power: "view" }),
    await request("wallet:showKeys", own),
  );

  // The payment that was refused above succeeds here, so the refusals were due to the wallet and
  // not to the parameters.
  assert.equal(await open(wallet), false);
  assert.ok((await ask("transfer", payment)).tx_hash);

  rmSync(keyImages);
  await assert.rejects(request("simplewallet:start", watch), {
    message:
      "A view-only wallet consists of two files. Put the “watch.outkey2ki” that belongs to “watch.zan” beside it, then try again.",
  });
});
