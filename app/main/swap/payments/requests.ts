import { desktop } from "../../../shell/index.js";
import { handle } from "../../handle.js";
import { createSwapPayRecords } from "./pay-records.js";

let made: ReturnType<typeof createSwapPayRecords> | undefined;

/** One for every page. */
function payRecords() {
  return (made ??= createSwapPayRecords({
    dir: desktop.getFolder("userData"),
    warn: (line) => console.warn(`[swap] ${line}`),
  }));
}

handle("swap:payBegin", (order) => payRecords().begin(order));
handle("swap:payEnd", (end) => payRecords().end(end));
handle("swap:payRecords", () => payRecords().list());
