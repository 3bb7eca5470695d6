// A single file, because each one delays the first paint. The order matters.
import "./theme-bootstrap.js";
import "./page-transition.js";
