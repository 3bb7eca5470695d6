// The program at its prompt, or with one command from its command line.
import { readSync } from "node:fs";
import { UNKNOWN_KEY, ZANO_ASSET_ID } from "../zano-node/index.js";
import { PassEnded } from "./fetch-blocks.js";
import { deriveKeys, writeSeed } from "./keys.js";
import { formatAmount, listBalances, ownPart, shownAssets } from "./ledger.js";
import { log, print } from "./output.js";
import { refresh, showAmount, type RefreshWatcher } from "./refresh.js";
import { nameOf, type Session } from "./session.js";
import { CLEAR_LINE, failures, NO_SEED, secretKey, SEED_PROTECTION } from "./texts.js";

const CONFIRMATION_TRIES = 3;
const LINE_FEED = 10;

const commands: Record<string, (session: Session) => Promise<void> | void> = {
  show_seed(session) {
    if (session.wallet.viewOnly) return print(NO_SEED);
    if (!confirmPassword(session)) return;
    print(SEED_PROTECTION);
    const [passphrase, repeated] = [readLine(), readLine()];
    if (passphrase !== repeated) {
      print(
        "Error: password mismatch. Please make sure you entered the correct password and confirmed it\n",
      );
    }
    print(`${writeSeed(session.wallet.secret, repeated)}\n`);
  },
  viewkey(session) {
    if (!confirmPassword(session)) return;
    const { viewSecret, viewPublic } = deriveKeys(session.wallet.secret);
    print(secretKey("view your wallet (but can not spend your coins)", viewSecret, viewPublic));
  },
  spendkey(session) {
    if (!confirmPassword(session)) return;
    const { spendSecret, spendPublic } = deriveKeys(session.wallet.secret);
    const secret = session.wallet.viewOnly ? UNKNOWN_KEY : spendSecret;
    print(secretKey("access your wallet and spend your coins", secret, spendPublic));
  },
  balance: printBalance,
  async bc_height({ node }) {
    print(`${(await node!.call<{ height: number }>("getinfo")).height}\n`);
  },
};

/** The next line of standard input; undefined after the last. Blocks the whole program. */
export function readLine(): string | undefined {
  const byte = Buffer.alloc(1);
  const line: number[] = [];
  while (readSync(0, byte)) {
    if (byte[0] === LINE_FEED) return Buffer.from(line).toString();
    line.push(byte[0]!);
  }
  return line.length ? Buffer.from(line).toString() : undefined;
}

/** False for a command that doesn't exist. */
export async function runCommand(name: string, session: Session): Promise<boolean> {
  if (!Object.hasOwn(commands, name)) return false;
  await commands[name]!(session);
  return true;
}

export async function runPrompt(session: Session): Promise<void> {
  for (;;) {
    print(`[Zano wallet ${nameOf(session.wallet)}]: `);
    const line = readLine();
    if (line === undefined || line === "exit") return;
    if (line && !(await runCommand(line, session))) print(`unknown command: ${line}\n`);
  }
}

/** Reads the chain and prints the progress. Returns false when it had to stop before the last block. */
export async function refreshAloud(session: Session): Promise<boolean> {
  const { wallet, node } = session;
  if (!node!.isThere) {
    print(`Error: ${failures.noNode(node!.address)}\n`);
    return false;
  }
  print("Starting refresh...\n");
  const watcher: RefreshWatcher = {
    reached: (height, target) => print(`Height ${height} of ${target}\r`),
    found(transaction) {
      print(`height ${transaction.height}, tx ${transaction.hash}\n`);
      for (const [assetId, net] of ownPart(wallet, transaction).net) {
        const amount = showAmount(wallet, assetId, net < 0n ? -net : net).padEnd(15);
        const direction = (net < 0n ? "spent" : "received").padStart(8);
        const isZano = assetId === ZANO_ASSET_ID;
        const ticker = isZano ? "ZANO" : (shownAssets(wallet)[assetId]?.ticker ?? "!UNKNOWN!");
        print(`${" ".repeat(14)}${amount}${direction} ${ticker} \n`);
      }
    },
  };
  const blocks = await refresh(session, { watcher }).catch((error: Error) => {
    if (!(error instanceof PassEnded)) throw error;
    log(error.message);
  });
  print(`${CLEAR_LINE}Refresh done, blocks received: ${blocks ?? 0}\n`);
  printBalance(session);
  return blocks !== undefined;
}

function printBalance({ wallet }: Session): void {
  const rows = listBalances(wallet).map(({ asset_info, total, unlocked }) => {
    const { asset_id, ticker, decimal_point } = asset_info;
    const locked = total === unlocked ? "" : `/ ${formatAmount(total, decimal_point)}`;
    const amounts = formatAmount(unlocked, decimal_point).padEnd(22) + locked.padEnd(25);
    const native = asset_id === ZANO_ASSET_ID ? "  NATIVE" : "";
    return ` ${amounts}${ticker.padEnd(16)}${asset_id}${native}\n`;
  });
  const heading = " balance unlocked      / [balance total]        ticker          asset id\n";
  print(`${heading}${rows.reverse().join("")}\n`);
}

function confirmPassword({ password }: Session): boolean {
  for (let tries = 0; tries < CONFIRMATION_TRIES; tries++) {
    if (readLine() === password) return true;
    print("Error: Wrong password\n");
  }
  print(`Error: Confirmation failed with ${CONFIRMATION_TRIES} attempts\n`);
  return false;
}
