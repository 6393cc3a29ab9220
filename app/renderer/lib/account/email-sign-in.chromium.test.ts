import { expect, test, vi } from "vitest";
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
