import { mkdtemp, writeFile } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import type { FileFilter } from "../desktop.js";
import { handToProgram, type ProgramResult, runProgram } from "../run-program.js";
import type { DialogTool, FileQuestion } from "./dialog-tool.js";

/** Here "*.*" would leave out the files without an ending. */
const toPatterns = ({ extensions }: FileFilter) =>
  extensions.map((extension) => (extension === "*" ? "*" : `*.${extension}`)).join(" ");

/** A program for dialogs, which may be missing. */
type LinuxTool = Omit<DialogTool, "isCancelled">;

const zenity: LinuxTool = {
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
    display("zenity", ["--error", "--no-markup", `--title=${title}`, `--text=${text}`]),
};

const KDIALOG_COMMANDS = {
  file: "--getopenfilename",
  folder: "--getexistingdirectory",
  save: "--getsavefilename",
};

const kdialog: LinuxTool = {
  chooseFiles({ kind, title, defaultPath = os.homedir(), filters = [], multiple }) {
    const args = [KDIALOG_COMMANDS[kind], defaultPath];
    if (filters.length) {
      args.push(filters.map((filter) => `${filter.name} (${toPatterns(filter)})`).join("\n"));
    }
    if (title) args.push(`--title=${title}`);
    if (multiple) args.push("--multiple", "--separate-output");
    return runProgram("kdialog", args);
  },
  showError: (title, text) => display("kdialog", [`--title=${title}`, `--error=${text}`]),
};

/** Ways to show an error, the best first. Each throws if the desktop doesn't have it. */
const errorDisplays: ((title: string, text: string) => Promise<unknown>)[] = [
  (title, text) => zenity.showError(title, text),
  (title, text) => kdialog.showError(title, text),
  (title, text) => {
    const message = toPlainText(title, text);
    return display("xmessage", ["-center", "-title", title, "-buttons", "OK:0", message]);
  },
  // Stays until the user closes it.
  (title, text) => handToProgram("notify-send", ["--urgency=critical", "--", title, text]),
  async (title, text) => {
    const folder = await mkdtemp(path.join(os.tmpdir(), "zuderud-eviduv-"));
    const file = path.join(folder, "message.txt");
    await writeFile(file, toPlainText(title, text));
    await handToProgram("xdg-open", [file]);
  },
];

export const linuxDialogs: DialogTool = {
  chooseFiles,
  isCancelled: ({ code }) => code === 1,
  async showError(title, text) {
    // Without a screen, some of the programs would wait for input in the terminal.
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return;
    for (const show of errorDisplays) {
      try {
        return await show(title, text);
      } catch {
        // The next one may work.
      }
    }
  },
};

/** Throws if the program crashed, so that the next one is tried. */
async function display(program: string, args: string[]): Promise<void> {
  const { code } = await runProgram(program, args);
  if (code === null) throw new Error(`${program} crashed`);
}

/** Breaks long lines, which xmessage and some editors cut off. */
function toPlainText(title: string, text: string): string {
  return `${title}\n\n${text}\n`.replace(/(?=.{71})(.{1,70}) /g, "$1\n");
}

async function chooseFiles(question: FileQuestion): Promise<ProgramResult> {
  for (const tool of [zenity, kdialog]) {
    try {
      return await tool.chooseFiles(question);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
  }
  throw new Error(
    "Install zenity or kdialog. The application needs one of them to show its dialogs.",
  );
}
