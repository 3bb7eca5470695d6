/** What Zano's wallet program accepts as the password of a new wallet; a restored one may have any. */
export const NEW_PASSWORD = /^[A-Za-z0-9~!?#$%^&*_+|{}[\]()<>:;\-=/.@"',]*$/;

/** A letter with separate accents counts as one character. */
const CHARACTER = /\P{M}\p{M}*|\p{M}/gsu;

/** Returns why a new Zano wallet can't have this password, or "". `name` begins the sentence. */
export function findZanoPasswordProblem(name: string, password: string): string {
  const refused = password.match(CHARACTER)?.find((character) => !NEW_PASSWORD.test(character));
  return refused ? `${name} can't contain ${describe(refused)}.` : "";
}

/** Among the dots of a password field, the user sees neither a space nor a wrong letter. */
function describe(character: string): string {
  if (/^\p{White_Space}/u.test(character)) return "spaces";
  if (/^\p{C}/u.test(character)) return "invisible characters";
  return `the ${/^\p{L}/u.test(character) ? "letter" : "character"} ${character}`;
}
