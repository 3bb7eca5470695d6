/*
 * Connects requests to the shared payment records, which check the bodies of `begin` and `end`
 * themselves.
 */
import { handle } from "../../handle.js";
import { findRunDeposit } from "../deposit-run/deposit-records.js";
import { payRecords } from "./all-pay-records.js";

handle("swap:payBegin", (order) => payRecords().begin(order));
handle("swap:payEnd", (end) => payRecords().end(end));
handle("swap:payRecords", () => payRecords().list());
handle("swap:payFindDeposit", ({ runId }) => findRunDeposit(runId));
