/*
 * Picks the platform's dialog tool once, on load, and turns its raw program result into the
 * answers the desktop interface promises. Both file dialogs go through `chooseFiles`, which gives
 * paths for code 0, an empty list for a cancel, and an error for other codes. Callers therefore
 * see a cancel as a normal answer and a broken dialog as a rejection.
 */
import type {
  OpenDialogOptions,
  OpenDialogResult,
  SaveDialogOptions,
  SaveDialogResult,
} from "../desktop.js";
import type { DialogTool, FileQuestion } from "./dialog-tool.js";
import { linuxDialogs } from "./linux.js";
import { macDialogs } from "./mac.js";
import { windowsDialogs } from "./windows.js";

const tools: Partial<Record<NodeJS.Platform, DialogTool>> = {
  darwin: macDialogs,
  win32: windowsDialogs,
};
const tool = tools[process.platform] ?? linuxDialogs;

export async function showOpenDialog(options: OpenDialogOptions): Promise<OpenDialogResult> {
  const { properties = [], ...rest } = options;
  const filePaths = await chooseFiles({
    ...rest,
    kind: properties.includes("openDirectory") ? "folder" : "file",
    multiple: properties.includes("multiSelections"),
  });
  return { canceled: filePaths.length === 0, filePaths };
}

export async function showSaveDialog(options: SaveDialogOptions): Promise<SaveDialogResult> {
  const [filePath] = await chooseFiles({ ...options, kind: "save" });
  return filePath ? { canceled: false, filePath } : { canceled: true };
}

/** Shows an error when no window can be shown. The text is also printed, in case no dialog can be shown either. */
export async function showErrorBox(title: string, text: string): Promise<void> {
  console.error(`${title}: ${text}`);
  // A rejection is dropped, because the caller is already reporting an error and the console has
  // the text.
  await tool.showError(title, text).catch(() => {});
}

async function chooseFiles(question: FileQuestion): Promise<string[]> {
  const result = await tool.chooseFiles(question);
  // The filter drops the empty piece after the last line break: "/a\r\n/b\r\n" gives ["/a", "/b"].
  if (result.code === 0) return result.output.split(/\r?\n/).filter((line) => line);
  if (tool.isCancelled(result)) return [];
  console.warn("[dialogs] the file dialog failed:", result.code, result.errorOutput);
  throw new Error("The system's file dialog didn't open.");
}
