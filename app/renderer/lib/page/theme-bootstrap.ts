// Runs in the head of every page, so that its first paint has the right colours.
import { readItem } from "./page-storage.js";
import { paintTheme, THEME_KEY } from "./theme.js";

paintTheme(readItem(THEME_KEY));
document.documentElement.dataset.chain ||= "zano";
