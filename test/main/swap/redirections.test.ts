import assert from "node:assert/strict";
import { test } from "node:test";
import "../../../app/main/swap/requests.js";
import { serve } from "../../../peers/serve.js";
import { request } from "../../support/request.js";

test("requests that name the user's wallets and payments follow no redirection", async (t) => {
  const asked: string[] = [];
  const loginPage = await serve({
    answer: async ({ url }, response) => {
      asked.push(url!);
      response.writeHead(307, { Location: "/elsewhere" }).end();
    },
  });
  t.after(() => loginPage.stop());
  const realFetch = fetch;
  t.mock.method(globalThis, "fetch", (address: string, init?: RequestInit) =>
    realFetch(loginPage.url + new URL(address).pathname, init),
  );
  for (const method of ["warn", "info"] as const) t.mock.method(console, method, () => {});

  const pair = { coinFrom: "BTC", networkFrom: "BTC", coinTo: "ZANO", networkTo: "ZANO" };
  const order = { ...pair, amount: "1", withdrawalAddress: "Zx" };
  const asks: (() => Promise<unknown>)[] = [
    () => request("swap:acceptOffer", { id: "1", rawProposalHex: "00" }),
    () => request("zavarDd:enable", { zanoAddress: "Zx" }),
    () => request("extswap:create", order),
    () => request("swap2:create", { ...order, provider: "exolix" }),
    () => request("swap2:status", { provider: "dazodadorozur", id: "1|1" }),
    () => request("bridge:gasEstimate"),
  ];
  for (const ask of asks) {
    asked.length = 0;
    await ask().catch(() => {});
    assert.ok(asked.length > 0, String(ask));
    assert.ok(!asked.includes("/elsewhere"), String(ask));
  }
});
