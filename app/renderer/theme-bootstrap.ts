// Runs in the head of every page of the main window, so that its first paint has the right colours.
import { readItem } from "./lib/page-storage.js";
import { paintTheme, THEME_KEY } from "./lib/theme.js";

paintTheme(readItem(THEME_KEY));
document.documentElement.dataset.chain ||= "zano";
