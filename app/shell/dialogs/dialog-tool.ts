import type { SaveDialogOptions } from "../desktop.js";
import type { ProgramResult } from "../run-program.js";

export interface FileQuestion extends SaveDialogOptions {
  kind: "file" | "folder" | "save";
  multiple?: boolean;
}

/** The system's tool for dialogs. Text from outside is passed in arguments or variables, never in a script. */
export interface DialogTool {
  /** Resolves to code 0 with one path per line, or to another code. */
  chooseFiles(question: FileQuestion): Promise<ProgramResult>;
  /** Whether the user closed the file dialog without a choice. Otherwise, another code means that it failed. */
  isCancelled(result: ProgramResult): boolean;
  showError(title: string, text: string): Promise<unknown>;
}
