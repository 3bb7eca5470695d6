import { handle } from "../../handle.js";
import { createCoinIcons } from "./coin-icons.js";

const findIcon = createCoinIcons();

handle("zavar:coinIcon", (given) => findIcon(typeof given === "string" ? given : given?.key));
