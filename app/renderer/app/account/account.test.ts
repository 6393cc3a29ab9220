/*
 * Drives the Account and Usage pages in a main window, with the fake `ov` answering for the main
 * process. A test sets what `ov` will answer, presses a button or pushes an event, and then checks
 * what the user would see: the visible rows, the messages, the focus or the scroll position.
 * `pageState`, the commit queue and the fakes are shared by all tests, so `beforeEach` resets the
 * account and its answer, and tests that queue text discard it themselves.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { AccountStatus, SignInAnswer } from "#bridge/types/account.ts";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { UsageView } from "#page/lib/account/usage-view/index.ts";
import { byId, field, rowOf } from "../elements.ts";
import { startTypedAnswers } from "../listeners/typed-answer.ts";
import { setListening } from "../listening/index.ts";
import { pageState } from "../page-state.ts";
import { discardCommits, queueCommit } from "../saving/index.ts";
import { readSettingsAgain } from "../settings-pages/fill.ts";
import { showSettingsPage } from "../settings-window/pages.ts";
import { startAccount } from "./index.ts";
import { refreshAccount } from "./page.ts";

/**
 * ADA and BEA differ in `canDelete` as well as in address: the delete row shows for ADA and not
 * for BEA, which tells the two apart by rows alone.
 */
const ADA: AccountStatus = { signedIn: true, email: "ada@ottervale.example", canDelete: true };
const BEA: AccountStatus = { signedIn: true, email: "bea@ottervale.example" };
const NOBODY: AccountStatus = { signedIn: false };
/**
 * `shownRows` filters this list, so expected rows must be written in this order, whatever their
 * order on the page.
 */
const ROWS = ["signed-out", "email-row", "pending", "signed-in", "delete-row"];

/**
 * Calls that tests count or answer differently are `vi.fn`; the rest are plain functions with one
 * fixed answer.
 */
const ov = {
  authStatus: vi.fn(async () => NOBODY),
  authUsage: vi.fn(async (): Promise<object> => ({ ok: true, credits: { limit: 100, used: 10 } })),
  authSignIn: vi.fn(async (): Promise<SignInAnswer> => ({ ok: true, email: null })),
  authCancelSignIn: vi.fn(async () => {}),
  authEmailStart: async () => ({ ok: true }),
  authEmailVerify: async () => ({ ok: true, email: ADA.email }),
  authSignOut: vi.fn(async (): Promise<object> => ({ ok: true })),
  lastWords: vi.fn(async () => true),
  authDeleteAccount: vi.fn(async (): Promise<object> => ({ ok: true })),
  // Saving always fails, so text queued with `queueCommit` stays unsaved. The tests about losing
  // text on sign-out depend on that.
  settingsSet: async () => Promise.reject(new Error("disk full")),
  settingsGet: async () => Promise.reject(new Error("not read here")),
  modelsCatalogue: async () => ({}),
  vaultKeptRow: async () => null,
  askBoxShown: () => {},
};

const shownRows = () => ROWS.filter((row) => !byId(`managed-${row}`).hidden);
const press = (id: string) => byId(id).click();
/**
 * Joins the status line and the notice, so a test needn't know which one carries a message. An
 * empty result means that both are silent.
 */
const says = () => [byId("set-status").textContent, byId("notice").textContent.trim()].join("");

// The window must be open before `startAccount`, which looks up its elements. `clearAllMocks`
// forgets calls but keeps answers set with `mockResolvedValue`, so `authStatus` is put back to
// NOBODY by hand.
beforeEach(async () => {
  vi.clearAllMocks();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  openMainWindow({ ov });
  pageState.auth = null;
  ov.authStatus.mockResolvedValue(NOBODY);
  startAccount();
  showSettingsPage("profile");
});

/**
 * Sets a standing answer, not a single one, so every later read agrees with it. With NOBODY it
 * serves as a sign-out that happened elsewhere.
 */
async function signedInAs(auth: AccountStatus): Promise<void> {
  ov.authStatus.mockResolvedValue(auth);
  await refreshAccount();
}

// Starts a second time so that the first read finds ADA. The footer is still empty right after the
// start, which shows that the name comes from that read.
test("knows who is signed in before the window first opens, and asks for no usage until then", async () => {
  ov.authStatus.mockResolvedValueOnce(ADA);
  pageState.auth = null;
  startAccount();
  expect(byId("set-foot-name").textContent).toBe("");
  await vi.waitFor(() => expect(byId("set-foot-name").textContent).toBe(ADA.email));
  expect(ov.authUsage).not.toHaveBeenCalled();
});

test("the page leads with signing in, and with the profile once that is done", async () => {
  // The id of the element just below the account row. It checks the order of the page, which
  // `shownRows` can't tell.
  const leads = () => byId("acct-row").nextElementSibling?.id;
  expect([shownRows(), leads()]).toEqual([["signed-out", "email-row"], "profile-row"]);
  await signedInAs(ADA);
  expect([shownRows(), leads()]).toEqual([["signed-in", "delete-row"], "vault-kept-row"]);
  expect(byId("managed-email").textContent).toBe(ADA.email);
  await signedInAs(BEA);
  expect(shownRows()).toEqual(["signed-in"]);
  await signedInAs(NOBODY);
  expect([shownRows(), leads()]).toEqual([["signed-out", "email-row"], "profile-row"]);
});

test("Delete account appears on the first visit, although only the usage tells that it is offered", async () => {
  ov.authStatus.mockResolvedValue(BEA);
  // `canDelete` becomes true only while the usage is being fetched. The delete row can therefore
  // appear only if the status is read again after the usage has answered.
  ov.authUsage.mockImplementationOnce(async () => {
    ov.authStatus.mockResolvedValue({ ...BEA, canDelete: true });
    return { ok: true };
  });
  await refreshAccount();
  expect(shownRows()).toEqual(["signed-in", "delete-row"]);
});

test("the page begins at its top when its order changes, and no other page moves", async () => {
  const scrolledTo = async (auth: AccountStatus) => {
    byId("set-body").scrollTop = 240;
    await signedInAs(auth);
    return byId("set-body").scrollTop;
  };
  // Each step starts from 240. Nobody to ADA changes the order, so the page goes to 0; ADA to BEA
  // keeps it, so 240 stays; BEA to nobody changes it again. On the General page even a change of
  // order leaves 240.
  expect([await scrolledTo(ADA), await scrolledTo(BEA), await scrolledTo(NOBODY)]).toEqual([
    0, 240, 0,
  ]);
  showSettingsPage("general");
  expect(await scrolledTo(ADA)).toBe(240);
});

test("of two reads, the later one is shown, and no account sees another's usage", async () => {
  await signedInAs(ADA);
  expect(byId("usage-root").dataset["state"]).toBe("ready");
  let answerFirst: (it: AccountStatus) => void = () => {};
  // Holds the first read open. BEA's read then starts and finishes, and only afterwards is the
  // first one answered with ADA, which must change nothing.
  ov.authStatus.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)));
  const first = refreshAccount();
  // Looks at the page at the moment BEA's usage is requested: ADA's "ready" must already have
  // given way to "loading". The error then leaves BEA with "error", not with ADA's figures.
  ov.authUsage.mockImplementationOnce(async () => {
    expect(byId("usage-root").dataset["state"]).toBe("loading");
    throw new Error("offline");
  });
  await signedInAs(BEA);
  answerFirst(ADA);
  await first;
  expect([pageState.auth, byId("usage-root").dataset["state"]]).toEqual([BEA, "error"]);
});

test("usage that cannot be drawn is reported, and the rest of the page is shown", async () => {
  vi.spyOn(UsageView, "render").mockImplementation(() => {
    throw new Error("bad date");
  });
  await signedInAs(ADA);
  // Restored by hand, because the `clearAllMocks` in `beforeEach` doesn't undo a spy's
  // implementation.
  vi.mocked(UsageView.render).mockRestore();
  expect(shownRows()).toEqual(["signed-in", "delete-row"]);
  expect(says()).toBe("Couldn’t show your usage (bad date).");
});

test.each([
  { name: "Cancel", button: "managed-cancel" },
  { name: "asking to sign in once more", button: "usage-sign-in" },
])("a browser sign-in shows its code, and $name ends it without a word", async ({ button }) => {
  // Keeps the sign-in unanswered, so the pending state can be examined for as long as the test
  // needs.
  let answer: (it: SignInAnswer) => void = () => {};
  ov.authSignIn.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  press("managed-sign-in");
  push("auth:pending", { confirmCode: "K7QX" });
  expect([shownRows(), byId("auth-code").textContent]).toEqual([["pending"], "K7QX"]);
  expect(document.activeElement?.id).toBe("managed-cancel");
  // `detail` counts clicks in quick succession. If a count of 2 were obeyed, double-clicking Sign
  // in would cancel the sign-in that it had just begun.
  byId("managed-cancel").dispatchEvent(new MouseEvent("click", { detail: 2 })); // the rest of a double-click
  expect(ov.authCancelSignIn).not.toHaveBeenCalled();
  press(button);
  expect(ov.authCancelSignIn).toHaveBeenCalledOnce();
  // Pressing the button only asks for the cancellation. The rows go back when the sign-in itself
  // is answered.
  answer({ ok: false, error: "sign_in_cancelled" });
  await vi.waitFor(() => expect(shownRows()).toEqual(["signed-out", "email-row"]));
  expect([byId("auth-code").textContent, says()]).toEqual(["", ""]);
  expect(document.activeElement?.id).toBe("managed-sign-in");
});

// `settingsGet` rejects by default here. The row of a setting stays inert without its value, but
// the two sign-in rows need no setting and must not be blocked along with it.
test("settings that cannot be read leave both ways to sign in usable", async () => {
  await readSettingsAgain();
  const inert = ["resume", "account-email", "managed-sign-in"].map((id) => rowOf(id).inert);
  expect(inert).toEqual([true, false, false]);
});

test("a refused sign-in stays on the page until the user leaves it", async () => {
  // The refusal replaces this line's text, so the usual wording is kept beforehand, to compare
  // with after leaving the page.
  const line = byId("managed-signed-out-line");
  const usual = line.textContent;
  ov.authSignIn.mockResolvedValueOnce({ ok: false, error: "sign_in_timeout" });
  press("managed-sign-in");
  await vi.waitFor(() => expect(line.textContent).toContain("timed out"));
  showSettingsPage("general");
  expect(line.textContent).toBe(usual);
});

test("a request to sign in goes once that is done", async () => {
  // This settings read never settles. The request must disappear because the sign-in succeeded,
  // without waiting for the settings.
  vi.spyOn(ov, "settingsGet").mockReturnValueOnce(new Promise(() => {}));
  startTypedAnswers();
  push("answer:error", { message: "Sign in to talk to Moxel.", action: "sign-in" });
  expect(says()).toContain("Sign in to talk to Moxel.");
  press("managed-sign-in");
  await vi.waitFor(() => expect(says()).not.toContain("Sign in to talk"));
});

// Signing in removes the code field that has the focus. The focus must land on the signed-in
// block, not on a button in it, or a Return still on its way would press that button.
test("the Return after a typed code doesn't press Sign Out", async () => {
  press("account-email-send");
  await vi.waitFor(() => expect(byId("account-otp")).toBeTruthy());
  byId("account-otp").focus();
  await signedInAs(ADA);
  expect(document.activeElement?.id).toBe("managed-signed-in");
});

// Leaves three traces first: a browser sign-in that timed out, and a "We sent" line in each of the
// two email forms. Only the account form is then completed, so the other two ways are given up
// halfway.
test("after a sign-out, nothing is left of a way in that was given up for another", async () => {
  const usual = byId("managed-signed-out-line").textContent;
  const fill = (id: string, text: string) => Object.assign(byId(id), { value: text });
  ov.authSignIn.mockResolvedValueOnce({ ok: false, error: "sign_in_timeout" });
  press("managed-sign-in");
  await vi.waitFor(() => expect(byId("managed-signed-out").textContent).toContain("timed out"));
  for (const form of ["account", "usage"]) {
    fill(`${form}-email`, "ada@ottervale.example");
    press(`${form}-email-send`);
    await vi.waitFor(() => expect(byId(`${form}-otp`)).toBeTruthy());
  }
  // Set before the code is verified, so that the read following the verification already finds
  // ADA.
  ov.authStatus.mockResolvedValue(ADA);
  fill("account-otp", "123456");
  press("account-email-verify");
  await vi.waitFor(() => expect(shownRows()).toContain("signed-in"));
  await signedInAs(NOBODY);
  expect(byId("managed-signed-out-line").textContent).toBe(usual);
  expect(byId("managed-email-form").textContent).not.toContain("We sent");
  expect(byId("usage-email-form").textContent).not.toContain("We sent");
});

// A null `answer` makes the call reject. An empty `told` means that nothing may be said, as for
// "busy", where the deletion's own cards are already on screen.
test.each([
  { button: "sign-out", answer: { ok: false, error: "notes_running" }, told: "Stop taking notes" },
  { button: "sign-out", answer: null, told: "Couldn’t sign you out" },
  { button: "delete", answer: { ok: false, reason: "busy" }, told: "" },
  { button: "delete", answer: { ok: false, reason: "signed-out" }, told: "Sign in first" },
  { button: "delete", answer: { ok: false, reason: "notes_running" }, told: "Stop taking notes" },
  { button: "delete", answer: null, told: "Couldn’t start deleting" },
])("$button answered by $answer", async ({ button, answer, told }) => {
  await signedInAs(ADA);
  const call = button === "delete" ? ov.authDeleteAccount : ov.authSignOut;
  if (answer) call.mockResolvedValueOnce(answer);
  else call.mockRejectedValueOnce(new Error("gone"));
  press(`managed-${button}`);
  await vi.waitFor(() => expect(call).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(says()).toContain(told));
  expect(shownRows()).toContain("signed-in");
  // `toContain("")` passes for any text, so the silent case needs this exact check.
  if (!told) expect(says()).toBe("");
  // Only the "Stop taking notes" cases continue. Their message must go by itself once note-taking
  // ends, as its advice no longer applies.
  if (!told.includes("notes")) return;
  setListening(false);
  expect(says()).toBe("");
});

test("what was typed but never sent or added goes with the account, and stays when one signs in", async () => {
  const drafts = ["ask", "skill-text", "vocab-add-input", "snippet-trigger", "snippet-expansion"];
  const left = () => drafts.filter((id) => field(id).value !== "");
  for (const id of drafts) field(id).value = "Confidential";
  // The drafts' fate depends on `pageState.auth` when the event arrives. At epoch 1 nobody is
  // signed in and the text stays; at epoch 2 ADA still is, and it is cleared.
  push("auth:changed", { epoch: 1 });
  expect(left()).toEqual(drafts);
  await signedInAs(ADA);
  push("auth:changed", { epoch: 2 });
  expect(left()).toEqual([]);
});

test.each([
  { what: "text that cannot be saved", wait: () => queueCommit("resume") },
  {
    what: "notes that still wait for the network",
    // Only the first question is answered with false; later ones get the usual true.
    wait: () => void ov.lastWords.mockResolvedValueOnce(false),
  },
])("a sign-out leaves $what behind only if the user insists", async ({ wait }) => {
  await signedInAs(ADA);
  wait();
  press("managed-sign-out");
  await vi.waitFor(() => expect(says()).toContain("would be lost"));
  expect(ov.authSignOut).not.toHaveBeenCalled();
  // The notice's button is how the user insists. Until it is pressed, `authSignOut` must not have
  // been called.
  byId("notice").querySelector<HTMLElement>(".ot-btn")?.click();
  await vi.waitFor(() => expect(ov.authSignOut).toHaveBeenCalledOnce());
  // The queue belongs to a module, not to the window, so text left in it would reach the next
  // test.
  discardCommits();
});

test("the question about unsaved text goes with the account", async () => {
  await signedInAs(ADA);
  // Settings never finish loading here, so the question has to go without the help of a settings
  // read.
  vi.spyOn(ov, "settingsGet").mockReturnValue(new Promise(() => {}));
  queueCommit("resume");
  press("managed-sign-out");
  await vi.waitFor(() => expect(says()).toContain("would be lost"));
  discardCommits(); // as if it had been saved meanwhile
  // With nothing left to lose, the second press signs out without asking, and the question from
  // the first press must not outlast the account.
  press("managed-sign-out");
  await vi.waitFor(() => expect(byId("notice").hidden).toBe(true));
});
