// Loaded before every test, so that none can reach the user's own wallets and settings.
import { temporaryFolder } from "./temporary-folder.js";

export const dataFolder = temporaryFolder();
process.env.ZUDERUD_EVIDUV_DATA = dataFolder;
