// What the Monero page can ask for.
import "./state.js";
