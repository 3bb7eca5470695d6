// Import this before any module of the main process: it gives the test a data folder of its own.
import { temporaryFolder } from "./temporary-folder.js";

export const dataFolder = temporaryFolder();
process.env.ZUDERUD_EVIDUV_DATA = dataFolder;
