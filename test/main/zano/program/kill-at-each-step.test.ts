/*
 * Kills either the application or its wallet program at seven moments and checks that the wallet
 * recovers. Each test has its own network, data folder and gate to the node. It makes a first
 * payment, closes the wallet, mines many blocks, and lets a step from STEPS bring the application
 * to its moment and call kill. Afterwards the wallet is opened again, and its balance, its
 * payments on the chain and the files on the disk must be right.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { mkdirSync, readdirSync } from "node:fs";
import http from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { describe, test, type TestContext } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { isSendOutcomeUnknown } from "../../../../app/contract/error-marks.js";
import { listProcesses } from "../../../../app/main/wallet-program/left-behind.js";
import { startZanoNetwork } from "../../../../peers/zano-network.js";
import { freePort } from "../../../support/free-port.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";
import { until } from "../../../support/until.js";
import { type MainProcess, startMainProcess } from "../../../support/zano-main-process.js";

const COIN = 10n ** 12n;
const NEW_BLOCKS = 20_000;
const SAVE_MS = 1500;

/** Passes everything on to the node, but loses the next payment and calls back instead. */
async function startGate(t: TestContext, node: string) {
  const gate = { address: "", onPayment: null as (() => void) | null };
  const server = http.createServer((request, response) => {
    // The request is left without an answer, so the payer goes on waiting until it is killed.
    // Payments are swallowed as long as onPayment is set, and the step clears it.
    if (gate.onPayment && request.url === "/sendrawtransaction") return gate.onPayment();
    const { method, headers, url } = request;
    const forwarded = http.request(`http://${node}${url}`, { method, headers }, (reply) => {
      response.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(response);
    });
    // A node that can't be reached shows to the program as a broken connection, not as an error
    // that would end the test process.
    request.pipe(forwarded.on("error", () => response.destroy()));
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  t.after(() => server.close().closeAllConnections());
  gate.address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  return gate;
}

async function prepare(t: TestContext) {
  const network = await startZanoNetwork({ speed: 20 });
  const dataFolder = temporaryFolder();
  const folder = path.join(dataFolder, "wallets");
  mkdirSync(folder);
  const [wallet, other, friend] = ["own", "other", "friend"].map((name) =>
    network.createWallet(path.join(folder, `${name}.zan`), "right one"),
  ) as [Wallet, Wallet, Wallet];
  // Four coins of 10 make the 40 from which the balances below are worked out.
  for (let coin = 0; coin < 4; coin++) network.fund(wallet.address, 10n * COIN);
  network.mine(20);
  const gate = await startGate(t, network.nodeAddress);
  const config = {
    simplewalletExePath: network.program,
    daemonAddress: gate.address,
    walletRpcBindPort: await freePort(),
    spendConfirm: false,
  };
  // Holds the restarted application too, so that none outlives a test that failed halfway.
  const started: MainProcess[] = [];
  t.after(async () => {
    for (const { child } of started) child.kill("SIGKILL");
    await network.stop();
  });
  const start = () => {
    const main = startMainProcess(dataFolder, config, network.env);
    started.push(main);
    return main;
  };
  // Tests run side by side with the same executable, so only command lines that name this test's
  // data folder count.
  const findPrograms = async () =>
    (await listProcesses(network.program)).filter(
      ({ command }) => command.includes(dataFolder) && command.includes("--wallet-file="),
    );
  return { network, dataFolder, wallet, other, friend, gate, start, findPrograms };
}

type Wallet = ReturnType<Awaited<ReturnType<typeof startZanoNetwork>>["createWallet"]>;
type Prepared = Awaited<ReturnType<typeof prepare>>;

/**
 * Doesn't throw when opening fails: the answer has ok, which the caller checks where it matters.
 */
const open = (main: MainProcess, { file, password }: Wallet) =>
  main.request("simplewallet:start", { walletFile: file, password });

/**
 * Gives 0 as long as no height is known, so scanTo simply goes on waiting.
 */
const readHeight = async (main: MainProcess) =>
  (await main.request("simplewallet:state")).walletHeight ?? 0;

const scanTo = (main: MainProcess, height: number) =>
  until(`block ${height} is read`, async () => (await readHeight(main)) >= height);

/**
 * Turns a failed answer into an error, so that a payment cut off by kill ends up in the test's
 * failure.
 */
async function call(main: MainProcess, method: string, params = {}) {
  const answer = await main.request("wallet:rpc", { method, params });
  if (!answer.ok) throw new Error(answer.error);
  return answer.data.result;
}

const pay = (main: MainProcess, { address }: Wallet, amount: number) =>
  call(main, "transfer", { destinations: [{ address, amount }], fee: 1e10, mixin: 15 });

async function readWallet(main: MainProcess) {
  const { balance } = (await call(main, "getbalance")) as { balance: number };
  const page = { offset: 0, count: 100, update_provision_info: true };
  const history = JSON.stringify(await call(main, "get_recent_txs_and_info2", page));
  // Counts the lists that begin with an address, so a transfer whose list is empty isn't counted,
  // and no match gives 0.
  return { balance, recipients: history.match(/"remote_addresses":\["/g)?.length ?? 0 };
}

interface Step {
  name: string;
  /** Brings the wallet to the step, and calls `kill` there. */
  reach: (main: MainProcess, kill: () => Promise<void>, prepared: Prepared) => Promise<unknown>;
  /** The payment under way has gone out. */
  isPaid?: boolean;
}

/**
 * Wraps a step so that it begins in the middle of the scan: the wallet is open and has read to
 * block 10,000 while 20,000 new ones are waiting.
 */
const inScan =
  (act: Step["reach"]): Step["reach"] =>
  async (main, kill, prepared) => {
    await open(main, prepared.wallet);
    await scanTo(main, NEW_BLOCKS / 2);
    return act(main, kill, prepared);
  };

const STEPS: Step[] = [
  {
    name: "opening",
    async reach(main, kill, { wallet, findPrograms }) {
      const opened = open(main, wallet);
      await until("the program runs", async () => (await findPrograms()).length > 0);
      // kill must start while the opening is still under way. Promise.all also takes up the
      // rejection of a request whose application has just died.
      await Promise.all([opened, kill()]);
    },
  },
  { name: "reading the chain", reach: inScan((_, kill) => kill()) },
  {
    name: "paying, before the node has the payment",
    reach: inScan(async (main, kill, { friend, gate }) => {
      gate.onPayment = () => void kill();
      // The payment ends only because kill was called from the gate. Clearing onPayment in finally
      // lets later payments through even though this one fails.
      await pay(main, friend, 5e12).finally(() => (gate.onPayment = null));
    }),
  },
  {
    name: "paying, after the node has the payment",
    isPaid: true,
    reach: inScan(async (main, kill, { network, wallet, friend }) => {
      // The node gets the payment, but the transfer is held, so the kill comes before the wallet
      // program has answered.
      network.misbehave(wallet.address, { holdTransfer: true });
      const paid = pay(main, friend, 5e12);
      // Two, because the payment made before the steps is already there.
      await until("it's paid", () => network.paymentsTo(friend.address).length === 2);
      await Promise.all([paid, kill()]);
    }),
  },
  {
    name: "closing",
    reach: inScan(async (main, kill) => {
      await main.request("simplewallet:stop");
      // stop returns before the program has ended. Saving takes 1500 ms, so 750 ms later the kill
      // should fall in the middle of it.
      await sleep(SAVE_MS / 2);
      await kill();
    }),
  },
  {
    name: "opening another wallet",
    reach: inScan(async (main, kill, { other }) => {
      await open(main, other);
      await kill();
    }),
  },
  {
    name: "a full rescan",
    reach: inScan(async (main, kill, { wallet: { file, password }, findPrograms }) => {
      const rescanned = main.request("wallet:rescan", { walletFile: file, password });
      const isRescan = ({ command }: { command: string }) => command.includes("--resync-and-exit");
      // The rescan is a program run of its own, told apart by its argument. Killing before it
      // appears would test something else.
      await until("the rescan runs", async () => (await findPrograms()).some(isRescan));
      await Promise.all([rescanned, kill()]);
    }),
  },
];

const options = {
  concurrency: 7,
  skip:
    process.platform === "win32" && "a program isn't told there that its application was killed",
};

describe("nothing is lost or paid twice when a process is killed", options, () => {
  for (const { name, reach, isPaid = false } of STEPS) {
    for (const victim of ["application", "wallet program"]) {
      test(`the ${victim}, while ${name}`, async (t) => {
        const prepared = await prepare(t);
        const { network, dataFolder, wallet, other, friend, start, findPrograms } = prepared;
        let main = start();
        await open(main, wallet);
        // Heights count blocks from 0, so the newest block is one below the network's height.
        await scanTo(main, network.height() - 1);
        await pay(main, friend, 3e12);
        await main.request("simplewallet:stop");
        // The first payment must be saved before the new blocks and the slow scan begin.
        await until("the wallet is closed", async () => !(await findPrograms()).length);
        network.mine(NEW_BLOCKS);
        // Slows down scanning and saving so that there is time to hit each step.
        network.misbehave(wallet.address, { scanMs: 6000, saveMs: SAVE_MS });

        // Stays undefined unless kill has run, which tells a step that never got to its moment
        // from one that was cut off as planned.
        let reached: number | undefined;
        const failure = await reach(
          main,
          async () => {
            // The height is read first, as a killed application can't answer any more.
            reached = await readHeight(main);
            if (victim === "application") return void main.child.kill("SIGKILL");
            for (const { pid } of await findPrograms()) process.kill(pid, "SIGKILL");
          },
          prepared,
        ).then(
          () => null,
          (error: Error) => error,
        );
        assert.ok(reached !== undefined, failure?.message);
        const isPayment = name.startsWith("paying");
        // Only an application that survives can report the payment, and it must say that the
        // outcome is unknown, not that it failed.
        if (isPayment && victim !== "application") assert.ok(isSendOutcomeUnknown(failure));

        if (victim === "application") main = start();
        // After the loss of the wallet program the same application goes on and may need a moment
        // to notice it.
        await until("the application knows", async () => {
          const { status } = await main.request("simplewallet:state");
          return status !== "running" && status !== "stopping";
        });
        network.misbehave(wallet.address);
        assert.ok((await open(main, wallet)).ok);
        // The application's end lets the program save what it has read.
        if (victim === "application") assert.ok((await readHeight(main)) >= reached - 1);
        await scanTo(main, network.height() - 1);
        // 40 less the first payment of 3 and its fee of 0.01 is 36.99. A second payment of 5 with
        // its fee leaves 31.98.
        const balance = isPaid ? 31.98e12 : 36.99e12;
        await until(
          "the balance is right",
          async () => (await readWallet(main)).balance === balance,
        );
        // A program that is killed forgets to whom it has just paid.
        const recipients = isPaid && victim === "application" ? 2 : 1;
        assert.equal((await readWallet(main)).recipients, recipients);
        // The chain itself is asked, so a payment sent twice would show even if the wallet didn't
        // know of it.
        assert.equal(network.paymentsTo(friend.address).length, isPaid ? 2 : 1);

        assert.ok((await open(main, other)).ok);
        await main.quit();
        assert.deepEqual(await findPrograms(), []);
        const files = readdirSync(dataFolder, { recursive: true, encoding: "utf8" });
        const wallets = files
          .filter((file) => file.endsWith(".zan"))
          .map((file) => path.basename(file));
        // No wallet file is lost, and no extra one was saved beside them.
        assert.deepEqual(wallets.sort(), ["friend.zan", "other.zan", "own.zan"]);
      });
    }
  }
});
