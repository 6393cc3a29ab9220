import { mkdirSync, renameSync, rmdirSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { createSettingsStore } from "../store.ts";
import { createLiveSettings, type SavedSettings } from "./live-effects.ts";
import { registerSettingsIpc } from "./settings.ts";

const folder = testFolder();

function setUp({ packaged = false } = {}) {
  const page = createTestChannels();
  const settings = createSettingsStore(testSettingsDeps(folder(), { packaged }));
  const live = createLiveSettings(settings);
  const saved: SavedSettings[] = [];
  live.onSaved(() => {
    throw new Error("a broken effect costs nobody else anything");
  });
  live.onSaved((it) => saved.push(it));
  const notices: unknown[] = [];
  registerSettingsIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    send: (_channel, ...[payload]) => void notices.push(payload),
    settings,
    live,
    packaged,
    accountEpoch: () => 2,
    home: folder("home"),
    nativeOnlyMissingPrerequisites: () => ["the bar"],
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  return { page, settings, live, saved, notices };
}

test("a save is stored, takes effect at once and comes back without a key", async () => {
  const { page, settings, saved, notices } = setUp();
  settings.setSettings({ apiKeys: { openai: "sk-1" } });
  const answer = await page.ask("prefs:set", { moxelSkin: "coral", webSearch: false });
  expect(answer).toMatchObject({ moxelSkin: "coral", keysStatus: { openai: true } });
  expect(answer).not.toHaveProperty("_rejected");
  expect(JSON.stringify(answer)).not.toContain("sk-1");
  expect(settings.getSettings().moxelSkin).toBe("coral");
  expect(saved).toMatchObject([
    {
      keys: ["moxelSkin", "webSearch"],
      changed: ["moxelSkin"],
      before: { moxelSkin: "turquoise" },
    },
  ]);
  expect(notices).toEqual([]);
});

test("a save that did not reach the disk says so", async () => {
  const { page } = setUp();
  mkdirSync(folder("user-data", "settings.json"), { recursive: true });
  expect(await page.ask("prefs:set", { moxelSkin: "coral" })).toMatchObject({
    moxelSkin: "turquoise",
    _unreadable: true,
    _writeError: expect.any(String),
  });
});

test("settings that could not be read at start take effect once they can", () => {
  const file = folder("user-data", "settings.json");
  setUp().settings.setSettings({ moxelSkin: "coral", autoUpdate: false });
  renameSync(file, folder("held"));
  mkdirSync(file); // exists, but cannot be read as a file
  const { settings, live, saved } = setUp();
  expect(settings.getSettings()).toMatchObject({ moxelSkin: "turquoise", autoUpdate: true });
  live.applyRecovered();
  expect(saved).toEqual([]);

  rmdirSync(file);
  renameSync(folder("held"), file);
  settings.getSettings(); // another caller may be the first to read them
  live.applyRecovered();
  live.applyRecovered();
  expect(saved).toMatchObject([
    { from: "disk", before: { moxelSkin: "turquoise" }, after: { moxelSkin: "coral" } },
  ]);
  expect(saved[0]?.keys).toEqual(expect.arrayContaining(["moxelSkin", "autoUpdate"]));
});

test("a profile typed for another account is dropped, and the rest of the save is kept", async () => {
  const { page, settings } = setUp();
  const sent = { resume: "I keep bees.", moxelSkin: "coral" };
  const answer = await page.ask("prefs:set", sent, 1);
  expect(answer).toMatchObject({ resume: "", moxelSkin: "coral", accountEpoch: 2 });
  expect(answer).not.toHaveProperty("_rejected");
  await page.ask("prefs:set", sent, 2);
  expect(settings.getSettings().resume).toBe("I keep bees.");
});

test.each([
  {
    why: "a key that pages may not set",
    patch: { onboardingDone: true, moxelSize: "huge" },
    packaged: false,
  },
  {
    why: "a provider that packaged builds refuse",
    patch: { provider: "anthropic" },
    packaged: true,
  },
  { why: "a folder outside the home folder", patch: { knowledgeDir: "/etc" }, packaged: false },
  {
    why: "no native surface is up",
    patch: { nativeOnly: true },
    packaged: false,
    says: "still needs: the bar",
  },
])("refused and named: $why", async ({ patch, packaged, says = "couldn’t be changed" }) => {
  const { page, settings, saved, notices } = setUp({ packaged });
  const before = settings.getSettings();
  const rejected = Object.keys(patch);
  expect(await page.ask("prefs:set", patch)).toMatchObject({ _rejected: rejected });
  expect(notices).toMatchObject([
    { kind: "warning", rejected, message: expect.stringContaining(says) },
  ]);
  expect(settings.getSettings()).toEqual(before);
  expect(saved).toEqual([]);
});

test("a knowledge folder is stored as a whole path, and the empty one always passes", async () => {
  const { page } = setUp();
  mkdirSync(folder("home", "notes"), { recursive: true });
  expect(await page.ask("prefs:set", { knowledgeDir: "~/work/../notes" })).toMatchObject({
    knowledgeDir: folder("home", "notes"),
  });
  expect(await page.ask("prefs:set", { knowledgeDir: "" })).toMatchObject({ knowledgeDir: "" });
});

test("any other frame gets an empty answer and changes nothing", async () => {
  const { page, settings, saved } = setUp();
  const before = settings.getSettings();
  const overlay = page.as("overlay");
  const answers = [
    await overlay.ask("prefs:get"),
    await overlay.ask("prefs:set", { moxelSkin: "coral" }),
    await overlay.ask("keys:status"),
    await overlay.ask("keys:set", { openai: "sk-2" }),
    await overlay.ask("keybindings:get"),
    await overlay.ask("keybindings:set", { toggleBar: "" }),
  ];
  expect(answers).toEqual([{}, {}, {}, {}, {}, {}]);
  expect(settings.getSettings()).toEqual(before);
  expect(saved).toEqual([]);
});

test("stores API keys only in a development run and reports only their presence", async () => {
  const { page, settings } = setUp();
  expect(await page.ask("keys:set", { openai: "sk-3", anthropic: 7 })).toEqual({ openai: true });
  expect(settings.getSettings().apiKeys).toEqual({ openai: "sk-3" });
  expect(await page.ask("keys:set", { openai: null })).toEqual({});
  const installed = setUp({ packaged: true });
  expect(await installed.page.ask("keys:set", { openai: "sk-4" })).toEqual({});
});

test("reports API keys that cannot be saved", async () => {
  const { page, notices, settings } = setUp();
  vi.spyOn(settings, "setSettings").mockReturnValue({
    ...settings.getSettings(),
    _keysSaveError: "write-failed",
  });
  await page.ask("keys:set", { openai: "sk-5" });
  expect(notices).toMatchObject([{ kind: "error" }]);
});

test("a chord without a modifier is never saved; a good one joins the others", async () => {
  const { page, saved } = setUp();
  const before = await page.ask("keybindings:get");
  await page.ask("keybindings:set", { toggleBar: "B" });
  expect(await page.ask("keybindings:get")).toEqual(before);
  expect(saved).toEqual([]);
  await page.ask("keybindings:set", { toggleBar: "CommandOrControl+Alt+K" });
  expect(await page.ask("keybindings:get")).toEqual({
    ...Object(before),
    toggleBar: "CommandOrControl+Alt+K",
  });
  expect(saved).toMatchObject([{ changed: ["keybindings"] }]);
});
