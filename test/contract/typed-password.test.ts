import assert from "node:assert/strict";
import { test } from "node:test";
import { findBlankProblem, listPasswordForms } from "../../app/contract/typed-password.js";

test("tries what was typed first, and other forms only if the text has any", () => {
  const cases: [typed: string, ...others: string[]][] = [
    ["correct horse"],
    ["Winter2027 ", "Winter2027"],
    ["\ufeff\u00a0Winter 2027\u200b\t", "Winter 2027"],
    ["  "],
    ["Z\u00fcrich", "Zu\u0308rich"],
    ["Zu\u0308rich", "Z\u00fcrich"],
    ["a\u00a0b", "a b"],
    // At most four, since each takes as long as a wrong password.
    [" \ufb01\u00fc", "\ufb01\u00fc", "\ufb01u\u0308", "fi\u00fc"],
    // These end with characters that belong to them.
    ["\u2764\ufe0f"],
    ["\u{1f3f4}\u{e0067}\u{e0062}\u{e0065}\u{e006e}\u{e0067}\u{e007f}"],
  ];
  for (const forms of cases) assert.deepEqual(listPasswordForms(forms[0]), forms);
});

test("says which end of a new password has a blank", () => {
  const cases: [password: string, words: RegExp][] = [
    ["correct horse", /^$/],
    ["Winter2027\u00a0", /^The password ends with a space\. /],
    ["\tWinter2027", /^The password begins with a space\. /],
    [" Winter2027 ", /^The password begins and ends with a space\. /],
    ["Winter2027\u200b", /^The password ends with an invisible character\. /],
  ];
  for (const [password, words] of cases) {
    assert.match(findBlankProblem("The password", password), words);
  }
});
