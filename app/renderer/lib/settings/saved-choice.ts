// Most rows of Settings save a choice as soon as it is made. Afterwards the row shows what is in force,
// and its note says why that isn't the choice.
import type {
  ConfigurationChange,
  WindowConfiguration,
} from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { sayInRow } from "./settings-note.js";

interface ChoiceRow {
  noteId: string;
  /** Brings the row's control in line with the configuration. */
  show: (config: WindowConfiguration) => void;
}

/** Answers whether the choice was saved. */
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
