/*
 * Checks the save queue from the outside: edits and clicks go in through the page's controls, and
 * the tests compare the patches that reach `settingsSet`, the stored values and the messages
 * shown. Time is moved by hand, so a pause can be crossed to the millisecond, while `holdNextSave`
 * keeps a save unanswered until its release is called. An `auth:changed` push with another epoch
 * is a change of account; the settings start at epoch 1.
 */
import { expect, test, vi } from "vitest";
import { push } from "#dev/test-kit/page/main-window.chromium.ts";
import {
  accept,
  edit,
  holdNextSave,
  isOn,
  main,
  notice,
  ov,
  sent,
  settle,
  STORED,
  useSettingsWindow,
} from "#dev/test-kit/page/settings-window.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import type { Patch } from "./patch.ts";
import { byId, field } from "../elements.ts";
import { COMMIT_DEBOUNCE_MS, flushCommits } from "./index.ts";
import { readSettingsAgain } from "../settings-pages/fill.ts";
import { showSettingsPage } from "../settings-window/pages.ts";

useSettingsWindow();

test("a field is saved after a pause, alone and trimmed, and shows Saved", async () => {
  // Changed without an input event, so this field is not pending and its text must stay out of the
  // patch.
  field("pf-company").value = "half-typed";
  edit("pf-first", "A");
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS - 1);
  // Restarts the pause: after the next step 399 + 399 ms have passed, yet this edit is only 399 ms
  // old.
  edit("pf-first", " Ann ");
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS - 1);
  expect(sent()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(sent()).toEqual([{ account: { firstName: "Ann" } }]);
  expect(byId("set-saved").textContent).toBe("Saved");
});

test("quick changes are sent in order, and an earlier answer does not undo a later change", async () => {
  const [first, second] = [holdNextSave(), holdNextSave()];
  byId("talk-enabled").click();
  byId("talk-enabled").click();
  await settle();
  expect(sent()).toEqual([{ talk: { enabled: false } }]);
  first();
  await settle();
  // The first answer still says false, but the second save is open, so `isBeingSaved` is true for
  // this switch.
  expect(isOn("talk-enabled")).toBe(true);
  second();
  await settle();
  expect(main.stored["talk"]).toEqual({ enabled: true });
});

test.each([
  { name: "refused", answer: { _rejected: ["talk"] }, says: "Hold to ask wasn’t saved." },
  { name: "dropped", answer: {}, says: "Hold to ask wasn’t saved." },
  { name: "lost", answer: null, says: "Couldn’t save that change. Try again." },
])("a switch whose save is $name goes back and says so", async ({ answer, says }) => {
  // The notice arrives while `talk` is in `keysInFlight`, so `refusalAlreadySaid` is true for it
  // and nothing is shown yet. The page speaks once the save itself is answered.
  ov.settingsSet.mockImplementationOnce(async () => {
    push("notice", { message: "Refused.", kind: "warning", rejected: ["talk"] });
    expect(notice()).toBe("");
    return answer ? { ...main.stored, ...answer } : Promise.reject(new Error("gone"));
  });
  byId("talk-enabled").click();
  await settle();
  expect([isOn("talk-enabled"), notice(), byId("set-saved").textContent]).toEqual([true, says, ""]);
});

test("text whose save fails stays in its field, and is saved when the window gets the focus again", async () => {
  // Two saves fail, each in its own way: an answer with `_writeError`, then a rejection. After
  // either, `keepUnsaved` makes the field pending again, where the next flush finds it.
  ov.settingsSet.mockImplementationOnce(async () => ({ ...main.stored, _writeError: "ENOSPC" }));
  ov.settingsSet.mockRejectedValueOnce(new Error("gone"));
  edit("resume", "Beekeeper");
  await flushCommits();
  push("prefs:changed");
  await settle();
  expect([field("resume").value, main.stored["resume"]]).toEqual(["Beekeeper", undefined]);
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect([field("resume").value, main.stored["resume"]]).toEqual(["Beekeeper", "Beekeeper"]);
});

test("a refused field costs no other one its save, and the notice stays until that field is saved", async () => {
  const refuse = async (patch: Patch) =>
    "role" in Object(patch["account"]) ? { ...main.stored, _rejected: ["account"] } : accept(patch);
  ov.settingsSet.mockImplementation(refuse);
  edit("pf-role", "Chief\t");
  edit("pf-first", "Ann");
  // Three patches go out: role and first name together, refused; role alone, refused; first name
  // alone, stored.
  await flushCommits();
  expect([main.stored["account"], field("pf-role").value]).toEqual([
    { firstName: "Ann" },
    "Chief\t",
  ]);
  expect(notice()).toMatch(/^Role wasn’t saved/);
  ov.settingsSet.mockClear();
  // A refused field is sent again only while the document has the focus, so the first flush skips
  // it and the second sends it.
  vi.spyOn(document, "hasFocus").mockReturnValueOnce(false).mockReturnValueOnce(true);
  await flushCommits();
  expect(ov.settingsSet).not.toHaveBeenCalled(); // the user is elsewhere
  ov.settingsSet.mockImplementation(accept);
  await flushCommits();
  expect([main.stored["account"], notice()]).toEqual([{ role: "Chief" }, ""]);
});

test("a quit waits for the last edit", async () => {
  const release = holdNextSave();
  edit("pf-company", "Ink");
  push("window:save-edits");
  await settle();
  // While the save is held, `editsSaved` must not have been called.
  expect([sent(), ov.editsSaved.mock.calls]).toEqual([[{ account: { company: "Ink" } }], []]);
  release();
  await settle();
  expect(ov.editsSaved).toHaveBeenCalledOnce();
});

test("a refill keeps the space before the next word", async () => {
  showSettingsPage("profile");
  // `fillFields` spares the trailing space only in the focused field, when its trimmed text equals
  // the stored one.
  field("pf-first").focus();
  edit("pf-first", "Ann ");
  await flushCommits();
  await readSettingsAgain();
  expect([main.stored["account"], field("pf-first").value]).toEqual([{ firstName: "Ann" }, "Ann "]);
});

test("a refill keeps text typed meanwhile, but a change of account drops it", async () => {
  const reading = readSettingsAgain();
  edit("resume", "Private");
  await reading;
  // The edit was still pending when the read ended, so the refill left this field alone.
  expect(field("resume").value).toBe("Private");
  push("auth:changed", { epoch: 2 });
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect([field("resume").value, sent()]).toEqual(["", []]);
});

test("text typed just before the same account is signed in again is saved", async () => {
  edit("resume", "I fly kites.");
  push("auth:changed", { epoch: 1 });
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect(sent()).toEqual([{ resume: "I fly kites." }]);
});

test("text typed before the fields show the next account is not saved into it", async () => {
  const read = deferred<Patch>();
  // Holds the read, so the field still shows the first account when the edit is made.
  ov.settingsGet.mockReturnValueOnce(read.promise);
  push("auth:changed", { epoch: 2 });
  await settle();
  edit("resume", "Private");
  main.stored = { ...STORED, accountEpoch: 2, resume: "I fly kites." };
  read.resolve(main.stored);
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect([field("resume").value, sent()]).toEqual(["I fly kites.", []]);
});

test("a save that crosses a change of account says nothing about the new account's values", async () => {
  // The patch left with epoch 1 and the answer carries 2, so `sendPatch` returns before it adopts
  // the answer or shows anything.
  ov.settingsSet.mockImplementationOnce(async () => ({ ...main.stored, accountEpoch: 2 }));
  edit("resume", "Private");
  await flushCommits();
  expect(ov.settingsSet).toHaveBeenCalledWith({ resume: "Private" }, 1);
  expect([notice(), byId("set-saved").textContent]).toEqual(["", ""]);
});

test("a change made elsewhere is shown at once, and the page's own saves are not read again", async () => {
  main.stored = { ...main.stored, talk: { enabled: false } };
  push("prefs:changed");
  await settle();
  expect(isOn("talk-enabled")).toBe(false);
  const release = holdNextSave();
  byId("talk-enabled").click();
  await settle();
  // Forgets the read caused by the change made elsewhere, so only later ones count.
  ov.settingsGet.mockClear();
  push("prefs:changed");
  release();
  await settle();
  expect([isOn("talk-enabled"), ov.settingsGet.mock.calls]).toEqual([true, []]);
});
