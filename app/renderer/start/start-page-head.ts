// One file, because each one delays the first paint. The order counts.
import "../lib/page/theme-bootstrap.js";
import "./select-network-theme.js";
import "../lib/page/page-transition.js";
