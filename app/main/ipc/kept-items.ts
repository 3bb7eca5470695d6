import { handle } from "../handle.js";
import { copyKeptItem, readKeptItems, writeKeptItem } from "../kept-items.js";

handle("kept:read", readKeptItems);
handle("kept:write", ({ key, text }) => writeKeptItem(key, text));
handle("kept:copy", ({ key }) => copyKeptItem(key));
