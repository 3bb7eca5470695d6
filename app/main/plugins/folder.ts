import path from "node:path";
import { desktop } from "../../shell/index.js";

/** Has one folder per plug-in. In a packaged build it is in the resources folder. */
export const PLUGINS_DIR = path.resolve(desktop.getFolder("application"), "../plugins");
