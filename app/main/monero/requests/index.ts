// What the Monero page can ask for.
import "../engine.js";
import "./state.js";
