import { takeDamaged } from "../damaged-files.js";
import { handle } from "../handle.js";
import { copyKeptItem, readKeptItems, writeKeptItem } from "../kept-items.js";
import { findOpenRequest } from "../swap/deposit-run/deposit-records.js";
import { payRecords } from "../swap/payments/all-pay-records.js";
import { chainOfUrl } from "../window/app-pages.js";

handle("kept:read", readKeptItems);
handle("kept:write", ({ key, text }, { frameUrl }) =>
  writeKeptItem(key, text, chainOfUrl(frameUrl)),
);
handle("kept:copy", ({ key }) => copyKeptItem(key));

handle("kept:takeDamaged", () => {
  readPaymentRecords();
  return takeDamaged();
});

/** The user has to hear of a damaged file before the next payment, which would be the first to read it. */
function readPaymentRecords(): void {
  payRecords().list();
  try {
    findOpenRequest();
  } catch {
    // Until the file can be read, a deposit is refused with the reason.
  }
}
