/**
 * NAME     settings-window: the main window as Settings, with a stand-in for the main process
 * PURPOSE  Tests of its pages, its saves and its messages change the same settings.
 * SCOPE    Call useSettingsWindow at the top of a Chromium test file. `main.stored` is what has been saved.
 */
import { afterEach, beforeAll, beforeEach, vi } from "vitest";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/app/settings.css";
import "#page/app/talk.css";
import { completeRows } from "#page/app/controls/rows.ts";
import { byId, field } from "#page/app/elements.ts";
import { startNotices } from "#page/app/listeners/notices.ts";
import { pageState } from "#page/app/page-state.ts";
import type { Patch } from "#page/app/saving/patch.ts";
import { bindFields } from "#page/app/settings-pages/fields.ts";
import { readSettingsAgain } from "#page/app/settings-pages/fill.ts";
import { bindGeneral } from "#page/app/settings-pages/general.ts";
import { bindPhoto } from "#page/app/settings-pages/profile.ts";
import { bindKeys } from "#page/app/settings-pages/provider.ts";
import { bindSkinPicker } from "#page/app/settings-pages/skin-picker.ts";
import { bindSwitches } from "#page/app/settings-pages/switches.ts";
import { startSettingsWindow } from "#page/app/settings-window/index.ts";
import { clearNotice, STATUS_STICKY_MS } from "#page/app/status.ts";
import { openMainWindow } from "./main-window.chromium.ts";

/**
 * Tests start from this very object, but none of their saves change it: accept spreads it into a
 * new object and moves main.stored to that. The smart model "deep" differs from the catalogue's
 * default "usual", so a page that shows the default instead of the stored choice can be told
 * apart.
 */
export const STORED = {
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
export const GRANTS = { screen: "denied", microphone: "granted", accessibility: "granted" };
const LOGIN_OFF = { available: true, on: false, status: "not-registered" };

/** What has been saved. */
export const main = { stored: STORED as Patch };
/** Saves what it is sent, as the main process does. */
export const accept = async (patch: Patch, _epoch?: number) =>
  (main.stored = { ...main.stored, ...patch });
/**
 * The vi.fn members can be inspected, or answered differently by one test; the plain functions
 * give fixed answers. settingsGet reads main.stored when it is called, so a later read returns
 * what settingsSet has merged.
 */
export const ov = {
  settingsGet: vi.fn(async () => main.stored),
  settingsSet: vi.fn(accept),
  keysSet: vi.fn(async () => ({})),
  sideSet: vi.fn(async () => {}),
  askBoxShown: vi.fn(),
  editsSaved: vi.fn(),
  dictationStop: vi.fn(async () => ({ ok: true })),
  modelsCatalogue: async () => ({ anthropic: { choices, defaults: { smart: "usual" } } }),
  authStatus: vi.fn(async () => ({ signedIn: false })),
  hostLoginItem: async () => LOGIN_OFF,
  // Whatever is asked, the item stays off and waits for approval.
  loginItemSet: async () => ({ ...LOGIN_OFF, status: "requires-approval" }),
  permStatus: vi.fn(async () => GRANTS),
  permRequest: async () => null,
};

export function useSettingsWindow(): void {
  // Listeners are bound once for all tests of the file, so beforeEach resets the data under the
  // page instead of opening it again.
  beforeAll(() => {
    openMainWindow({ ov });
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
    // Only timeouts are faked. Dates, intervals and frames stay real.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    // Clearing forgets recorded calls but keeps the implementations. It comes before the settings
    // are read again, so calls made by that read stay on record.
    vi.clearAllMocks();
    // The stored settings go back before the page reads them. In the other order it would fill its
    // fields with the last test's saves.
    main.stored = STORED;
    pageState.windowOpen = true;
    await readSettingsAgain();
    clearNotice();
  });
  afterEach(async () => {
    // Timeouts left by the test run out while the clock is still fake. After useRealTimers they
    // would never fire.
    await vi.advanceTimersByTimeAsync(STATUS_STICKY_MS);
    vi.useRealTimers();
  });
}

/**
 * The patches passed to settingsSet since the test began, oldest first. Reading them does not
 * clear them.
 */
export const sent = () => ov.settingsSet.mock.calls.map(([patch]) => patch);
export const notice = () => byId("notice").querySelector("p")?.textContent;
/**
 * Moves no time, but runs timeouts that are already due and lets pending promises continue.
 */
export const settle = () => vi.advanceTimersByTimeAsync(0);
export const isOn = (id: string) => byId(id).getAttribute("aria-checked") === "true";
/**
 * Setting a value from a script fires no event, so one is dispatched by hand. It does not bubble:
 * a listener on a parent hears nothing unless it captures.
 */
export function edit(id: string, value: string, type = "input"): void {
  field(id).value = value;
  field(id).dispatchEvent(new Event(type));
}
/** Returns a function that lets the next save be answered. */
export function holdNextSave(): () => void {
  // The promise runs its executor at once, so release is already the real resolver when it is
  // returned.
  let release = () => {};
  const held = new Promise<void>((resolve) => (release = resolve));
  // Only one save waits. Its patch is merged on release, over whatever is stored by then: if {a:
  // 1} is held and {a: 2} is saved meanwhile, releasing leaves a at 1.
  ov.settingsSet.mockImplementationOnce((patch) => held.then(() => accept(patch)));
  return release;
}
