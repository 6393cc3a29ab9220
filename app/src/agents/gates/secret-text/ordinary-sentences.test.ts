/*
 * Sentences that mention a password, key or code, some with a colon or a quoted phrase after it,
 * must come back from redactSecrets unchanged, character for character.
 */
import { expect, test } from "vitest";
import { redactSecrets } from "./index.ts";

test.each([
  "The Wi-Fi password is in Keychain: search for the network’s name.",
  "The API key is for testing: don’t ship it.",
  "A good password is long: three random words work well.",
  "Your password and/or user name is wrong.",
  'The Wi-Fi password is on the back of the router, next to "WPA-Key".',
  "In 1998, the code was rewritten.",
  'He got life without parole "because of the severity".',
])("a sentence that holds no secret keeps its words: %s", (text) => {
  expect(redactSecrets(text)).toBe(text);
});
