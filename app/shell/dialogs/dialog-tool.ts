import type { SaveDialogOptions } from "../desktop.js";
import type { ProgramResult } from "../run-program.js";

export interface FileQuestion extends SaveDialogOptions {
  kind: "file" | "folder" | "save";
  multiple?: boolean;
}

/** The system's tool for dialogs. Text from outside is passed in arguments or variables, never in a script. */
export interface DialogTool {
  /** Resolves to code 0 with one path per line, or to another code when the user cancelled. */
  chooseFiles(question: FileQuestion): Promise<ProgramResult>;
  showError(title: string, text: string): Promise<unknown>;
}
