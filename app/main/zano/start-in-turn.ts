// Allows one start of Zano's wallet program at a time, for any caller and any wallet.
import type {
  SimplewalletStartAnswer,
  SimplewalletStartOptions,
} from "../../contract/records/zano.js";
import { getConfig } from "../config/config.js";
import { getUserDataPaths } from "../config/folders.js";
import { normalizeWalletPath } from "../wallet-path.js";
import { validatePasswordForSimplewallet } from "../wallets/validators.js";
import { findOpening, startZanoWallet, stoppedAnswer } from "./start-wallet.js";

interface StartInFlight {
  wallet: string;
  answer: Promise<SimplewalletStartAnswer>;
  /** Set when the program exists, or when the start has ended without one. */
  launched: ReturnType<typeof createSignal>;
}

let inFlight: StartInFlight | null = null;
let stopsAsked = 0;
/** The wallet that is being rescanned, which can't be started meanwhile. */
let rescanned: string | null = null;

/** Cancels a start that has no program yet. */
export function cancelStart(): void {
  stopsAsked += 1;
}

/** Resolves when the current start is over, even if it failed. */
export async function waitForStart(): Promise<void> {
  await inFlight?.answer.catch(() => {});
}

/** Refuses every new start of the wallet until the task is over, which may take hours. */
export async function withoutStarts<T>(walletFile: string, task: () => Promise<T>): Promise<T> {
  rescanned = normalizeWalletPath(walletFile);
  try {
    // A start may have begun just before.
    await waitForStart();
    return await task();
  } finally {
    rescanned = null;
  }
}

export async function startInTurn(
  options: SimplewalletStartOptions,
): Promise<SimplewalletStartAnswer> {
  const { password } = options;
  validatePasswordForSimplewallet(password);
  const walletFile =
    options.walletFile || getConfig().lastWalletPath || getUserDataPaths().walletPath;
  const wallet = normalizeWalletPath(walletFile);
  const stopsBefore = stopsAsked;
  const isCancelled = () => stopsAsked !== stopsBefore;

  while (inFlight) {
    const other: StartInFlight = inFlight;
    const isSame = other.wallet === wallet;
    if (isSame && findOpening({ walletFile, password })) return other.answer;
    // The passwords can't be compared before the launch.
    if (isSame && !other.launched.isSet()) await other.launched.promise;
    else await waitForStart();
    if (isCancelled()) return stoppedAnswer();
  }
  // With two programs on one wallet file, the last to end undoes what the other has read.
  if (wallet === rescanned) {
    throw new Error(
      "This wallet is being rescanned. It can be opened when the rescan has finished.",
    );
  }

  const launched = createSignal();
  const control = { isCancelled, noteLaunched: launched.set };
  const answer = startZanoWallet({ ...options, walletFile }, control).finally(() => {
    launched.set();
    inFlight = null;
  });
  inFlight = { wallet, answer, launched };
  return answer;
}

function createSignal() {
  let isSet = false;
  let set = () => {};
  const promise = new Promise<void>((resolve) => {
    set = () => {
      isSet = true;
      resolve();
    };
  });
  return { set, promise, isSet: () => isSet };
}
