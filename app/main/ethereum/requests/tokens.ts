// Which tokens the user sees, and what is known about them.
import { handle } from "../../handle.js";
import { addToken, hideToken, removeToken, tokenBalances, tokenMeta } from "../engine/index.js";
import { tokenIcon } from "../tokens/token-icon.js";

// A missing address reaches the engine as empty text, not as the word "undefined".
handle("eth:tokenMeta", async ({ address }) => ({
  ok: true,
  ...(await tokenMeta(String(address ?? ""))),
}));

// The list is passed on just as the page sent it, without the conversion to text that a single
// address gets.
handle("eth:tokenBalances", async ({ addresses }) => ({
  ok: true,
  balances: await tokenBalances(addresses),
}));

handle("eth:addToken", async ({ address }) => ({
  ok: true,
  token: await addToken(String(address ?? "")),
}));

// The reply carries no data; it only shows that the call returned without throwing.
handle("eth:hideToken", ({ address }) => {
  hideToken(String(address ?? ""));
  return { ok: true };
});

handle("eth:removeToken", ({ address }) => {
  removeToken(String(address ?? ""));
  return { ok: true };
});

handle("eth:tokenIcon", async ({ address, symbol }) => ({
  ok: true,
  ...(await tokenIcon({ address: String(address ?? ""), symbol: String(symbol ?? "") })),
}));
