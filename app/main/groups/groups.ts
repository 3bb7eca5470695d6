// The application's only manager of wallet groups.
import { getUserDataPaths } from "../config/folders.js";
import { checkWalletPassword } from "../wallets/engines.js";
import * as sessionVault from "../wallets/session-vault.js";
import { createGroupsManager } from "./groups-manager.js";

export const groups = createGroupsManager({
  getGroupsDir: () => getUserDataPaths().groupsDir,
  vault: sessionVault,
  checkPassword: checkWalletPassword,
});

/** Used for a lock, a restart and a quit. */
export const lockGroup = groups.lock;
