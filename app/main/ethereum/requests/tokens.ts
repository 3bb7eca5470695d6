// Which tokens the user sees, and what is known about them.
import { handle } from "../../handle.js";
import { addToken, requestRefresh, tokenMeta } from "../engine/index.js";
import { hideToken, removeToken } from "../tokens/edit-tokens.js";
import { tokenIcon } from "../tokens/token-icon.js";

handle("eth:tokenMeta", async ({ address }) => ({
  ok: true,
  ...(await tokenMeta(String(address ?? ""))),
}));

handle("eth:addToken", async ({ address }) => ({
  ok: true,
  token: await addToken(String(address ?? "")),
}));

handle("eth:removeToken", ({ address }) => {
  removeToken(String(address ?? ""));
  requestRefresh();
  return { ok: true };
});

handle("eth:hideToken", ({ address }) => {
  hideToken(String(address ?? ""));
  requestRefresh();
  return { ok: true };
});

handle("eth:tokenIcon", async ({ address, symbol }) => ({
  ok: true,
  ...(await tokenIcon({ address: String(address ?? ""), symbol: String(symbol ?? "") })),
}));
