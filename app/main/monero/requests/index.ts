// What the Monero page can ask for.
import "../engine.js";
import "./node.js";
import "./state.js";
