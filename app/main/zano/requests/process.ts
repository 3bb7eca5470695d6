// Opens and closes a Zano wallet, and finds the wallet program for it.
import { open } from "node:fs/promises";
import path from "node:path";
import { desktop } from "../../../shell/index.js";
import { setConfig } from "../../config/config.js";
import { simplewalletBinaryName } from "../../config/program-names.js";
import { handle } from "../../handle.js";
import { wipeKeys } from "../../notes/keys.js";
import { isSilent, isThere } from "../../silent-drives.js";
import { beginZanoSession, endSession } from "../../wallets/password-records.js";
import { prove } from "../../wallets/wallet-session.js";
import { pages } from "../../window/pages.js";
import { engine } from "../engine.js";
import {
  adviseOnMissingProgram,
  chosenSimplewallet,
  resolveSimplewalletExePath,
  simplewalletExeCandidates,
} from "../install/find-program.js";
import {
  findLostName,
  findMissingWallet,
  getSimplewalletState,
  onProcessEvent,
} from "../program/index.js";
import { startInTurn } from "../start-in-turn.js";

const PREWARM_BYTES = 8 * 1024 * 1024;
const MAX_NAMES = 999;

onProcessEvent((event) => {
  if (event.type === "spawned") beginZanoSession(event);
  else prove({ chain: "zano", instance: event.instance });
});

handle("simplewallet:start", startInTurn);

handle("simplewallet:stop", () => {
  endSession("zano");
  // Saving may take long; the page learns from the state when the program has ended.
  void engine.close();
  wipeKeys();
  return { ok: true };
});

handle("simplewallet:state", getSimplewalletState);

handle("simplewallet:resolveExe", () => {
  const override = chosenSimplewallet();
  const resolved = resolveSimplewalletExePath(override);
  const candidates = simplewalletExeCandidates(override);
  return resolved
    ? { resolved, candidates }
    : { resolved: null, candidates, advice: adviseOnMissingProgram() };
});

handle("simplewallet:chooseExe", async () => {
  const { filePaths } = await desktop.showOpenDialog(pages.getWindow(), {
    title: "Choose simplewallet",
    properties: ["openFile"],
  });
  const [file] = filePaths;
  if (!file) return {};
  // The program is looked for by its name: any other choice would be saved and never used.
  const name = path.basename(file);
  const isProgram =
    (process.platform === "win32" ? name.toLowerCase() : name) === simplewalletBinaryName();
  if (!isProgram) {
    throw new Error(`Choose the file named ${simplewalletBinaryName()}.`);
  }
  setConfig({ simplewalletExePath: file });
  return { path: file };
});

/** Lets the system cache what the next unlock reads, while the user types the password. */
handle("wallet:prewarm", async ({ walletFile, simplewalletExePath }) => {
  const files = [walletFile, simplewalletExePath].filter((file) => typeof file === "string");
  await Promise.allSettled(files.filter((file) => !isSilent(file)).map(readStart));
  return { ok: true };
});

handle("wallet:suggestNewWalletPath", (wanted) => {
  if (typeof wanted !== "string") return wanted;
  const { dir, name, ext } = path.parse(wanted);
  const build = (suffix: string) => path.join(dir, `${name}${suffix}${ext || ".zan"}`);
  const candidates = ["", "_new"];
  for (let n = 2; n <= MAX_NAMES; n++) candidates.push(`_${n}`);
  return candidates.map(build).find((file) => !isThere(file)) ?? build("_new");
});

handle("wallet:findLostName", findLostName);

handle("wallet:findMissing", findMissingWallet);

async function readStart(file: string): Promise<void> {
  const handle = await open(file);
  try {
    await handle.read(Buffer.allocUnsafe(PREWARM_BYTES), 0, PREWARM_BYTES, 0);
  } finally {
    await handle.close();
  }
}
