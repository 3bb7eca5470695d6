// The start pages are dark, whatever the user prefers.
import { paintTheme } from "../lib/page/theme.js";

paintTheme("dark");
