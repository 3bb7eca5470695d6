// Where wallets are stored, and which wallet program opens them.
import { $ } from "../../lib/ui/dom.js";

/** The wallet file to use when none was chosen, or "". */
export async function getDefaultWalletPath(): Promise<string> {
  const paths = await zano.getPaths().catch(() => null);
  return paths?.walletPath.trim() ?? "";
}

/** A free path in the wallets folder, for a file of this name or a similar one. */
export async function suggestWalletPath(fileName: string): Promise<string | null> {
  try {
    const { walletsDir } = await zano.getPaths();
    return walletsDir ? await zano.suggestNewWalletPath(`${walletsDir}/${fileName}`) : null;
  } catch {
    return null;
  }
}

export function resolveExePath() {
  return zano.simplewalletResolveExe();
}

/** The button that locates the wallet program is only needed when none was found. */
export async function refreshLocateButtonVis(): Promise<void> {
  const program = await resolveExePath().catch(() => null);
  $("btnLocateSimplewallet").toggleAttribute("hidden", Boolean(program?.resolved));
}

/** Lets the user choose the wallet program, and returns its path. */
export async function locateSimplewallet(): Promise<string | null> {
  const { path } = await zano.simplewalletChooseExe();
  return path ?? null;
}

/** Shows in Settings which program the user chose, if any. */
export function paintExeOverride(path: string): void {
  const field = $<HTMLInputElement>("cfgExe");
  field.value = path;
  $("btnClearExe").toggleAttribute("hidden", !path);
}
