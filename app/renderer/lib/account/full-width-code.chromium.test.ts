/*
 * Types a six-digit code into the email sign-in form through the browser's DevTools protocol, once
 * in full-width and once in Arabic-Indic digits. Both API calls are stubs that succeed, and the
 * test passes when verify receives the same code in ASCII digits.
 */
import { expect, test, vi } from "vitest";
import { cdp } from "vitest/browser";
import { createEmailSignIn } from "./email-sign-in.ts";

test.each(["１２３４５６", "١٢٣٤٥٦"])("the code can be typed as %s", async (digits) => {
  document.body.replaceChildren();
  const verify = vi.fn(async (_address: string, _code: string) => ({ ok: true }));
  const api = { start: async () => ({ ok: true }), verify };
  document.body.append(createEmailSignIn({ doc: document, idPrefix: "c", api }).el);
  document.getElementById("c-email-send")?.click();
  // Polling gives the form time to show the code field after the click.
  const field = await vi.waitUntil(() => document.getElementById("c-otp"));
  field.focus();
  const keyboard = cdp() as unknown as { send(method: string, what: object): Promise<unknown> };
  // An input method shows each digit before it is confirmed.
  for (let end = 1; end <= digits.length; end++) {
    const composed = { text: digits.slice(0, end), selectionStart: end, selectionEnd: end };
    await keyboard.send("Input.imeSetComposition", composed);
  }
  await keyboard.send("Input.insertText", { text: digits });
  await vi.waitFor(() => expect(verify).toHaveBeenCalledWith("", "123456"));
});
