/*
 * Checks that the warning about a contact's changed address gives only the day for a change in the
 * current year, and adds the year for an older one. The support import comes first because modules
 * run in the order of their imports.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { changedAddressWarning } from "../../../../app/renderer/lib/contacts/changed-address.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

test("an address that was changed years ago doesn't look as if that was this year", async () => {
  await startWithKeptItems();
  const year = new Date().getFullYear();
  const warn = (changedIn: number) => {
    // Month 0 is January, so this is noon on January 2 in local time.
    const addressChangedAt = new Date(changedIn, 0, 2, 12).getTime();
    return changedAddressWarning({ id: "1", name: "Ann", address: "a", addressChangedAt }, "/w");
  };
  assert.match(warn(year), /changed on Jan 2\. Before you send, ask them by phone/);
  assert.match(warn(year - 2), new RegExp(`changed on Jan 2, ${year - 2}\\. `));
});
