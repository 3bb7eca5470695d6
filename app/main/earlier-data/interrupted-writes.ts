import { lstatSync, readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { CHAINS } from "../../contract/networks.js";
import { desktop } from "../../shell/index.js";
import { findInterruptedWrites } from "../atomic-file.js";
import { getWalletsDir } from "../config/folders.js";

/** Removes what killed processes were writing. Call it before this process writes anything. */
export function removeInterruptedWrites(): void {
  const userData = desktop.getFolder("userData");
  const inside = readdirSync(userData, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => path.join(userData, name));
  for (const folder of [userData, ...inside, ...CHAINS.map(getWalletsDir)]) {
    for (const { temporary } of findInterruptedWrites(folder)) {
      try {
        // The application never writes a folder this way in these places.
        if (!lstatSync(temporary).isDirectory()) rmSync(temporary);
      } catch (error) {
        // A virus scanner may hold the file. The next start tries again.
        console.warn("[clean-up]", (error as Error).message);
      }
    }
  }
}
