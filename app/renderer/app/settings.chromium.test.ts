/*
 * Drives the whole settings window in a browser page against an in-memory bridge, `ov`, whose
 * settings live in the variable `stored`. The page is opened and its parts are bound once, so the
 * tests share one DOM, one set of listeners and one page state. Before a test the store goes back
 * to `STORED` and the page is filled from it. A test then edits a control or pushes a channel
 * message, moves the fake clock, and compares the patches sent, the store and what the page shows.
 * A test that changes shared elements or mocks for good would leak into the next, which is why
 * several put them back at their end.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "./settings.css";
import "./talk.css";
import { deferred } from "#main/shared/async.ts";
import { type Box, boxesOverlap } from "#page/lib/common/geometry.ts";
import { createStopPill } from "#page/lib/moxel/audio/tts-sink/stop-pill.ts";
import { completeRows } from "./controls/rows.ts";
import { byId, field, rowOf } from "./elements.ts";
import { startNotices } from "./listeners/notices.ts";
import { pageState } from "./page-state.ts";
import { COMMIT_DEBOUNCE_MS, flushCommits } from "./saving/index.ts";
import type { Patch } from "./saving/patch.ts";
import { bindFields } from "./settings-pages/fields.ts";
import { readSettingsAgain, whenSettingsRead } from "./settings-pages/fill.ts";
import { bindGeneral } from "./settings-pages/general.ts";
import { bindSkinPicker } from "./settings-pages/skin-picker.ts";
import { bindPhoto } from "./settings-pages/profile.ts";
import { bindKeys } from "./settings-pages/provider.ts";
import { bindSwitches } from "./settings-pages/switches.ts";
import { readGate } from "./settings-pages/video.ts";
import { refreshWordLists } from "./settings-pages/vocabulary.ts";
import { applyVideoEditing } from "./settings-window/build-gates.ts";
import { startSettingsWindow } from "./settings-window/index.ts";
import { showSettingsPage } from "./settings-window/pages.ts";
import { clearNotice, showStatus, STATUS_DWELL_MS, STATUS_STICKY_MS } from "./status.ts";

/**
 * The settings at the start of a test. `accept` spreads them into a new object, so a save leaves
 * this one as it is. The smart model differs from the catalogue's default, which makes it an
 * override that a test can remove.
 */
const STORED = {
  provider: "anthropic",
  models: { anthropic: { fast: "quick", smart: "deep" } },
  keysStatus: {},
  keybindings: {},
  account: { lastName: "Keller" },
  moxelSkin: "coral",
  talk: { enabled: true },
  dictationStyle: "auto",
  dictationCleanupLevel: "none",
  tts: { provider: "managed", rate: 1.5 },
  video: { enabled: true, outDir: null },
  accountEpoch: 1,
};
const choices = ["usual", "deep"].map((id) => ({ id, label: id }));
const GRANTS = { screen: "denied", microphone: "granted", accessibility: "granted" };
const LOGIN_OFF = { available: true, on: false, status: "not-registered" };

/**
 * Both reads and saves go through this variable. A test that assigns it directly imitates a change
 * made outside the page, which the page learns of by a push or its next read.
 */
let stored: Patch;
/**
 * Holds one listener per channel: a second registration on a channel would replace the first, and
 * `push` would reach the later one alone.
 */
const listeners = new Map<string, (payload: unknown) => void>();
const push = (channel: string, payload: unknown = {}) => listeners.get(channel)?.(payload);
/**
 * Merges at the top level, so a patch with `account` replaces the whole stored account: after `{
 * account: { firstName: "Ann" } }` the last name is gone from the store. The unused epoch gives
 * the mock a second parameter, which a test checks.
 */
const accept = async (patch: Patch, _epoch?: number) => (stored = { ...stored, ...patch });
/**
 * Calls that a test counts or answers differently are mocks, the rest plain functions.
 * `vi.clearAllMocks` forgets calls but keeps implementations, so a lasting `mockImplementation`
 * has to be put back by the test that sets it.
 */
const ov = {
  on: (channel: string, listener: (payload: unknown) => void) => listeners.set(channel, listener),
  settingsGet: vi.fn(async () => stored),
  settingsSet: vi.fn(accept),
  keysSet: vi.fn(async () => ({})),
  sideSet: vi.fn(async () => {}),
  askBoxShown: vi.fn(),
  editsSaved: vi.fn(),
  dictationStop: vi.fn(async () => ({ ok: true })),
  modelsCatalogue: async () => ({ anthropic: { choices, defaults: { smart: "usual" } } }),
  authStatus: vi.fn(async () => ({ signedIn: false })),
  hostLoginItem: async () => LOGIN_OFF,
  // Answers with `on: false` and a status that awaits approval, the case in which the switch has
  // to look at more than `on`.
  loginItemSet: async () => ({ ...LOGIN_OFF, status: "requires-approval" }),
  permStatus: vi.fn(async () => GRANTS),
  permRequest: async () => null,
};

/**
 * Lists the patches in the order they were sent, without the epoch that goes with them.
 */
const sent = () => ov.settingsSet.mock.calls.map(([patch]) => patch);
const notice = () => byId("notice").querySelector("p")?.textContent;
/**
 * Advancing by zero lets promise callbacks and timers already due run, but does not get through
 * the debounce pause. What has been sent after it was therefore sent without waiting for the
 * pause.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const isOn = (id: string) => byId(id).getAttribute("aria-checked") === "true";
/**
 * Assigning a value from script fires no event, so the event is dispatched by hand: `input` for
 * typing, `change` for a finished choice.
 */
function edit(id: string, value: string, type = "input"): void {
  field(id).value = value;
  field(id).dispatchEvent(new Event(type));
}
/** Returns a function that lets the next save be answered. */
function holdNextSave(): () => void {
  // The promise's executor runs at once, so `release` is already the real resolver when it is
  // returned. The patch reaches the store after the release, not when it is sent. Two calls in a
  // row hold the next two saves, in that order.
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  ov.settingsSet.mockImplementationOnce((patch) => held.then(() => accept(patch)));
  return release;
}

beforeAll(() => {
  openMainWindow({ ov });
  // The skin picker is wrapped in a function so that its element is looked up when its turn comes,
  // after `completeRows`, and not while this array is being built.
  for (const start of [
    completeRows,
    startNotices,
    bindFields,
    bindSwitches,
    () => bindSkinPicker(byId("moxel-skin")),
    bindKeys,
    bindPhoto,
    bindGeneral,
    startSettingsWindow,
  ])
    start();
});
beforeEach(async () => {
  // Two timer functions are faked and nothing else, so animations, event time stamps and picture
  // encoding go on in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.clearAllMocks();
  stored = STORED;
  // Set directly, not by an open message, so that no `sideSet` call is on record when the test
  // begins.
  pageState.windowOpen = true;
  // Fills the fields from the fresh store. It comes after the reset of `stored`, or the page would
  // keep the last test's values.
  await readSettingsAgain();
  clearNotice();
});
afterEach(async () => {
  // Lets the messages and pauses a test has left behind run out while the clock is still fake.
  // Once the real timers are back, they could no longer fire.
  await vi.advanceTimersByTimeAsync(STATUS_STICKY_MS);
  vi.useRealTimers();
});

test("the Edit Studio's switch is hidden only on a clear no", async () => {
  const studioGate = vi.fn<() => Promise<unknown>>();
  Object.assign(window, { editing: { studioGate } });
  const row = byId("video-studio-row");
  const isHiddenAfter = async (answer: Promise<unknown>) => {
    studioGate.mockReturnValueOnce(answer);
    await readGate();
    return row.hidden;
  };
  // The order of the answers matters: the row is hidden first, so that the failed read after it
  // can show that it leaves the row alone, and the unclear answer that it brings the row back.
  expect(await isHiddenAfter(Promise.resolve({ ok: true, offered: false }))).toBe(true);
  expect(await isHiddenAfter(Promise.reject(new Error("gone")))).toBe(true); // as it was
  expect(await isHiddenAfter(Promise.resolve({ ok: false, error: "unavailable" }))).toBe(false);

  // Two reads overlap and are answered in reverse. The earlier one's late "not offered" has to
  // lose against the later one's "offered".
  const slow = deferred<unknown>();
  studioGate.mockReturnValueOnce(slow.promise);
  const earlier = readGate();
  expect(await isHiddenAfter(Promise.resolve({ ok: true, offered: true }))).toBe(false);
  slow.resolve({ ok: true, offered: false });
  await earlier;
  expect(row.hidden).toBe(false);
});

test("a field is saved after a pause, alone and trimmed, and shows Saved", async () => {
  // Changed without an event, as if typing had not been noticed yet. It must not travel along in
  // the patch for the first name.
  field("pf-company").value = "half-typed";
  edit("pf-first", "A");
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS - 1);
  // The second edit starts the pause anew. After the next wait, twice the pause less 2 ms has gone
  // by since the first edit and still nothing is sent; one more millisecond completes the pause of
  // the second.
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
  // Two clicks have been made, but one patch is out: the second waits for the answer to the first.
  expect(sent()).toEqual([{ talk: { enabled: false } }]);
  first();
  await settle();
  // The first answer says `enabled: false`, yet the switch stays on, because a newer change to the
  // same setting is still under way.
  expect(isOn("talk-enabled")).toBe(true);
  second();
  await settle();
  expect(stored["talk"]).toEqual({ enabled: true });
});

test.each([
  { name: "refused", answer: { _rejected: ["talk"] }, says: "Hold to ask wasn’t saved." },
  { name: "dropped", answer: {}, says: "Hold to ask wasn’t saved." },
  { name: "lost", answer: null, says: "Couldn’t save that change. Try again." },
])("a switch whose save is $name goes back and says so", async ({ answer, says }) => {
  ov.settingsSet.mockImplementationOnce(async () => {
    // A notice about the same refusal arrives before the answer does. The page stays silent on it
    // and reports the failure itself, so the user is told once.
    push("notice", { message: "Refused.", kind: "warning", rejected: ["talk"] });
    expect(notice()).toBe("");
    return answer ? { ...stored, ...answer } : Promise.reject(new Error("gone"));
  });
  byId("talk-enabled").click();
  await settle();
  expect([isOn("talk-enabled"), notice(), byId("set-saved").textContent]).toEqual([true, says, ""]);
});

test("text whose save fails stays in its field, and is saved when the window gets the focus again", async () => {
  // Queues two different failures, an answer with a write error and a rejected call. Neither
  // reaches `accept`, so `resume` stays absent from the store while the field keeps its text.
  ov.settingsSet.mockImplementationOnce(async () => ({ ...stored, _writeError: "ENOSPC" }));
  ov.settingsSet.mockRejectedValueOnce(new Error("gone"));
  edit("resume", "Beekeeper");
  await flushCommits();
  push("prefs:changed");
  await settle();
  expect([field("resume").value, stored["resume"]]).toEqual(["Beekeeper", undefined]);
  // Coming back to the window is what triggers another try, without a further edit.
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect([field("resume").value, stored["resume"]]).toEqual(["Beekeeper", "Beekeeper"]);
});

test("a refused field costs no other one its save, and the notice stays until that field is saved", async () => {
  const refuse = async (patch: Patch) =>
    "role" in Object(patch["account"]) ? { ...stored, _rejected: ["account"] } : accept(patch);
  ov.settingsSet.mockImplementation(refuse);
  edit("pf-role", "Chief\t");
  edit("pf-first", "Ann");
  await flushCommits();
  // The role and the first name went out as separate patches; in a single one the refusal of the
  // role would have taken the name with it. The refused text keeps its tab, since trimming applies
  // to what is sent and not to the field.
  expect([stored["account"], field("pf-role").value]).toEqual([{ firstName: "Ann" }, "Chief\t"]);
  expect(notice()).toMatch(/^Role wasn’t saved/);
  ov.settingsSet.mockClear();
  // The first flush below finds the window without the focus, the second finds it focused. The
  // refused text is sent again in the second case only.
  vi.spyOn(document, "hasFocus").mockReturnValueOnce(false).mockReturnValueOnce(true);
  await flushCommits();
  expect(ov.settingsSet).not.toHaveBeenCalled(); // the user is elsewhere
  ov.settingsSet.mockImplementation(accept);
  await flushCommits();
  // The role arrives trimmed. The first name is missing merely because `accept` replaces the whole
  // account.
  expect([stored["account"], notice()]).toEqual([{ role: "Chief" }, ""]);
});

test("of two quick colours the last one holds, and one that is not saved goes back", async () => {
  const swatch = (skin: string) =>
    byId("moxel-skin").querySelector<HTMLElement>(`[data-skin="${skin}"]`);
  // Dispatches on whatever has the focus at that moment, so a key press acts on the item the
  // previous one moved to.
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  showSettingsPage("moxel");
  const release = holdNextSave();
  swatch("coral")?.focus();
  // End goes to the last colour, and the right arrow wraps round from there to the first. The row
  // ends on coral, the stored colour, which must still be sent because white and turquoise went
  // out before it.
  for (const key of ["End", "ArrowRight", "ArrowRight"]) press(key); // white, turquoise, coral
  release();
  await settle();
  expect(sent()).toEqual(["white", "turquoise", "coral"].map((moxelSkin) => ({ moxelSkin })));
  expect(document.activeElement?.getAttribute("aria-checked")).toBe("true");
  ov.settingsSet.mockRejectedValueOnce(new Error("gone"));
  swatch("purple")?.click();
  // Checked before `settle`: the colour changes at the click and goes back when the save fails.
  expect(pageState.skin).toBe("purple");
  await settle();
  expect([pageState.skin, notice()]).toEqual([
    "coral",
    "Couldn’t change Moxel’s colour. Try again.",
  ]);
});

test("closing waits for the last edit, and a new open request cancels the close", async () => {
  const release = holdNextSave();
  edit("resume", "Beekeeper");
  push("settings:close");
  await settle();
  // Closing sends the edit without waiting out the pause, but the window stays until that save is
  // answered.
  expect([sent(), ov.sideSet.mock.calls]).toEqual([[{ resume: "Beekeeper" }], []]);
  push("nativeBar:openSettings");
  release();
  await settle();
  // One call, with `true`: the close that was waiting has been dropped and does not shut the
  // reopened window.
  expect(ov.sideSet.mock.calls).toEqual([[true]]);
});

test("while Moxel speaks, the wave moves only in an open window", async () => {
  createStopPill(document, () => {}).show();
  const moves = () =>
    document.getAnimations().filter(({ playState, effect }) => {
      // An animation's effect has a target only if it is a `KeyframeEffect`; the others are not
      // counted.
      const target = effect instanceof KeyframeEffect ? effect.target : null;
      return playState === "running" && target?.closest(".tts-wave");
    }).length;
  push("nativeBar:openSettings");
  expect(moves()).toBe(3);
  push("settings:close");
  await settle();
  expect(moves()).toBe(0);
  // Removes the pill, which would otherwise stay on the shared page for the following tests.
  byId("tts-pill").remove();
});

test("Escape stops a dictation together with the window", async () => {
  byId("dictation-pill").hidden = false;
  document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }),
  );
  await settle();
  expect([ov.dictationStop.mock.calls.length, ov.sideSet.mock.calls]).toEqual([1, [[false]]]);
  byId("dictation-pill").hidden = true;
});

test("placeholders for settings that cannot be read are not offered for editing", async () => {
  // An inert ancestor makes a field impossible to focus or edit, so its absence means the field is
  // on offer.
  const isOffered = () => field("resume").closest("[inert]") === null;
  const readPlaceholders = (accountEpoch: number) => {
    ov.settingsGet.mockResolvedValueOnce({
      ...STORED,
      resume: "",
      accountEpoch,
      _unreadable: true,
    });
    return readSettingsAgain();
  };
  stored = { ...STORED, resume: "I keep bees." };
  await readSettingsAgain();
  await readPlaceholders(1);
  // The account is the same as in the last good read, so its values are still right and stay
  // editable.
  expect([field("resume").value, isOffered()]).toEqual(["I keep bees.", true]);
  await readPlaceholders(2); // of another account
  // The last good values belong to account 1. For account 2 they must not be shown, and the empty
  // placeholder must not be edited, since saving it could overwrite text that merely could not be
  // read.
  expect([field("resume").value, isOffered()]).toEqual(["", false]);
  await readSettingsAgain();
  expect([field("resume").value, isOffered()]).toEqual(["I keep bees.", true]);
});

test("a quit waits for the last edit", async () => {
  const release = holdNextSave();
  edit("pf-company", "Ink");
  push("window:save-edits");
  await settle();
  // The edit is on its way, but `editsSaved` has to wait for the answer, or the quit could
  // overtake the save.
  expect([sent(), ov.editsSaved.mock.calls]).toEqual([[{ account: { company: "Ink" } }], []]);
  release();
  await settle();
  expect(ov.editsSaved).toHaveBeenCalledOnce();
});

test("setup waits for the first read that is answered, and starts once", async () => {
  const start = vi.fn();
  // Puts the page back to the state before any read has worked.
  pageState.settings = null;
  ov.settingsGet.mockRejectedValueOnce(new Error("gone"));
  // Keeps the expected error of the failed read out of the test's output.
  vi.spyOn(console, "error").mockReturnValueOnce();
  await readSettingsAgain();
  whenSettingsRead(start);
  expect(start).not.toHaveBeenCalled();
  byId("notice").querySelector("button")?.click(); // Try Again
  await settle();
  // Another successful read must not call `start` a second time.
  await readSettingsAgain();
  expect(start).toHaveBeenCalledOnce();
});

test("a refill keeps the space before the next word", async () => {
  showSettingsPage("profile");
  field("pf-first").focus();
  edit("pf-first", "Ann ");
  await flushCommits();
  await readSettingsAgain();
  // The store has "Ann" and the focused field "Ann ". Refilling it with the trimmed value would
  // glue the next word to this one.
  expect([stored["account"], field("pf-first").value]).toEqual([{ firstName: "Ann" }, "Ann "]);
});

test("a refill keeps text typed meanwhile, but a change of account drops it", async () => {
  // Not awaited yet, so the edit falls between the request and its answer.
  const reading = readSettingsAgain();
  edit("resume", "Private");
  await reading;
  expect(field("resume").value).toBe("Private");
  // Epoch 2 differs from the 1 the fields were filled with, so the pending text belongs to the
  // former account. It is dropped and not sent, even when the pause is over.
  push("auth:changed", { epoch: 2 });
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect([field("resume").value, sent()]).toEqual(["", []]);
});

test("text typed just before the same account is signed in again is saved", async () => {
  edit("resume", "I fly kites.");
  // The epoch equals the one shown, so the pending edit survives the message.
  push("auth:changed", { epoch: 1 });
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect(sent()).toEqual([{ resume: "I fly kites." }]);
});

test("text typed before the fields show the next account is not saved into it", async () => {
  // Holds back the new account's read, so the text is typed while the fields still belong to the
  // old one.
  const read = deferred<Patch>();
  ov.settingsGet.mockReturnValueOnce(read.promise);
  push("auth:changed", { epoch: 2 });
  await settle();
  edit("resume", "Private");
  stored = { ...STORED, accountEpoch: 2, resume: "I fly kites." };
  read.resolve(stored);
  await vi.advanceTimersByTimeAsync(COMMIT_DEBOUNCE_MS);
  expect([field("resume").value, sent()]).toEqual(["I fly kites.", []]);
});

test("a save that crosses a change of account says nothing about the new account's values", async () => {
  // The answer lacks the text just sent, which within one account would count as a dropped save.
  // Its epoch of 2 shows that it describes another account, so neither a failure nor "Saved" is
  // reported.
  ov.settingsSet.mockImplementationOnce(async () => ({ ...stored, accountEpoch: 2 }));
  edit("resume", "Private");
  await flushCommits();
  // The second argument is the epoch the edit was made under.
  expect(ov.settingsSet).toHaveBeenCalledWith({ resume: "Private" }, 1);
  expect([notice(), byId("set-saved").textContent]).toEqual(["", ""]);
});

test("a chosen photo is saved and shown, and a refused one says so", async () => {
  const tiles = () => document.querySelectorAll(".ot-avatar img").length;
  async function choose(): Promise<void> {
    const canvas = new OffscreenCanvas(9, 9);
    // An `OffscreenCanvas` without a rendering context cannot be turned into a blob.
    canvas.getContext("2d");
    const picture = await canvas.convertToBlob();
    // A `FileList` has no constructor; a `DataTransfer` is the way to get one from script.
    const files = new DataTransfer();
    files.items.add(new File([picture], "me.png", { type: "image/png" }));
    const picker = field("pf-photo-file");
    Object.assign(picker, { files: files.files });
    picker.dispatchEvent(new Event("change"));
    await vi.waitFor(() => expect(ov.settingsSet).toHaveBeenCalled());
    await settle();
  }
  ov.settingsSet.mockImplementationOnce(async () => ({ ...stored, _rejected: ["account"] }));
  await choose();
  expect([notice(), tiles()]).toEqual(["Couldn’t save the photo. Try again.", 0]);
  // `choose` waits until a save has been called. The call of the refused attempt would satisfy
  // that wait at once.
  ov.settingsSet.mockClear();
  await choose();
  expect(tiles()).toBe(3);
  byId("pf-photo-remove").click();
  await settle();
  expect([tiles(), byId("pf-photo-remove").hasAttribute("disabled")]).toEqual([0, true]);
});

test("a change made elsewhere is shown at once, and the page's own saves are not read again", async () => {
  stored = { ...stored, talk: { enabled: false } };
  push("prefs:changed");
  await settle();
  expect(isOn("talk-enabled")).toBe(false);
  const release = holdNextSave();
  byId("talk-enabled").click();
  await settle();
  ov.settingsGet.mockClear();
  // The message crosses the page's own save. The page already knows the outcome from the answer,
  // so `settingsGet` is not called.
  push("prefs:changed");
  release();
  await settle();
  expect([isOn("talk-enabled"), ov.settingsGet.mock.calls]).toEqual([true, []]);
});

test("controls are unavailable only until a read has worked", async () => {
  const failOnce = () => ov.settingsGet.mockRejectedValueOnce(new Error("busy"));
  pageState.settings = null;
  failOnce();
  await readSettingsAgain();
  // Rows that depend on the settings are inert, while quitting still works without them.
  expect([notice(), rowOf("resume").inert, rowOf("quit").inert]).toEqual([
    "Couldn’t read your settings.",
    true,
    false,
  ]);
  byId("notice").querySelector<HTMLElement>(".ot-btn")?.click();
  await settle();
  expect([notice(), rowOf("resume").inert]).toEqual(["", false]);
  failOnce();
  await readSettingsAgain();
  // A later failure leaves the values of the last good read in place and usable.
  expect([field("pf-last").value, rowOf("resume").inert]).toEqual(["Keller", false]);
});

test("choosing the default model removes the override and keeps the other tier", async () => {
  expect(field("smart-model").value).toBe("deep");
  edit("smart-model", "usual", "change");
  await flushCommits();
  // "usual" is the catalogue's default, so the smart entry is left out and not stored. The fast
  // one is sent along because the patch replaces the whole `models` value.
  expect(sent()).toEqual([{ models: { anthropic: { fast: "quick" } } }]);
});

test("a blank key is never sent, and a key that was not stored stays in its field", async () => {
  edit("apikey", " ", "change");
  await settle();
  expect(ov.keysSet).not.toHaveBeenCalled();
  // The answer of `keysSet` is an empty object that does not list the key as stored, so the page
  // treats this as a failure and spares the user typing it again.
  edit("apikey", "secret", "change");
  await settle();
  expect([field("apikey").value, notice()]).toEqual([
    "secret",
    "Couldn’t save that change. Try again.",
  ]);
});

test("a list box offers no hidden choice, and Escape closes it but not the window", async () => {
  showSettingsPage("voice");
  const [trigger, menu] = [
    rowOf("cleanup-level").querySelector("button"),
    byId("cleanup-level-listbox"),
  ];
  // The current value is shown on the button although the list below does not offer it.
  expect(trigger?.textContent).toBe("None");
  trigger?.click();
  expect(menu.textContent).toBe("LightMediumHigh");
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
    );
  press("Escape");
  await settle();
  expect([menu.hidden, ov.sideSet.mock.calls]).toEqual([true, []]);
  // The first arrow opens the list and End goes to "High". The next arrow has nowhere to go and
  // stays there, unlike the colours, which wrap round.
  for (const key of ["ArrowDown", "End", "ArrowDown", "Enter"]) press(key);
  await settle();
  expect([sent(), trigger?.textContent]).toEqual([[{ dictationCleanupLevel: "high" }], "High"]);
  // The two letters follow each other quickly and count as one search for "me".
  for (const key of ["ArrowDown", "m", "e", "Enter"]) press(key);
  expect(trigger?.textContent).toBe("Medium");
});

test("a double-click on a snippet's × spares the one that moves under the pointer", async () => {
  let snippets: Record<string, string> = { bye: "Kind regards, Ann", hi: "Hello there" };
  Object.assign(ov, {
    dictationVocabulary: async () => ({ terms: [] }),
    dictationSnippets: async () => ({ snippets }),
    async dictationRemoveSnippet({ trigger }: { trigger: string }) {
      snippets = Object.fromEntries(Object.entries(snippets).filter(([it]) => it !== trigger));
      return { ok: true };
    },
  });
  await refreshWordLists();
  // `detail` is the click count. The button is looked up afresh each time: after the first click
  // removes "bye", the second lands on the × of "hi" and has to be ignored.
  for (const detail of [1, 2]) {
    document
      .querySelector("#snippet-list button")
      ?.dispatchEvent(new MouseEvent("click", { detail }));
    await settle();
  }
  expect(Object.keys(snippets)).toEqual(["hi"]);
});

test("a message fades from the line, moves to the row if too wide, and stays if it has an action", async () => {
  const width = (value: string) => (byId("settings").style.width = value);
  width("900px");
  showStatus("<b>Done</b>");
  // The markup appears as plain text and is not parsed.
  expect([byId("set-status").textContent, notice()]).toEqual(["<b>Done</b>", ""]);
  await vi.advanceTimersByTimeAsync(STATUS_DWELL_MS);
  expect(byId("set-status").textContent).toBe("");
  width("480px");
  // Forty wide letters do not fit the line at 480 px, so the notice row takes the message.
  showStatus("W".repeat(40));
  expect([byId("set-status").textContent, notice()]).toEqual(["", "W".repeat(40)]);
  showStatus("Offline.", { action: { label: "Retry", run() {} } });
  // Clearing under another name leaves this notice alone.
  clearNotice("another");
  await vi.advanceTimersByTimeAsync(STATUS_STICKY_MS);
  expect(notice()).toBe("Offline.");
});

test("a notice that goes by itself does not move the page under the pointer", () => {
  const top = () => byId("set-body").getBoundingClientRect().top;
  const before = top();
  showStatus("Couldn’t open the file.", { kind: "error" });
  expect([notice(), top()]).toEqual(["Couldn’t open the file.", before]);
});

/** The notice, the page, its title and the close button have their own places inside the window. */
function coversNothing(): boolean {
  // Converts a `DOMRect` to the short field names that `boxesOverlap` takes.
  const box = (id: string): Box => {
    const { x, y, width: w, height: h } = byId(id).getBoundingClientRect();
    return { x, y, w, h };
  };
  const [notice, page, all] = [box("notice"), box("set-body"), box("settings")];
  const others = [page, box("set-title"), box("settings-close")];
  // Checks the lower edges, so a notice cannot make room for itself by pushing the page out of the
  // window.
  const isInside = [notice, page].every(({ y, h }) => y + h <= all.y + all.h);
  return isInside && !others.some((other) => boxesOverlap(notice, other));
}

test.each([
  ["ask", 6],
  ["notes", 6],
  ["general", 6],
  ["team", 2],
])("a notice covers nothing on the page %s", (page, sentences) => {
  byId("settings").style.width = "760px";
  showSettingsPage(page);
  // One sentence with its space has 24 characters, so six make 144 and two make 48, enough to wrap
  // on a narrow window.
  showStatus("Couldn’t open the file. ".repeat(sentences), { kind: "error" });
  expect(coversNothing()).toBe(true);
  showSettingsPage("general");
  byId("settings").style.width = "";
});

test("a notice neither covers nor moves the saved discussions, whose × deletes at once", () => {
  showSettingsPage("notes");
  byId("nt-sessions").hidden = false;
  const top = () => byId("set-body").getBoundingClientRect().top;
  const before = top();
  showStatus("Couldn’t open the file.", { kind: "error" });
  expect([top(), coversNothing()]).toEqual([before, true]);
  byId("nt-sessions").hidden = true;
  showSettingsPage("general");
});

test("the smallest window shows every colour, and the focused tab clear of the list's faded end", () => {
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
  showSettingsPage("moxel");
  // A missing element becomes an empty rectangle at 0, 0.
  const box = (element: Element | null) => element?.getBoundingClientRect() ?? new DOMRect();
  const colours = byId("moxel-skin");
  expect(box(colours.lastElementChild).right).toBeLessThanOrEqual(box(colours).right);
  expect(box(colours).right).toBeLessThan(box(colours.closest(".ot-rows")).right);
  const fadePx = 16;
  byId("tab-agent").focus();
  // The tab must end at least 16 px above the list's lower edge, where the fade would dim it.
  expect(box(byId("tab-agent")).bottom).toBeLessThanOrEqual(box(byId("set-tabs")).bottom - fadePx);
});

test("a long list scrolls by itself, and stays in the window with the row that opened it", () => {
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
  showSettingsPage("voice");
  const languages = Array.from({ length: 42 }, (_, i) => new Option(`Language ${i}`));
  field("moxel-language").append(...languages);
  const trigger = rowOf("moxel-language").querySelector("button") ?? expect.fail("No button");
  trigger.click();
  const press = new KeyboardEvent("keydown", { key: "End", bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(press);
  // The options count from 0, so the last of the 42 is number 41.
  expect(document.activeElement?.textContent).toBe("Language 41");
  const page = byId("set-body").getBoundingClientRect();
  for (const element of [trigger, byId("moxel-language-listbox"), document.activeElement]) {
    const { top, bottom } = element?.getBoundingClientRect() ?? expect.fail("No list");
    expect(top).toBeGreaterThanOrEqual(page.top);
    expect(bottom).toBeLessThanOrEqual(page.bottom);
  }
  trigger.click();
});

test("video editing shows only where this run has it, and its page is left when it does not", () => {
  const seen = () => [byId("tab-video").hidden, byId("persona-role").getAttribute("placeholder")];
  applyVideoEditing({ videoEditing: true });
  // The video page is opened first, so that withdrawing the feature has a page to leave; the
  // window then falls back to General.
  showSettingsPage("video");
  expect(seen()).toEqual([false, "For example: video editor"]);
  applyVideoEditing({});
  expect(seen()).toEqual([true, "For example: product manager"]);
  expect([byId("page-video").hidden, byId("set-title").textContent]).toEqual([true, "General"]);
});

test("back in the window, a new grant shows at once, however slow the account's service is", async () => {
  showSettingsPage("permissions");
  await settle();
  // This promise is never settled. The grants must not wait for it.
  ov.authStatus.mockReturnValueOnce(new Promise(() => {}));
  ov.permStatus.mockResolvedValueOnce({ ...GRANTS, screen: "granted" });
  window.dispatchEvent(new Event("focus"));
  await settle();
  expect(document.querySelector('[data-grant="screen"]')?.textContent).toContain("Allowed");
  showSettingsPage("general");
});

test("a grant that was asked for offers the fix, and a login item can wait for approval", async () => {
  showSettingsPage("permissions");
  await settle();
  expect(byId("grant-screen").textContent).toBe("Allow…");
  byId("grant-screen").click();
  await settle();
  // The grant is still denied after the request, so the button now leads to where the user can
  // change it.
  expect(byId("grant-screen").textContent).toBe("Open System Settings");
  showSettingsPage("general");
  await settle();
  byId("login-item").click();
  await settle();
  // The switch shows on although the answer says `on: false`, because the item is registered and
  // waits for approval, which the extra button offers.
  expect([isOn("login-item"), byId("login-approve").hidden]).toEqual([true, false]);
});
