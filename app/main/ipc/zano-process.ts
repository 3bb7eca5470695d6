// Opening and closing a Zano wallet, and which wallet program does it.
import { existsSync } from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { desktop } from "../../shell/index.js";
import { setChainBackend } from "../chain-backends.js";
import { stopCompanionProxy } from "../companion-proxy/index.js";
import { setConfig } from "../config.js";
import { wipeKeys } from "../notes-sync.js";
import {
  getProcessInstance,
  getSimplewalletState,
  isManagedProcessRunning,
  isStopRequested,
  onProcessEvent,
  stopSimplewallet,
} from "../simplewallet/index.js";
import { prove } from "../wallet-session.js";
import {
  chosenSimplewallet,
  resolveSimplewalletExePath,
  simplewalletExeCandidates,
} from "../zano-program.js";
import { cancelStart, startZanoWallet } from "../zano-start.js";
import { handle } from "./handle.js";
import { pages } from "./pages.js";
import { beginZanoSession, endSession } from "./password-records.js";

const PREWARM_BYTES = 8 * 1024 * 1024;
const MAX_NAMES = 999;

function stopZano() {
  cancelStart();
  return stopSimplewallet();
}

setChainBackend("zano", {
  isOpen: ({ instance }) =>
    isManagedProcessRunning() && !isStopRequested() && getProcessInstance() === instance,
  stop: [stopCompanionProxy, stopZano],
});

onProcessEvent((event) => {
  if (event.type === "spawned") beginZanoSession(event);
  else prove({ chain: "zano", instance: event.instance });
});

handle("simplewallet:start", startZanoWallet);

handle("simplewallet:stop", () => {
  stopCompanionProxy();
  endSession("zano");
  // The program may save for long; the page learns of its end from the state.
  void stopZano();
  wipeKeys();
  return { ok: true };
});

handle("simplewallet:state", getSimplewalletState);

handle("simplewallet:resolveExe", () => {
  const override = chosenSimplewallet();
  return {
    resolved: resolveSimplewalletExePath(override),
    candidates: simplewalletExeCandidates(override),
  };
});

handle("simplewallet:chooseExe", async () => {
  const { filePaths } = await desktop.showOpenDialog(pages.getWindow(), {
    title: "Choose simplewallet",
    properties: ["openFile"],
  });
  const [file] = filePaths;
  if (!file) return {};
  setConfig({ simplewalletExePath: file });
  return { path: file };
});

async function readStart(file: string): Promise<void> {
  const handle = await open(file);
  try {
    await handle.read(Buffer.allocUnsafe(PREWARM_BYTES), 0, PREWARM_BYTES, 0);
  } finally {
    await handle.close();
  }
}

/** Lets the system cache what the next unlock reads, while the user types the password. */
handle("wallet:prewarm", async ({ walletFile, simplewalletExePath }) => {
  const files = [walletFile, simplewalletExePath].filter((file) => typeof file === "string");
  await Promise.allSettled(files.map(readStart));
  return { ok: true };
});

handle("wallet:suggestNewWalletPath", (wanted) => {
  if (typeof wanted !== "string") return wanted;
  const { dir, name, ext } = path.parse(wanted);
  const build = (suffix: string) => path.join(dir, `${name}${suffix}${ext || ".zan"}`);
  const candidates = ["", "_new"];
  for (let n = 2; n <= MAX_NAMES; n++) candidates.push(`_${n}`);
  return candidates.map(build).find((file) => !existsSync(file)) ?? build("_new");
});
