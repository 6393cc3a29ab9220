/**
 * NAME     gates.bench: what the agent's gates cost on texts made to be slow
 * PURPOSE  pages and models write what the gates read; ten times the text must cost about ten times as much, no more
 * SCOPE    npx vitest bench --project node dev/bench/gates
 */
import { bench, describe } from "vitest";
import {
  createSecretStream,
  namedSecretIn,
  redactSecrets,
  secretText,
} from "#main/agents/gates/secret-text/index.ts";

const HOSTILE: Record<string, string> = {
  digits: "1 ",
  "card-like groups": "4111 1111 1111 1112 ",
  letters: "passwort",
  "names of secrets": "password code pin otp ",
  "names and their verbs": "the code that is is is is is ",
  "halves of keys": "sk-live-eyJ.SG.-----BEGIN ",
  quotes: "password: \"'`“",
  "wallet words": "recovery phrase: apple river stone ",
};

for (const [name, piece] of Object.entries(HOSTILE)) {
  describe(`secrets in ${name}`, () => {
    for (const size of [10_000, 100_000]) {
      const text = piece.repeat(size / piece.length);
      bench(`${size / 1000} KB`, () => {
        secretText(text);
        namedSecretIn(text);
        redactSecrets(text);
      });
    }
  });
}

describe("a reply of one endless sentence, token by token", () => {
  for (const size of [10_000, 100_000]) {
    bench(`${size / 1000} KB`, () => {
      const stream = createSecretStream();
      for (let at = 0; at < size; at += 4) stream.push(at % 64 ? " abc" : "code");
      stream.flush();
    });
  }
});
