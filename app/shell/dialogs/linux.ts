import os from "node:os";
import type { FileFilter } from "../desktop.js";
import { type ProgramResult, runProgram } from "../run-program.js";
import type { DialogTool } from "./dialog-tool.js";

const toPatterns = ({ extensions }: FileFilter) =>
  extensions.map((extension) => `*.${extension}`).join(" ");

const zenity: DialogTool = {
  chooseFiles({ kind, title, defaultPath, filters = [], multiple }) {
    const args = ["--file-selection", "--separator=\n"];
    if (kind === "folder") args.push("--directory");
    if (kind === "save") args.push("--save", "--confirm-overwrite");
    if (multiple) args.push("--multiple");
    if (title) args.push(`--title=${title}`);
    if (defaultPath) args.push(`--filename=${defaultPath}`);
    for (const filter of filters) {
      args.push(`--file-filter=${filter.name} | ${toPatterns(filter)}`);
    }
    return runProgram("zenity", args);
  },
  showError: (title, text) =>
    runProgram("zenity", ["--error", "--no-markup", `--title=${title}`, `--text=${text}`]),
};

const KDIALOG_COMMANDS = {
  file: "--getopenfilename",
  folder: "--getexistingdirectory",
  save: "--getsavefilename",
};

const kdialog: DialogTool = {
  chooseFiles({ kind, title, defaultPath = os.homedir(), filters = [], multiple }) {
    const args = [KDIALOG_COMMANDS[kind], defaultPath];
    if (filters.length) {
      args.push(filters.map((filter) => `${filter.name} (${toPatterns(filter)})`).join("\n"));
    }
    if (title) args.push(`--title=${title}`);
    if (multiple) args.push("--multiple", "--separate-output");
    return runProgram("kdialog", args);
  },
  showError: (title, text) => runProgram("kdialog", [`--title=${title}`, `--error=${text}`]),
};

export const linuxDialogs: DialogTool = {
  chooseFiles: (question) => useInstalled((tool) => tool.chooseFiles(question)),
  showError: (title, text) => useInstalled((tool) => tool.showError(title, text)),
};

async function useInstalled(show: (tool: DialogTool) => Promise<ProgramResult>) {
  for (const tool of [zenity, kdialog]) {
    try {
      return await show(tool);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
  }
  throw new Error(
    "Install zenity or kdialog. The application needs one of them to show its dialogs.",
  );
}
