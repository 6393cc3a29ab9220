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
  { words: "How do I reset my password on https://accounts.example.com?", secret: false },
  {
    words: "Join https://us02web.zoom.us/j/84512345678?pwd=aBcXYZ123aBcXYZ123aBcXYZ",
    secret: false,
  },
  { words: "What does password: z.string().min(8) do?", secret: false },
  { words: 'Why is this field empty? <input type="password" name="password">', secret: false },
  { words: "What’s wrong with password = input('Password: ')?", secret: false },
  { words: "Call +49 176 04069006", secret: false },
  { words: "Find the book with the ISBN 978-1-910267-05-9", secret: false },
  { words: "The PIN for my SIM is blocked", secret: false },
  {
    words: "When using password authentication (or a password (encrypted)), where is it?",
    secret: false,
  },
  { words: "log in at https://ada:hunter2@files.example.com", secret: true },
  { words: "log in with password=hunter2", secret: true },
])("$words: $secret", ({ words, secret }) => {
  expect(saysSecret(words)).toBe(secret);
});
