/*
 * Creates the payment records on first use, in the `userData` folder.
 */
import { desktop } from "../../../shell/index.js";
import { createSwapPayRecords } from "./pay-records.js";

/**
 * A second instance wouldn't know this one's tokens and would refuse its payments' `end`.
 */
let made: ReturnType<typeof createSwapPayRecords> | undefined;

/** All pages share one instance. */
export function payRecords() {
  return (made ??= createSwapPayRecords({
    dir: desktop.getFolder("userData"),
    warn: (line) => console.warn(`[swap] ${line}`),
  }));
}
