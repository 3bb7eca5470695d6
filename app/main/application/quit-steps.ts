import { NETWORKS } from "../../contract/networks.js";
import { getEngines } from "../wallets/engines.js";
import { getLateSteps } from "../wallets/late-steps.js";
import { callIf, modules } from "./modules.js";
import type { CleanupStep } from "./shutdown.js";

const PLUGINS_LIMIT_MS = 1500;

/**
 * Secrets go first, because wiping them is instant and must not wait behind a slow save. The wallet
 * programs come last and together: all may have much to write.
 */
export function cleanupSteps(): CleanupStep[][] {
  const { plugins } = modules;
  const engines = getEngines().map(({ chain, engine }) => {
    const { hasWalletProgram } = NETWORKS[chain];
    const label = `${engine.label}.${hasWalletProgram ? "stop" : "close"}`;
    return { hasWalletProgram, step: { label, run: () => engine.close({ isQuit: true }) } };
  });
  return [
    [{ label: "groups.lock", run: modules.groups?.lockGroup }],
    [{ label: "walletSession.endAll", run: modules.walletSession?.endAll }],
    [{ label: "notesKeys.wipeKeys", run: modules.notesKeys?.wipeKeys }],
    [{ label: "updater.shutdown", run: modules.updater?.shutdown }],
    [{ label: "plugins.shutdown", run: plugins?.shutdown, limitMs: PLUGINS_LIMIT_MS }],
    [{ label: "companionProxy.stop", run: modules.companionProxy?.stopCompanionProxy }],
    [...getLateSteps()],
    ...engines.filter((engine) => !engine.hasWalletProgram).map(({ step }) => [step]),
    engines.filter((engine) => engine.hasWalletProgram).map(({ step }) => step),
  ];
}

/**
 * Resolves when the wallet programs have saved and ended. Only Windows needs it: there they end with the application,
 * elsewhere they go on by themselves.
 */
export const finishSaves =
  process.platform === "win32"
    ? async () => {
        const engines = getEngines().filter(({ chain }) => NETWORKS[chain].hasWalletProgram);
        await Promise.allSettled(engines.map(({ engine }) => engine.close({ isQuit: true })));
      }
    : undefined;

/** The part of the cleanup that needs no waiting, for when the process ends; harmless after the whole cleanup. */
export function wipeAtExit(): void {
  callIf("lockGroup", modules.groups?.lockGroup);
  callIf("endWalletSessions", modules.walletSession?.endAll);
  callIf("wipeNotesKeys", modules.notesKeys?.wipeKeys);
  for (const { engine } of getEngines()) {
    callIf(`${engine.label} close`, () => engine.close({ save: false }));
  }
}
