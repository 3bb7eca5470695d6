// A wallet on a Bitcoin network of its own, opened as the application opens it but with short waits.
import { dataFolder } from "../../../support/data-folder.js";
import { randomUUID } from "node:crypto";
import path from "node:path";
import type { TestContext } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { BitcoinState, PendingSendView } from "../../../../app/contract/records/bitcoin.js";
import {
  close,
  createWalletFile,
  getBitcoinState,
  getReceiveAddress,
  open,
  prepareSend,
  send,
} from "../../../../app/main/bitcoin/engine/index.js";
import type { OpenOptions } from "../../../../app/main/bitcoin/engine/open.js";
import { startElectrum } from "../../../../peers/electrum/index.js";

export const PASSWORD = "correct horse";
/** Signet addresses that belong to no wallet here. */
export const PAYEE = "tb1qw508d6qejxtdg4y5r3zarvary0c5xw7kxpjzsx";
export const OTHER_PAYEE = "tb1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3q0sl5k7";

/**
 * Replaces the engine's waits so that retries and rechecks fit into a test. The hundred equal
 * delays keep the pause between retries from growing.
 */
const SHORT_WAITS = {
  lostReplySpanMs: 1_500,
  lostReplyPauseMs: 50,
  afterSendRefreshMs: 10,
  forgetRetryPauseMs: 10,
  pendingRecheckMs: 100,
  // A busy machine may exceed the timeout, and then recovers with the next refresh.
  requestTimeoutMs: 1_000,
  refreshRetryDelaysMs: new Array<number>(100).fill(100),
  maxBackoffMs: 50,
};

export async function prepareWallet(t: TestContext, timing: OpenOptions["timing"] = {}) {
  const network = await startElectrum();
  const { walletFile } = createWalletFile({
    walletFile: path.join(dataFolder, `${randomUUID()}.btcw`),
    password: PASSWORD,
    network: "signet",
  });
  // Runs after a failed test as well. The wallet closes before its network stops, so it doesn't
  // take the stop for a lost connection.
  t.after(async () => {
    close();
    await network.stop();
  });
  /** Waits for the outcome of the first attempt to connect. */
  const openWallet = async (options: Partial<OpenOptions> = {}) => {
    // The options come last and win over the defaults. A timing given here replaces the whole
    // merged timing, short waits included, while one given to prepareWallet only overrides single
    // values.
    const opened = open({
      walletFile,
      password: PASSWORD,
      serversFor: () => [network.server],
      timing: { ...SHORT_WAITS, ...timing },
      ...options,
    });
    // An error ends the wait as well as a server does, so a test can open a wallet whose
    // connections are refused. Opening therefore doesn't prove that the wallet is connected or has
    // a balance.
    await until(({ server, lastError }) => server || lastError);
    return opened;
  };
  /** How often the server got this request. */
  const asked = (method: string) => network.requests.get(method) ?? 0;
  return { network, walletFile, openWallet, asked };
}

/** The same wallet, open and with confirmed coins. */
export async function prepareFundedWallet(
  t: TestContext,
  { coinsSat = [1_000_000n], timing }: { coinsSat?: bigint[]; timing?: OpenOptions["timing"] } = {},
) {
  const wallet = await prepareWallet(t, timing);
  await wallet.openWallet();
  const { address } = getReceiveAddress();
  // All coins go to the same address, and each is taken to be output 0 of its funding transaction.
  const coins = coinsSat.map((coinSat) => ({
    txid: wallet.network.fund(address, coinSat),
    vout: 0,
  }));
  wallet.network.mine();
  const totalSat = coinsSat.reduce((sum, coinSat) => sum + coinSat, 0n);
  // One block confirms all of them together. Balances are decimal strings in the state, hence the
  // conversion from bigint.
  await until((state) => state.balance?.confirmedSat === String(totalSat));
  return { ...wallet, coins };
}

/**
 * Prepares and sends in one go and acknowledges the fee that the plan names. A refusal at either
 * step rejects the same promise, so callers can't tell the two apart except by the message.
 */
export async function pay(toAddress: string, amountSat: number, feeRateSatPerVb = 2) {
  const plan = await prepareSend({ toAddress, amountSat: String(amountSat), feeRateSatPerVb });
  return send({ planId: plan.planId, acknowledgedFeeSat: plan.feeSat });
}

/**
 * Polls every 10 ms and returns at once if the condition already holds. The limit runs on the real
 * clock.
 */
export async function until(
  isReached: (state: BitcoinState) => unknown,
  limitMs = 30_000,
): Promise<BitcoinState> {
  const deadline = Date.now() + limitMs;
  while (!isReached(getBitcoinState())) {
    if (Date.now() > deadline) {
      // Includes the condition's source and the last state, since the stack alone wouldn't show
      // what was missing.
      throw new Error(
        `never came about: ${isReached.toString()}; ${JSON.stringify(getBitcoinState())}`,
      );
    }
    await sleep(10);
  }
  return getBitcoinState();
}

/**
 * Gives undefined once the payment is no longer pending, and also for a txid that was never sent.
 */
export function onItsWay(txid: string): PendingSendView | undefined {
  return getBitcoinState().pendingSends.find((payment) => payment.txid === txid);
}
