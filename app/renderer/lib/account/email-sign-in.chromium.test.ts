import { expect, test, vi } from "vitest";
import { page as browser, userEvent } from "vitest/browser";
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
