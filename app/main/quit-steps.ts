import { callIf, modules } from "./modules.js";
import type { CleanupStep } from "./shutdown.js";

const PLUGINS_LIMIT_MS = 1500;

/**
 * Secrets go first, because wiping them is instant and must not wait behind a slow save. The two wallet
 * programs come last and together: both may have much to write.
 */
export function cleanupSteps(): CleanupStep[][] {
  const { plugins, companionProxy, walletconnect, simplewallet, monero } = modules;
  return [
    [{ label: "groups.lock", run: modules.groups?.lock }],
    [{ label: "sessionVault.clear", run: modules.sessionVault?.clear }],
    [{ label: "walletSession.endAll", run: modules.walletSession?.endAll }],
    [{ label: "notesSync.wipeKeys", run: modules.notesSync?.wipeKeys }],
    [{ label: "updater.shutdown", run: modules.updater?.shutdown }],
    [{ label: "plugins.shutdown", run: plugins?.shutdown, limitMs: PLUGINS_LIMIT_MS }],
    [{ label: "companionProxy.stop", run: companionProxy?.stopCompanionProxy }],
    [{ label: "walletconnect.shutdown", run: walletconnect?.shutdown }],
    [{ label: "bitcoin.close", run: modules.bitcoin?.close }],
    [{ label: "ethereum.close", run: modules.ethereum?.close }],
    [
      { label: "simplewallet.stop", run: simplewallet?.stopSimplewallet },
      { label: "moneroWalletRpc.stop", run: monero?.stopMoneroWalletRpc },
    ],
  ];
}

/** What can be done without waiting when the process goes down; harmless after the cleanup. */
export function wipeAtExit(): void {
  callIf("lockGroups", modules.groups?.lock);
  callIf("clearSessionVault", modules.sessionVault?.clear);
  callIf("endWalletSessions", modules.walletSession?.endAll);
  callIf("wipeNotesKeys", modules.notesSync?.wipeKeys);
  callIf("stopCompanionProxy", modules.companionProxy?.stopCompanionProxy);
  callIf("stopSimplewallet", () => modules.simplewallet?.stopSimplewallet({ save: false }));
  callIf("stopMoneroWalletRpc", () => modules.monero?.stopMoneroWalletRpc({ save: false }));
  callIf("closeBitcoinEngine", modules.bitcoin?.close);
  callIf("closeEthereumEngine", modules.ethereum?.close);
}
