// The start pages are dark, whatever the user prefers.
import { paintTheme } from "./lib/theme.js";

paintTheme("dark");
