import path from "node:path";
import { desktop } from "../../shell/index.js";

/** Holds one folder a plug-in. In a packaged build it lies in the resources folder. */
export const PLUGINS_DIR = path.resolve(desktop.getFolder("application"), "../plugins");
