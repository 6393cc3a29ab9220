/*
 * Registers the clipboard, first-run, last-edits, login-item and permission channels on a test
 * registry and plays the page's side of them. A test passes in fakes for the system, sends a
 * message with page.ask, which yields the handler's answer, or page.tell, which expects none, and
 * then compares answers and recorded side effects with what it expects.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { MAX_COPY_CHARS, registerClipboardIpc } from "./clipboard.ts";
import { type FirstRunDeps, registerArmKeysIpc, registerFirstRunIpc } from "./first-run.ts";
import { registerLastEditsIpc } from "./last-edits.ts";
import { registerLoginItemIpc } from "./login-item.ts";
import { registerPermissionsIpc } from "./permissions.ts";

function trusted() {
  const page = createTestChannels();
  const { registry: channels, fromTrustedFrame } = page;
  return { page, deps: { channels, fromTrustedFrame, isTrusted: fromTrustedFrame } };
}

/**
 * The default steps succeed, and most add a word to done, so that list shows which steps ran and
 * in what order. An override replaces the recording step too, so it leaves no word of its own.
 */
function setup(given: Partial<FirstRunDeps> = {}) {
  const { deps, page } = trusted();
  const done: string[] = [];
  const note = (what: string) => () => void done.push(what);
  registerFirstRunIpc({
    ...deps,
    presenter: () => null,
    clearDemo: note("demo"),
    saveDone: note("saved"),
    endFirstRun: note("ended"),
    armKeysAfterSetup: note("keys"),
    restorePosture: note("posture"),
    enterNotchHome: async () => (done.push("home"), { ok: true }),
    presentSettings: note("settings"),
    // False means that no team welcome will play, which is what lets finish go on to the greeting.
    scheduleTeamWelcome: () => false,
    scheduleGreeting: note("greeting"),
    arrived: () => {},
    ...given,
  });
  return { page, done };
}

test("finishes setup once and in order, even when steps fail", async () => {
  const breaks = () => {
    throw new Error("no");
  };
  const { page, done } = setup({ clearDemo: breaks, saveDone: breaks, armKeysAfterSetup: breaks });
  // The first request sets the busy flag before its first await, so the second, sent while the
  // first is pending, is refused without running a step.
  const both = await Promise.all([page.ask("onboarding:finish"), page.ask("onboarding:finish")]);
  expect(both).toEqual([
    { ok: true, home: "notch" },
    { ok: false, reason: "busy" },
  ]);
  expect(done).toEqual(["ended", "posture", "home", "greeting"]);
  // The flag is cleared when a run ends, so a later press starts a full new run instead of getting
  // another busy answer.
  await expect(page.ask("onboarding:finish")).resolves.toMatchObject({ ok: true });
});

test("ends setup in Settings, without a greeting, when no home surface starts", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { page, done } = setup({ enterNotchHome: () => Promise.reject(new Error("no panel")) });
  await expect(page.ask("onboarding:finish")).resolves.toEqual({
    ok: true,
    home: "settings",
    reason: "no panel",
  });
  expect(done).toEqual(["demo", "saved", "ended", "keys", "posture", "settings"]);
});

// The first row meets the three conditions for registering shortcuts; each later row breaks just
// one of them.
test.each([
  { first: true, granted: true, up: false, starts: 1 },
  { first: true, granted: false, up: false, starts: 0 },
  { first: true, granted: true, up: true, starts: 0 },
  { first: false, granted: true, up: false, starts: 0 },
])("keys in setup $first, granted $granted, already listening $up", async (row) => {
  const { deps, page } = trusted();
  let up = row.up;
  // Registering flips the flag that tapAlive reads. The handler reads it again afterwards, so the
  // first row starts at false and must answer true.
  const registerShortcuts = vi.fn(() => void (up = true));
  registerArmKeysIpc({
    ...deps,
    accessibilityTrusted: () => row.granted,
    firstRunPending: () => row.first,
    tapAlive: () => up,
    registerShortcuts,
    isHelperMissing: () => false,
    hasNotch: () => true,
  });
  await expect(page.ask("onboarding:arm-keys")).resolves.toMatchObject({
    ok: true,
    tapAlive: row.up || row.starts > 0,
    accessibilityTrusted: row.granted,
  });
  expect(registerShortcuts).toHaveBeenCalledTimes(row.starts);
});

test("text is copied up to its limit, and only for the main window", async () => {
  const { deps, page } = trusted();
  const writeText = vi.fn(async () => {});
  registerClipboardIpc({ ...deps, clipboard: { writeText } });
  const texts = ["a".repeat(MAX_COPY_CHARS), "a".repeat(MAX_COPY_CHARS + 1), "", 7];
  const answers = await Promise.all(texts.map((text) => page.ask("clipboard:write-text", text)));
  expect(answers).toEqual([{ ok: true }, { ok: false }, { ok: false }, { ok: false }]);
  // The sender check turns the overlay down, so it gets the channel's fallback answer and the
  // write count below stays at one.
  await expect(page.as("overlay").ask("clipboard:write-text", "a")).resolves.toEqual({ ok: false });
  expect(writeText).toHaveBeenCalledOnce();
});

// The fourth row has no status word, so executableWillLaunchAtLogin decides and outweighs
// openAtLogin. Both not-found and a null item come back as not-registered.
test.each([
  { item: { status: "enabled", openAtLogin: true }, on: true, status: "enabled" },
  {
    item: { status: "requires-approval", openAtLogin: true },
    on: false,
    status: "requires-approval",
  },
  { item: { status: "not-found", openAtLogin: false }, on: false, status: "not-registered" },
  {
    item: { openAtLogin: true, executableWillLaunchAtLogin: false },
    on: false,
    status: "not-registered",
  },
  { item: null, on: false, status: "not-registered" },
])("reports the system's login item state: $item", async ({ item, on, status }) => {
  const { deps, page } = trusted();
  const app = { getLoginItemSettings: () => item as never, setLoginItemSettings: vi.fn() };
  const openAddress = async () => {};
  registerLoginItemIpc({
    ...deps,
    app,
    packaged: true,
    openAddress,
  });
  // Only a literal true switches the item on, so "yes" requests false. The answer is read back
  // from the system and not taken from the request, which is why the first row still reports on as
  // true.
  await expect(page.ask("host:login-item:set", "yes")).resolves.toEqual({
    available: true,
    on,
    status,
  });
  expect(app.setLoginItemSettings).toHaveBeenCalledWith({ openAtLogin: false });
});

test("prompts for a permission only from its button, and returns the system's status", async () => {
  const { deps, page } = trusted();
  const asked: string[] = [];
  registerPermissionsIpc({
    ...deps,
    permissions: () => ({
      mediaStatus: (kind) => (kind === "screen" ? "unknown" : "restricted"),
      // Would record a prompt if a status read passed true. The null it gives otherwise counts as
      // not-determined.
      axTrusted: (prompt) => (prompt ? (asked.push("prompt"), true) : null),
      askMicrophone: async () => (asked.push("microphone"), { ok: false, reason: "failed" }),
      settingsAddress: (kind) => (kind === "screen" ? "pane:screen" : null),
    }),
    onAccessibility: () => asked.push("accessibility"),
    desktopCapturer: {
      getSources: async ({ thumbnailSize }) => {
        asked.push(`screen ${thumbnailSize?.width}`);
        throw new Error("denied");
      },
    },
    openAddress: async (address) => void asked.push(address),
  });
  await expect(page.ask("perm:status")).resolves.toEqual({
    screen: "not-determined",
    microphone: "restricted",
    accessibility: "not-determined",
  });
  expect(asked).toEqual([]);
  // The request handlers sit in a Map, so "__proto__" finds none and adds no entry, where a plain
  // object would return an inherited value.
  for (const kind of ["microphone", "screen", "accessibility", "__proto__"])
    await page.ask("perm:request", kind);
  await expect(page.ask("perm:open-settings", "screen")).resolves.toMatchObject({ ok: true });
  await expect(page.ask("perm:open-settings", "camera")).resolves.toEqual({ ok: false });
  expect(asked).toEqual(["microphone", "screen 1", "accessibility", "pane:screen"]);
});

test("each request to save the last edits waits for an answer of its own", async () => {
  const { page, deps } = trusted();
  const done: string[] = [];
  const save = registerLastEditsIpc({ ...deps, send: () => {} });
  // Both requests are pending before an answer arrives; each answer then resolves the oldest one.
  for (const request of ["first", "second"]) void save().then(() => done.push(request));
  page.tell("window:edits-saved");
  // One microtask turn is enough, because resolving has already queued the then callback ahead of
  // this continuation.
  await Promise.resolve();
  expect(done).toEqual(["first"]);
  page.tell("window:edits-saved");
  await Promise.resolve();
  expect(done).toEqual(["first", "second"]);
});
