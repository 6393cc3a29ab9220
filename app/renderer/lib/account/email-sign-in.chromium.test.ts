import { expect, test, vi } from "vitest";
import { page as browser, userEvent, cdp } from "vitest/browser";
import { createEmailSignIn } from "./email-sign-in.ts";

test("after a press on Send code, the code can be typed at once", async () => {
  const answer = async () => ({ ok: true });
  const api = { start: answer, verify: answer };
  const form = createEmailSignIn({ doc: document, idPrefix: "a", api });
  document.body.append(form.el);
  const send = document.getElementById("a-email-send");
  send?.focus();
  send?.click();
  await vi.waitFor(() => expect(document.activeElement?.id).toBe("a-otp"));
});

test("typing another address replaces the one from before, and a click can still correct it", async () => {
  const answer = async () => ({ ok: true });
  const form = createEmailSignIn({
    doc: document,
    idPrefix: "b",
    api: { start: answer, verify: answer },
  });
  document.body.append(form.el);
  const field = browser.elementLocator(form.el).getByRole("textbox");
  form.state.address = "ada@example.com";
  form.reset();
  await field.click();
  await userEvent.keyboard("bea@example.com");
  await expect.element(field).toHaveValue("bea@example.com");

  form.reset();
  await field.click();
  await field.click();
  await userEvent.keyboard("{End}.au");
  await expect.element(field).toHaveValue("ada@example.com.au");
});

test.each(["１２３４５６", "١٢٣٤٥٦"])("the code can be typed as %s", async (digits) => {
  document.body.replaceChildren();
  const verify = vi.fn(async (_address: string, _code: string) => ({ ok: true }));
  const api = { start: async () => ({ ok: true }), verify };
  document.body.append(createEmailSignIn({ doc: document, idPrefix: "c", api }).el);
  document.getElementById("c-email-send")?.click();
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

test("after a wrong code, the right one can be typed at once", async () => {
  document.body.replaceChildren();
  const verify = vi.fn(async (_address: string, code: string) =>
    code === "482913" ? { ok: true } : { ok: false, error: "invalid_code" },
  );
  const api = { start: async () => ({ ok: true }), verify };
  document.body.append(createEmailSignIn({ doc: document, idPrefix: "d", api }).el);
  document.getElementById("d-email-send")?.click();
  const field = await vi.waitUntil(() => document.getElementById("d-otp"));
  field.focus();
  await userEvent.keyboard("482931");
  await vi.waitFor(() => expect(field.getAttribute("aria-invalid")).toBe("true"));
  await userEvent.keyboard("482913");
  await vi.waitFor(() => expect(verify).toHaveBeenLastCalledWith("", "482913"));
});
