import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { signCompanionToken } from "../../../../app/main/zano/program/access-token.js";
import { getActiveJwtSecret } from "../../../../app/main/zano/program/index.js";
import { getConfig } from "../../../../app/main/config/config.js";
import { desktop } from "../../../../app/shell/index.js";
import { request } from "../../../support/request.js";

test("the extension reaches the open wallet once the user has turned it on", async (t) => {
  const { wallet, confirm } = await prepareZanoPage(t);
  const copied: string[] = [];
  desktop.writeClipboard = async (text) => void copied.push(text);
  const refused = {
    ok: false,
    error: "authorization_required: this operation needs a fresh password confirmation",
  };
  assert.deepEqual(await request("companion:setEnabled", { enabled: true }), refused);
  assert.deepEqual(await request("companion:copySecret"), refused);

  await request("simplewallet:start", wallet);
  await confirm();
  const state = await request("companion:setEnabled", { enabled: true });
  assert.ok(state.ok && state.enabled);
  await request("companion:copySecret");
  assert.deepEqual(copied, [getConfig().companionSecret]);

  // Restarts the wallet as the page does.
  await request("simplewallet:stop");
  assert.ok((await request("simplewallet:start", wallet)).ok);
  // Other users of the machine can read the program's secret off its command line.
  const programSecret = getActiveJwtSecret();
  assert.ok(programSecret && programSecret !== copied[0]);
  const { port } = await request("companion:getState");
  const body = '{"jsonrpc":"2.0","id":3,"method":"getaddress"}';
  const headers = { "Zano-Access-Token": signCompanionToken(copied[0]!, body) };
  const url = `http://127.0.0.1:${port}/json_rpc`;
  const answer = await fetch(url, { method: "POST", body, headers });
  assert.match(await answer.text(), new RegExp(wallet.address));

  await request("companion:regenerateSecret");
  const again = { "Zano-Access-Token": signCompanionToken(copied[0]!, body) };
  assert.equal((await fetch(url, { method: "POST", body, headers: again })).status, 401);

  const { companionSecret } = getConfig();
  await request("companion:setEnabled", { enabled: false });
  await assert.rejects(fetch(url));
  assert.equal(getConfig().companionSecret, companionSecret);
});
