// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  createEmailSignIn,
  FORM_CLASSES,
  RESEND_WAIT_S,
  type SignInReply,
} from "./email-sign-in.ts";
import { RegionHold } from "./region-hold.ts";
import { UsageView } from "./usage-view/index.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function mount(...replies: SignInReply[]) {
  const next = vi.fn<(...sent: string[]) => Promise<SignInReply>>(
    async () => replies.shift() ?? { ok: true },
  );
  const onSignedIn = vi.fn<() => void | Promise<void>>();
  const form = createEmailSignIn({
    doc: document,
    idPrefix: "t",
    classes: FORM_CLASSES,
    api: { start: next, verify: next },
    onSignedIn,
    fallback: (code) => code === "rate_limited",
    onFallback: () => {},
    setTimeout: (task, ms) => Number(setTimeout(task, ms)),
    clearTimeout,
  });
  const get = (id: string) => {
    const control = form.el.querySelector<HTMLInputElement>(`#t-${id}`);
    if (!control) throw new Error(`no ${id}`);
    return control;
  };
  const fire = async (id: string, type = "click") => {
    get(id).dispatchEvent(new Event(type));
    await vi.advanceTimersByTimeAsync(0);
  };
  get("email").value = "ada@example.com";
  return { form, next, onSignedIn, get, fire };
}

test("six digits sign in, after a refused code", async () => {
  const { form, next, onSignedIn, get, fire } = mount(
    { ok: true },
    { ok: false, error: "invalid_code" },
  );
  await Promise.all([fire("email-send"), fire("email-send")]);
  expect(next).toHaveBeenCalledTimes(1);
  expect(get("email-resend").textContent).toBe("Send again in 30 s");
  await fire("email-verify");
  expect(get("otp").getAttribute("aria-invalid")).toBe("true");
  get("otp").value = "12a 34567";
  await fire("otp", "input");
  expect(next).toHaveBeenLastCalledWith("ada@example.com", "123456");
  expect(onSignedIn).toHaveBeenCalledOnce();
  expect(form.state).toMatchObject({ sent: false, waitUntil: 0 });
});

test("a new code clears the mark that a refused one left on the field", async () => {
  const { get, fire } = mount({ ok: true }, { ok: false, error: "invalid_code" });
  await fire("email-send");
  await fire("email-verify");
  await vi.advanceTimersByTimeAsync(RESEND_WAIT_S * 1000);
  await fire("email-resend");
  expect(get("otp").getAttribute("aria-invalid")).not.toBe("true");
});

test("the code stays in view until the page has followed the sign-in", async () => {
  const { onSignedIn, next, get, fire } = mount();
  let follow = () => {};
  onSignedIn.mockReturnValue(new Promise((resolve) => (follow = resolve)));
  await fire("email-send");
  get("otp").value = "123456";
  await fire("otp", "input");
  await fire("email-verify");
  expect(next).toHaveBeenCalledTimes(2);
  expect(get("otp").value).toBe("123456");
  follow();
  await vi.advanceTimersByTimeAsync(0);
  expect(get("email").value).toBe("ada@example.com");
});

test.each([
  [null, "Send code"],
  [12.2, "Send again in 12 s"],
  [5000, "Send again in 599 s"],
])("another address keeps only the gateway's wait of %s", async (retryAfter, label) => {
  const refusal = { ok: false, error: "rate_limited", retryAfter };
  const { form, get, fire } = mount({ ok: true }, refusal, refusal);
  await fire("email-send");
  await fire("email-verify");
  await fire("email-verify");
  expect(form.el.querySelectorAll("#t-email-fallback")).toHaveLength(1);
  await fire("email-other");
  vi.advanceTimersByTime(1000);
  expect(get("email-send").textContent).toBe(label);
});

test("a reply after destroy starts no countdown", async () => {
  const { form, fire } = mount();
  const pending = fire("email-send");
  form.destroy();
  await pending;
  expect(form.state).toMatchObject({ sent: false, waitUntil: 0 });
});

const credits = { limit: 1000, used: 300, held: 50 };
const period = { start: "2025-10-16T07:00:00Z", end: "2025-11-16T08:00:00Z" };
test.each([
  [undefined, "loading", ""],
  [{ signedOut: true }, "signed-out", ""],
  [
    { ok: false, error: "busy", status: 503, requestId: "r1" },
    "error",
    "Try again later. Request ID r1",
  ],
  [{ ok: false, error: "busy" }, "error", "Check your connection"],
  [{ ok: true, period }, "ready", "Oct 16 to Nov 15 · Resets in 20 days"],
  [{ ok: true, period }, "ready", "Day 12of 31. Usage resets on Nov 16."],
  [{ ok: true, credits }, "ready", "350 of 1,000 used650"],
  [{ ok: true, credits: { ...credits, left: 600 } }, "ready", "400 of 1,000 used600"],
  [
    { ok: true, period, credits: { ...credits, left: 0, day: { limit: 5, used: 5 } } },
    "ready",
    "Your credits refill on Nov 16.",
  ],
  [
    { ok: true, credits: { ...credits, day: { limit: 5, used: 5 } } },
    "ready",
    "are paused until tomorrow.",
  ],
  [
    { ok: true, fair_use: { talk: "paused_today", aux: "paused_month" } },
    "ready",
    "Talk, Dictation and Notetaker paused",
  ],
])("usage answer %j paints %s", (result, state, text) => {
  const root = UsageView.createRoot(document);
  UsageView.render(root, result, document, {
    now: new Date("2025-10-28T06:30:00Z"),
    locale: "en-US",
    timeZone: "America/Los_Angeles",
  });
  expect(root.dataset["state"]).toBe(state);
  expect(root.textContent).toContain(text);
});

test("only a definite answer holds the region, and the held page replaces the step", () => {
  const answers = [null, { available: null }, { available: "false" }, { available: false }];
  expect(answers.map(RegionHold.isHeld)).toEqual([false, false, false, true]);
  const slot = document.createElement("div");
  slot.append("step");
  const { title, line } = RegionHold.paint(document, slot, { title: "big" });
  expect([...slot.childNodes]).toEqual([title, line]);
  expect([title.className, line.className]).toEqual(["big", "fr-sub"]);
});
