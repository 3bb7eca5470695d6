import assert from "node:assert/strict";
import { createHmac } from "node:crypto";
import { mock, test } from "node:test";
import {
  generateCompanionSecret,
  signCompanionToken,
  verifyCompanionToken,
} from "../../../../app/main/zano/program/access-token.js";

const secret = "ab".repeat(32);
const body = '{"jsonrpc":"2.0","id":0,"method":"getaddress","params":{}}';
/** Zano's own wallet program accepted this token. */
const ACCEPTED =
  "eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJib2R5X2hhc2giOiI0N2I5NmU4YTFmZjcxMDJlNDE4YmNkZDljMTBlZmI4YTg2ZTRmN2YyNWI5NzczMTkyMDk1MzU0ZWY3YzAyOWZjIiwidXNlciI6Inphbm9fZXh0ZW5zaW9uIiwic2FsdCI6ImFmY2E4OThjN2NkZDVkMWM1N2VlMDE2MzRhZGRkNmNjN2RlYjhiNjkxYzM1MzFjZTU5ZTliOTIwOTViZWYxNDciLCJleHAiOjE3OTg2MDQ3NDN9.rGMOEnZt+N3Q8U8DanBzCb8p45qaHfl8UY6OntheVnk";
const ACCEPTED_UNTIL_MS = 1_798_604_743_000;

function at<T>(now: number, work: () => T): T {
  mock.timers.enable({ apis: ["Date"], now });
  try {
    return work();
  } finally {
    mock.timers.reset();
  }
}

function decode(token: string) {
  return token
    .split(".")
    .slice(0, 2)
    .map((part) => Buffer.from(part, "base64").toString());
}

test("a token has the form that the wallet program accepts", () => {
  assert.equal(at(ACCEPTED_UNTIL_MS, () => verifyCompanionToken(secret, ACCEPTED, body)).ok, true);
  const own = at(ACCEPTED_UNTIL_MS - 60_000, () => signCompanionToken(secret, body));
  const withoutSalt = (token: string) =>
    decode(token).map((part) => part.replace(/"salt":"[0-9a-f]{64}"/, "salt"));
  assert.deepEqual(withoutSalt(own), withoutSalt(ACCEPTED));
  assert.match(own, /^[A-Za-z0-9+/]+\.[A-Za-z0-9+/]+\.[A-Za-z0-9+/]+$/);
  assert.notEqual(decode(signCompanionToken(secret, body))[1], decode(own)[1]);
  assert.match(generateCompanionSecret(), /^[0-9a-f]{64}$/);
  assert.throws(() => signCompanionToken("", body), /missing secret/);
});

test("refuses everything but a fresh token for this very body", () => {
  const forge = (header: string, payload: string) => {
    const signed = [header, payload]
      .map((part) => Buffer.from(part).toString("base64url"))
      .join(".");
    const signature = createHmac("sha256", secret).update(signed).digest("base64");
    return `${signed}.${signature.replace("=", "")}`;
  };
  const cases: [unknown, string][] = [
    [undefined, "Missing Zano-Access-Token header."],
    ["  ", "Missing Zano-Access-Token header."],
    ["a.b", "Malformed token."],
    [`${ACCEPTED}=`, "Invalid token signature."],
    [ACCEPTED.replace("e", "f"), "Invalid token signature."],
    [forge("{}", "no JSON"), "Unreadable token."],
    [forge('{"alg":"none"}', "{}"), "Unsupported token algorithm."],
    [forge('{"alg":"HS256"}', '{"exp":"9999999999"}'), "Token expired."],
    [forge('{"alg":"HS256"}', '{"exp":9999999999}'), "Token does not match request body."],
  ];
  for (const [token, error] of cases) {
    assert.deepEqual(verifyCompanionToken(secret, token, body), { ok: false, error });
  }
  const late = at(ACCEPTED_UNTIL_MS + 1000, () => verifyCompanionToken(secret, ACCEPTED, body));
  assert.deepEqual(late, { ok: false, error: "Token expired." });
  const respaced = Buffer.from(body.replace(",", ", "));
  const other = at(ACCEPTED_UNTIL_MS, () => verifyCompanionToken(secret, ACCEPTED, respaced));
  assert.deepEqual(other, { ok: false, error: "Token does not match request body." });
  assert.equal(verifyCompanionToken("", ACCEPTED, body).ok, false);
});
