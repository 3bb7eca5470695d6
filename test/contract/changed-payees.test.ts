import assert from "node:assert/strict";
import { test } from "node:test";
import { type FormerPayees, markChangedPayees } from "../../app/contract/changed-payees.js";

type Contact = [id: string, name: string, address: string, alias?: string];

/** Returns the ids of the contacts that are marked after the last of the books, each of which follows the one before. */
function markedAfter(...books: Contact[][]): string[] {
  const former: FormerPayees = {};
  let before: Parameters<typeof markChangedPayees>[0] = [];
  for (const book of books) {
    const after = book.map(([id, name, address, alias = ""]) => {
      const addressChangedAt = before.find((contact) => contact.id === id)?.addressChangedAt;
      return { id, name, address, alias, ...(addressChangedAt && { addressChangedAt }) };
    });
    markChangedPayees(before, after, former);
    before = after;
  }
  assert.doesNotMatch(JSON.stringify(former), /ann|good|evil/i);
  return before.flatMap(({ id, addressChangedAt }) => (addressChangedAt ? [id] : []));
}

test("marks a contact whose name has come to stand for another recipient, whichever way that was done", () => {
  const ann: Contact = ["1", "Ann", "good"];
  const bob: Contact = ["2", "Bob", "evil"];
  const cases: [what: string, marked: string[], ...books: Contact[][]][] = [
    ["new", [], [ann], [ann, bob]],
    ["renamed", [], [ann], [["1", "Anna", "good"]]],
    ["edited", ["1"], [ann], [["1", "Ann", "evil"]]],
    ["edited, then renamed", ["1"], [ann], [["1", "Ann", "evil"]], [["1", "Anna", "evil"]]],
    ["edited without a name", ["1"], [["1", "", "good"]], [["1", "", "evil"]]],
    ["replaced at once", ["3"], [ann], [["3", "Ann", "evil"]]],
    ["deleted, then added", ["3"], [ann], [], [["3", "ann ", "evil"]]],
    ["added, then deleted", ["3"], [ann], [ann, ["3", "Ann", "evil"]], [["3", "Ann", "evil"]]],
    ["deleted, then added unchanged", [], [ann], [], [["3", "Ann", "good"]]],
    [
      "edited, deleted, then added",
      ["3"],
      [ann],
      [["1", "Ann", "evil"]],
      [],
      [["3", "Ann", "evil"]],
    ],
    [
      "names exchanged",
      ["1", "2"],
      [ann, bob],
      [
        ["1", "Bob", "good"],
        ["2", "Ann", "evil"],
      ],
    ],
    ["another got the name", ["2"], [ann, bob], [bob], [["2", "Ann", "evil"]]],
    ["got its alias's address", [], [["1", "Ann", "", "ann"]], [["1", "Ann", "good", "ann"]]],
    ["got another alias", ["1"], [["1", "Ann", "", "ann"]], [["1", "Ann", "", "evil"]]],
  ];
  for (const [what, marked, ...books] of cases) {
    assert.deepEqual(markedAfter(...books), marked, what);
  }
});
