import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { createEmailSignIn } from "./email-sign-in.ts";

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
