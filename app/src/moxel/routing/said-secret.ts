/**
 * NAME     said-secret: whether the user's words hold a password, a code or a card number
 * PURPOSE  Such words reach no language model, however the recogniser wrote the digits.
 * SCOPE    saysSecret, for spoken and typed turns
 */
import { askSecret } from "#main/agents/gates/needs-you/index.ts";
import { namedSecretIn } from "#main/agents/gates/secret-text/index.ts";

const DIGITS = "zero one two three four five six seven eight nine".split(" ");
const DIGIT = `(?:\\d|oh|${DIGITS.join("|")})`;
const SPELT_NUMBER_RE = new RegExp(`(?<![\\w.])${DIGIT}(?:[ -]${DIGIT}){2,}(?![\\w.]\\w)`, "gi");

export function saysSecret(words: string): boolean {
  const read = words.replace(SPELT_NUMBER_RE, inDigits);
  return askSecret(read).needsYou || namedSecretIn(read);
}

function inDigits(spelt: string): string {
  const said = spelt.toLowerCase().split(/[ -]/);
  return said
    .map((word) => (word === "oh" ? 0 : DIGITS.includes(word) ? DIGITS.indexOf(word) : word))
    .join("");
}
