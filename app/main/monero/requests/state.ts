import { handle } from "../../handle.js";
import { getMoneroState } from "../state.js";

handle("monero:state", getMoneroState);
