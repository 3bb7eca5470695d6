import { TextField } from "../../lib/ui/fields.js";
import { RESTORE_HEIGHT_HINT } from "./restore-height.js";

/** Asks for the block at which a scan begins. `readRestoreHeight` reads the answer. */
export function RestoreHeightField({ id }: { id: string }) {
  return (
    <TextField
      id={id}
      label="Restore height (optional)"
      placeholder="0"
      hint={RESTORE_HEIGHT_HINT}
    />
  );
}
