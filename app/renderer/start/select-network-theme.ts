// The start pages are always dark, whatever the user's theme.
import { paintTheme } from "../lib/page/theme.js";

paintTheme("dark");
