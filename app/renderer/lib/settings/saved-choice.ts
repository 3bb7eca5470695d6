// Most rows in Settings save a choice as soon as it is made. The row then shows the setting in force,
// and its note explains why that may differ from the choice.
import type {
  ConfigurationChange,
  WindowConfiguration,
} from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { sayInRow } from "./settings-note.js";

interface ChoiceRow {
  noteId: string;
  /** Updates the row's control from the configuration. */
  show: (config: WindowConfiguration) => void;
}

/** Returns whether the choice was saved. */
export async function saveChoice(row: ChoiceRow, change: ConfigurationChange): Promise<boolean> {
  sayInRow(row.noteId, "");
  try {
    await saveConfiguration(change);
    return true;
  } catch (error) {
    await refuseChoice(row, `Not saved: ${(error as Error).message}`);
    return false;
  }
}

export async function refuseChoice({ noteId, show }: ChoiceRow, problem: string): Promise<void> {
  sayInRow(noteId, problem, { problem: true });
  show(await readConfiguration());
}
