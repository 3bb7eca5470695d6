import type { SaveDialogOptions } from "../desktop.js";
import type { ProgramResult } from "../run-program.js";

export interface FileQuestion extends SaveDialogOptions {
  kind: "file" | "folder" | "save";
  multiple?: boolean;
}

/** What each system has for dialogs. Texts from outside are arguments or variables, never part of a script. */
export interface DialogTool {
  /** Code 0 with a path a line, or another code when the user gave up. */
  chooseFiles(question: FileQuestion): Promise<ProgramResult>;
  showError(title: string, text: string): Promise<ProgramResult>;
}
