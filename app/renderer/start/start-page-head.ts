// A single file, because each additional one delays the first paint. The order matters.
import "../lib/page/theme-bootstrap.js";
import "./select-network-theme.js";
import "../lib/page/page-transition.js";
