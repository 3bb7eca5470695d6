/*
 * Checks where a coin's icon comes from: the network, the folder of kept icons, or the files
 * bundled with the application. Each test builds its own finder on a fake fetch that logs the
 * requested file names. The folder on disk is shared by all of them, so tests use different coins
 * to keep one from finding another's icon.
 */
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { createCoinIcons } from "../../../app/main/swap/coin-icons/coin-icons.js";

const DAY_MS = 24 * 60 * 60 * 1000;
const PNG = Buffer.from("89504e470d0a1a0a00000000", "hex");
const PNG_URL = `data:image/png;base64,${PNG.toString("base64")}`;
const FOLDER = path.join(getUserDataPaths().userData, "zavar-icons");

/** The icons of an application that gets this reply from every source. */
function openIcons(answer: () => Response) {
  const asked: string[] = [];
  const fetchImpl = (async (address: string) => {
    asked.push(path.basename(address));
    return answer();
  }) as typeof fetch;
  return { find: createCoinIcons({ fetchImpl }), asked };
}

/**
 * Places an icon as if it had been fetched that many days ago. The times are set last, because
 * writing the file would reset them.
 */
function keep(name: string, { ageDays }: { ageDays: number }): void {
  const time = new Date(Date.now() - ageDays * DAY_MS);
  mkdirSync(FOLDER, { recursive: true });
  writeFileSync(path.join(FOLDER, name), PNG);
  utimesSync(path.join(FOLDER, name), time, time);
}

test("fetches an icon once for all requests, and then keeps it", async () => {
  const { find, asked } = openIcons(() => new Response(PNG));
  const fetched = { ok: true, dataUrl: PNG_URL, source: "cdn" };
  // Spaces and case don't matter, so both spellings name one icon. The second request starts
  // before the first has finished and has to share its download.
  assert.deepEqual(await Promise.all([find(" DOGE"), find("doge")]), [fetched, fetched]);
  assert.deepEqual(await find("doge"), { ...fetched, source: "cache" });
  assert.deepEqual(asked, ["doge.png"]);
});

test("fetches an icon again after a month, and keeps the old one when that fails", async () => {
  keep("trx.png", { ageDays: 29 });
  keep("xrp.png", { ageDays: 31 });
  const { find, asked } = openIcons(() => Response.error());
  const kept = { ok: true, dataUrl: PNG_URL };
  assert.deepEqual(await find("trx"), { ...kept, source: "cache" });
  // At 31 days the icon is due for renewal, but an old icon is better than none when the network
  // fails. At 29 days the network isn't even asked.
  assert.deepEqual(await find("xrp"), { ...kept, source: "stale-cache" });
  assert.deepEqual(asked, ["xrp.png"]);
});

test("doesn't take a login page for an icon, and asks the source again the next time", async () => {
  const { find, asked } = openIcons(() => new Response("<html>Sign in to this network"));
  const svg = readFileSync("app/renderer/assets/eth.svg").toString("base64");
  const bundled = { ok: true, dataUrl: `data:image/svg+xml;base64,${svg}`, source: "bundled" };
  assert.deepEqual(await find("eth"), bundled);
  assert.deepEqual(await find("eth"), bundled);
  // The page arrives with a success status, so the content has to give it away. It proves nothing
  // about the coin, so unlike a 404 below it isn't remembered.
  assert.equal(asked.length, 2);
});

test("asks only once for a coin that the source doesn't know", async () => {
  const { find, asked } = openIcons(() => new Response(null, { status: 404 }));
  const none = { ok: false, error: 'No icon available for "nocoin"' };
  assert.deepEqual([await find("nocoin"), await find("nocoin")], [none, none]);
  assert.equal(asked.length, 1);
});

test("no key leads to a file outside the folder", async () => {
  const { find, asked } = openIcons(() => new Response(PNG));
  for (const key of ["usdt_eth", "../btc", "a".repeat(17), "", null]) {
    assert.deepEqual(await find(key), { ok: false, error: "Invalid icon key" });
  }
  // Refused keys don't reach the network either, as they would become part of the address and the
  // file name.
  assert.deepEqual(asked, []);
});
