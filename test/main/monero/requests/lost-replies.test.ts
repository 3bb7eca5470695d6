import { loadedAddress, startApplication } from "./support.js";
import assert from "node:assert/strict";
import { after, before, test } from "node:test";
import { walletRpcCall } from "../../../../app/main/monero/rpc/calls.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { provideMisbehavingProgram } from "../../../../peers/monero/stand-in.js";
import { request } from "../../../support/request.js";

const skip = moneroIsMissing;
const STOPPED = "No Monero wallet backend is running.";
let application: Awaited<ReturnType<typeof startApplication>>;
let behave: Awaited<ReturnType<typeof provideMisbehavingProgram>>["behave"];

before(async () => {
  if (skip) return;
  const standIn = await provideMisbehavingProgram();
  Object.assign(process.env, standIn.env);
  behave = standIn.behave;
  application = await startApplication({ program: standIn.program });
});
after(() => application?.stop());

async function untilStopped(): Promise<void> {
  while ((await request("monero:state")).status !== "stopped") await new Promise(setImmediate);
}

test("leaves no wallet open that the application doesn't know to be open", { skip }, async () => {
  const { alice, bob, open, start, confirm } = application;
  await start();
  behave({ losesReplyTo: ["open_wallet"] });
  await assert.rejects(open(alice));
  await untilStopped();
  assert.equal(await loadedAddress(), STOPPED);

  // A reply without an id still belongs to the call.
  behave({ leavesOutId: true });
  await start();
  await open(alice);
  behave({ losesReplyTo: ["close_wallet"] });
  assert.ok((await request("monero:closeWallet")).ok);
  await untilStopped();

  // The reply comes from a program that was asked to stop meanwhile.
  behave({ delaysMs: { open_wallet: 1000 } });
  await start();
  const late = assert.rejects(open(bob));
  await request("monero:stop");
  await late;
  await start();
  await assert.rejects(confirm(bob));
  assert.equal(await loadedAddress(), "No wallet file");
});

test(
  "a wallet that opens slowly shows what it knows before it reads the chain",
  { skip },
  async () => {
    const { alice, open, network } = application;
    behave({ delaysMs: { open_wallet: 6_000 } });
    await network.mine();
    const { height } = await network.rpc<{ height: number }>("get_info");
    await open(alice);
    // As the program does by itself.
    await walletRpcCall({ method: "refresh" }).catch(() => {});
    assert.notEqual(await readHeight(), height);
    await request("monero:rpc", { method: "refresh" });
    assert.equal(await readHeight(), height);
  },
);

async function readHeight(): Promise<number> {
  const { result } = await walletRpcCall({ method: "get_height" });
  return (result as { height: number }).height;
}
