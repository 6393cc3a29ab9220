import { describe, expect, test } from "vitest";
import { typingNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { createSecretStream, redactSecrets } from "./index.ts";

describe.each([
  "You can reset your password at https://accounts.example.com/reset.",
  "Create an access token at https://github.com/settings/tokens, then copy it.",
  "Change the password at [your account](https://accounts.example.com/password).",
  "Here’s the plan: https://docs.google.com/document/d/1aBcD3fGhIjKlMnOpQrStUvWxYz0123456789abcdEF/edit.",
  "It’s at docs.google.com/document/d/1aBcD3fGhIjKlMnOpQrStUvWxYz0123456789abcdEF/edit.",
  "The drawing: https://www.figma.com/file/8kQm3ZtYx2LwRb7NvC1pDs/Home?node-id=1-2",
  "Join with https://us02web.zoom.us/j/84512345678?pwd=aBcXYZ123aBcXYZ123aBcXYZ.",
])("%s", (text) => {
  test("arrives as it was written", () => {
    expect(redactSecrets(text)).toBe(text);
  });
  test("also in pieces", () => {
    const stream = createSecretStream();
    const pieces = text.split("").map((piece) => stream.push(piece));
    expect(pieces.join("") + stream.flush()).toBe(text);
  });
  test("can be typed into a mail", () => {
    expect(typingNeedsYou({ text }).needsYou).toBe(false);
  });
});

test("a password inside an address stays hidden", () => {
  const text = "Use https://ada:hunter2@files.example.com/inbox.";
  expect(redactSecrets(text)).not.toContain("hunter2");
});
