// One file, because each one delays the first paint. The order counts.
import "./theme-bootstrap.js";
import "./page-transition.js";
