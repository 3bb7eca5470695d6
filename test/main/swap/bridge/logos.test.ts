/*
 * Runs the logo loader with a scripted fetch, an adjustable clock and a real folder on disk. A
 * path is checked first, then looked up in the folder, and then requested from the bridge page's
 * host and, if that gives no picture, from the stablecoin site.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { readFileSync, utimesSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import {
  STABLECOIN_BRIDGE_PAGE_URL,
  STABLECOIN_SITE_URL,
} from "../../../../app/contract/build-settings.js";
import { createLogos } from "../../../../app/main/swap/bridge/logos.js";

test("a logo is a picture from one of two hosts, kept for a month and shown even longer", async () => {
  const png = Buffer.from("\x89PNG\r\n\x1a\n and more", "latin1");
  // A byte order mark, an XML declaration and comments may all come before the svg tag.
  const svg = '\ufeff<?xml version="1.0"?>\n<!-- --> <!-- x --><svg xmlns="">';
  const replies: Record<string, () => Response> = {};
  let asked: string[] = [];
  const fetchImpl = (async (address: string) => {
    asked.push(address);
    return replies[address.replace(/\/img\/.*/, "")]!();
  }) as typeof fetch;
  const clock = { at: Date.now() };
  const logoDataUrl = createLogos({ fetchImpl, now: () => clock.at });
  const folder = path.join(dataFolder, "icons");
  const [first, second] = [STABLECOIN_BRIDGE_PAGE_URL, STABLECOIN_SITE_URL];

  // Paths that climb out of the folder, nest, start with a dot, lie elsewhere or are too long give
  // an empty string, and nothing is requested.
  for (const bad of [
    "/img/../x.svg",
    "/img/a/b.svg",
    "/img/.x",
    "/x/a.svg",
    `/img/${"a".repeat(82)}`,
  ])
    assert.equal(await logoDataUrl(bad, folder), "");
  assert.deepEqual(asked, []);

  // A picture with an error status, a web page that contains an svg tag, a file over 600 KiB, and
  // a failed connection.
  const useless: (() => Response)[] = [
    () => new Response(png, { status: 404 }),
    () => new Response("<html><svg></svg></html>"),
    () => new Response(Buffer.concat([png, Buffer.alloc(600 * 1024)])),
    () => {
      throw new TypeError("fetch failed");
    },
  ];
  for (const [index, reply] of useless.entries()) {
    Object.assign(replies, { [first]: reply, [second]: () => new Response(svg) });
    const url = `data:image/svg+xml;base64,${Buffer.from(svg).toString("base64")}`;
    assert.equal(await logoDataUrl(`/img/${index}.svg`, folder), url);
    assert.equal(readFileSync(path.join(folder, `${index}.svg`), "utf8"), svg);
  }

  asked = [];
  replies[first] = () => new Response(png);
  // Two simultaneous calls, one with spaces around the path, share a single request.
  const both = [logoDataUrl("/img/a.png", folder), logoDataUrl(" /img/a.png ", folder)];
  const url = `data:image/png;base64,${png.toString("base64")}`;
  assert.deepEqual(await Promise.all(both), [url, url]);
  await logoDataUrl("/img/a.png", folder);
  assert.equal(asked.length, 1);
  // File times are in seconds. 31 days is just past the month.
  const old = clock.at / 1000 - 31 * 24 * 3600;
  utimesSync(path.join(folder, "a.png"), old, old);
  Object.assign(replies, { [first]: useless[0], [second]: useless[1] });
  assert.equal(await logoDataUrl("/img/a.png", folder), url);
  // One earlier request plus one to each host. Both failed, so the old file is shown and left as
  // it was.
  assert.equal(asked.length, 3);
  assert.deepEqual(readFileSync(path.join(folder, "a.png")), png);
});
