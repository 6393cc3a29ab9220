import { expect, test } from "vitest";
import { saysSecret } from "./said-secret.ts";

test.each([
  { words: "The PIN is 4 8 2 1", secret: true },
  { words: "my pin code is four eight two one", secret: true },
  { words: "the code is 774 201", secret: true },
  { words: "the wifi password is bluecheese7", secret: true },
  { words: "type two two two into the cell", secret: false },
  { words: "how do I reset my password?", secret: false },
  { words: "call 020 7946 0958", secret: false },
])("$words: $secret", ({ words, secret }) => {
  expect(saysSecret(words)).toBe(secret);
});
