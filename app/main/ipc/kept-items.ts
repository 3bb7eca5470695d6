import { handle } from "../handle.js";
import { readKeptItems, writeKeptItem } from "../kept-items.js";

handle("kept:read", readKeptItems);
handle("kept:write", ({ key, text }) => writeKeptItem(key, text));
