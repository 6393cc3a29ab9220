import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page as browser, userEvent } from "vitest/browser";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/lib/account/email-sign-in.css";
import "#page/lib/first-run/guide/guide.css";
import "./first-run.css";
import { FirstRunResume } from "#page/lib/first-run/resume.ts";
import { adoptSettings } from "../appearance.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { flushCommits } from "../saving/index.ts";
import { startFirstRun } from "./index.ts";
import { fr, FR_STEPS, type StepName } from "./state.ts";
import { frPaint } from "./steps.ts";

const STORED = {
  provider: "managed",
  moxelSkin: "coral",
  account: {},
  onboardingDone: false,
  accountEpoch: 1,
};
/** Answers whether the service is offered here, long after setup began without knowing. */
let answerAvailability = (_answer: { available: boolean }) => {};
const availability = new Promise<object>((resolve) => (answerAvailability = resolve));
const ov = {
  settingsGet: vi.fn(async () => STORED),
  settingsSet: vi.fn(async (patch: object, _epoch?: number) => ({ ...STORED, ...patch })),
  authAvailability: () => availability,
  authStatus: async () => ({ signedIn: false }),
  authEmailStart: async () => ({ ok: true }),
  requestFocus: async () => {},
  authSignIn: vi.fn(async (): Promise<object> => ({ ok: false, error: "sign_in_cancelled" })),
  updateRunRequired: vi.fn(async () => ({ ok: true, step: "download" })),
  authUpdateEmails: vi.fn(() => new Promise(() => {})), // a service that is slow
  hostLoginItem: async () => null,
  permStatus: async () => ({
    microphone: "granted",
    screen: "granted",
    accessibility: "granted",
  }),
  onboardingPainted: vi.fn(),
  onboardingArmKeys: async () => ({ ok: true, tapAlive: true, accessibilityTrusted: true }),
  onboardingDrawDemo: async () => ({ ok: true }),
  onboardingFinish: vi.fn(async (): Promise<object> => ({ ok: true, home: "notch" })),
  releaseFocus: async () => {},
  quit: vi.fn(),
};

const title = () => byId("fr-title").textContent;
const next = () => byId("fr-next");
async function openAt(step: StepName): Promise<void> {
  fr.step = FR_STEPS.indexOf(step);
  frPaint();
  await vi.waitFor(() => expect(byId("firstrun").hidden).toBe(false));
}

beforeAll(async () => {
  openMainWindow({ ov });
  Object.assign(pageState, { settings: STORED });
  startFirstRun();
  await vi.waitFor(() => expect(ov.onboardingPainted).toHaveBeenCalledOnce());
});
beforeEach(() => vi.clearAllMocks());

test("a build that is too old for the browser sign-in can be updated from its refusal", async () => {
  ov.authSignIn.mockResolvedValueOnce({ ok: false, error: "client_update_required" });
  await openAt("answers");
  byId("fr-sign-in").click();
  const says = (words: string) =>
    vi.waitFor(() => expect(byId("fr-err").textContent).toContain(words));
  const press = () => byId("fr-err").querySelector("button")?.click();
  await says("Update Ottervale to sign in.");
  press();
  await says("on its way");
  push("update:state", { status: "ready" });
  await says("Restart now");
  press();
  expect(ov.updateRunRequired).toHaveBeenCalledTimes(2);
});

test("who goes back after asking for a code can still type it", async () => {
  await openAt("answers");
  field("fr-email").value = "ada@ottervale.example";
  byId("fr-email-send").click();
  await vi.waitFor(() => expect(field("fr-otp")).toBeTruthy());
  byId("fr-back").click();
  await vi.waitFor(() => expect(title()).toBe("Meet Moxel"));
  next().click();
  await vi.waitFor(() => expect(title()).toBe("Create your account"));
  expect(document.activeElement?.id).toBe("fr-otp");
  expect(byId("fr-sign-in").hidden).toBe(true);
  byId("fr-email-other").click();
});

test("a sign-in that is answered after the user went back counts, but moves nothing", async () => {
  let answer: (reply: object) => void = () => {};
  ov.authSignIn.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  await openAt("answers");
  byId("fr-slot").querySelector<HTMLElement>('[role="switch"]')?.click();
  byId("fr-sign-in").click();
  byId("fr-back").click();
  answer({ ok: true, email: "ada@ottervale.example" });
  await vi.waitFor(() => expect(ov.authUpdateEmails.mock.calls).toEqual([[false]]));
  expect([title(), ov.settingsGet.mock.calls.length]).toEqual(["Meet Moxel", 1]);
});

test("a double-click on Continue or Back moves one step, so that no step goes by unseen", async () => {
  await openAt("permissions");
  await userEvent.dblClick(next());
  await vi.waitFor(() => expect(title()).toBe("Your keys"));
  await openAt("consent");
  await userEvent.dblClick(byId("fr-back"));
  await vi.waitFor(() => expect(title()).toBe("Your keys"));
});

test("a Return after the last digit of the code doesn't pass over the name", async () => {
  await openAt("about");
  field("fr-name").focus();
  await userEvent.keyboard("{Enter}");
  await userEvent.keyboard("Eve{Enter}");
  await vi.waitFor(() => expect(title()).toBe("Three permissions"));
  expect(ov.settingsSet).toHaveBeenCalledWith({ userName: "Eve" }, STORED.accountEpoch);
});

test("a name is kept when the user goes back or quits, but not when they skip the step", async () => {
  const type = (name: string) => (field("fr-name").value = name);
  await openAt("about");
  type("Ada");
  byId("fr-back").click();
  await vi.waitFor(() => expect(title()).toBe("Create your account"));
  await openAt("about");
  expect(field("fr-name").value).toBe("Ada");
  type("Ada L.");
  await flushCommits();
  type("Somebody");
  byId("fr-skip").click();
  expect(ov.settingsSet.mock.calls).toMatchObject([
    [{ userName: "Ada" }, STORED.accountEpoch],
    [{ userName: "Ada L." }, STORED.accountEpoch],
  ]);
});

test("fields that were shown before the account's preferences arrived don't blank them", async () => {
  const arrive = (account: object) =>
    adoptSettings({ ...STORED, ...account } as Parameters<typeof adoptSettings>[0]);
  arrive({ userName: "", sttLanguage: "auto" });
  await openAt("about");
  arrive({ userName: "Ada", account: { role: "Engineer" }, sttLanguage: "de" });
  field("fr-role").value = "Designer";
  next().click();
  await vi.waitFor(() => expect(title()).toBe("Three permissions"));
  expect(ov.settingsSet.mock.calls).toEqual([
    [{ account: { role: "Designer" } }, STORED.accountEpoch],
  ]);
});

test("Escape skips the step, but not while a name is being composed", async () => {
  const press = (isComposing: boolean) =>
    field("fr-name").dispatchEvent(
      new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true, isComposing }),
    );
  await openAt("about");
  press(true);
  expect(title()).toBe("About you");
  press(false);
  expect(title()).toBe("Three permissions");
});

test.each(FR_STEPS)(
  'in the smallest window, the way on from "%s" shows without scrolling',
  async (step) => {
    await browser.viewport(760, 520);
    await openAt(step);
    const pane = next().closest("form")?.getBoundingClientRect();
    expect(next().getBoundingClientRect().bottom).toBeLessThanOrEqual(pane?.bottom ?? 0);
  },
);

test("what is allowed already is never offered, nor thanked for", async () => {
  await browser.viewport(1200, 800);
  await openAt("permissions");
  const buttons = [...byId("fr-slot").querySelectorAll<HTMLElement>(".fr-pill")];
  expect(buttons.filter(({ hidden }) => !hidden)).toEqual([]);
  expect(fr.guide?.el.textContent).toContain("All set. Press Continue.");
  expect(byId("fr-skip").hidden).toBe(true);
});

test("the keys can be skipped until each chord was held", async () => {
  await openAt("keys");
  const canSkip = ["talk", "mark", "dictation"].map((kind) => {
    const isOffered = !byId("fr-skip").hidden;
    push("onboarding:chord", { kind });
    return isOffered;
  });
  expect([...canSkip, !byId("fr-skip").hidden]).toEqual([true, true, true, false]);
});

test("the guide stays away while Moxel is drawn on the screen", async () => {
  const guide = () => fr.guide?.el.dataset["state"];
  await browser.viewport(1200, 800); // a narrower window has no room for the guide
  await openAt("done");
  expect(guide()).toBe("on");
  byId("fr-slot").querySelector<HTMLElement>(".fr-demo")?.click();
  expect(guide()).toBe("resting");
  push("onboarding:demo-cleared");
  await vi.waitFor(() => expect(guide()).toBe("on"));
});

test("a failed finish can be tried again, and only then forgets the step", async () => {
  await openAt("done");
  ov.onboardingFinish.mockResolvedValueOnce({ ok: false, reason: "busy" });
  next().click();
  await vi.waitFor(() => expect(next().textContent).toBe("Finish"));
  expect(byId("fr-err").textContent).toBe("Setup couldn’t finish. Try again.");
  expect(FirstRunResume.saved(localStorage, Date.now())).toBe("done");
  next().click();
  await vi.waitFor(() => expect(byId("firstrun").hidden).toBe(true));
  expect(FirstRunResume.saved(localStorage, Date.now())).toBeNull();
  byId("firstrun").hidden = false;
});

test("a refusal for the country replaces the step, and nothing is painted over it", async () => {
  await openAt("about");
  push("auth:region-held");
  push("auth:changed");
  byId("fr-skip").click();
  expect([title(), next().textContent]).toEqual([
    "Ottervale isn’t available in your country yet.",
    "Quit Ottervale",
  ]);
  next().click();
  expect(ov.quit).toHaveBeenCalledOnce();
  expect(ov.settingsSet).not.toHaveBeenCalled();
});

test("a refusal that comes after setup has begun ends it, too", async () => {
  fr.held = false;
  await openAt("about");
  expect(title()).toBe("About you");
  answerAvailability({ available: false });
  await vi.waitFor(() => expect(title()).toContain("isn’t available in your country yet"));
});
