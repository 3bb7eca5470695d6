/*
 * Pins which addresses count as one voice. Web addresses are compared by what hostOf returns for
 * them, Electrum servers by what hostOfServer makes of host and port.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { hostOf, hostOfServer } from "../../app/main/host-of.js";

test("two addresses are one voice if they belong to the same provider", () => {
  const cases: [string, string, boolean][] = [
    ["https://eth.provider.example/v1/key", "https://rpc.Provider.example:8545", true],
    ["https://one.example", "https://two.example", false],
    ["http://192.168.1.5:8545", "http://192.168.1.5:8546", false],
    ["http://192.168.1.5:8545/a", "http://192.168.1.5:8545/b", true],
    ["http://[::1]:8545", "http://[::1]:8546", false],
  ];
  // Named hosts match across subdomain, letter case and port, while an IP address matches only
  // with its port, whatever the path.
  for (const [one, other, isSame] of cases) {
    assert.equal(hostOf(one) === hostOf(other), isSame, `${one} ${other}`);
  }
});

test("another port of an Electrum server's name is no second voice", () => {
  const host = "electrum.example";
  assert.equal(hostOfServer({ host, port: 50002 }), hostOfServer({ host, port: 50004 }));
  // ::1 is an address, not a name, so ports 1 and 2 stay apart.
  assert.notEqual(hostOfServer({ host: "::1", port: 1 }), hostOfServer({ host: "::1", port: 2 }));
});
