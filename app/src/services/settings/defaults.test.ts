import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { DEFAULTS } from "./defaults.ts";
import { createSettingsStore } from "./store.ts";

const folder = testFolder();
const OURS = ["toggleVisibility", "dictation", "voice", "notetaker"] as const;

/** On a Mac: Finder, Chrome, Photoshop, Figma and macOS itself. VoiceOver's own keys are ⌃⌥, also with ⌘. */
const TAKEN = [
  { held: "alt+command", keys: "abcdfghijklmnoprstuvwy" },
  { held: "alt+command+shift", keys: "bceiklnpqstvx" },
  { held: "alt+command+control", keys: "abcdefghijklmnopqrstuvwxyz" },
];

function isTaken(accelerator: string): boolean {
  const parts = accelerator.toLowerCase().replace("commandorcontrol", "command").split("+");
  const key = parts.pop() ?? "";
  const modifiers = parts.toSorted().join("+");
  return TAKEN.some(({ held, keys }) => held === modifiers && keys.includes(key));
}

test.each(OURS)("the shortcut of %s does nothing in common apps", (action) => {
  expect(DEFAULTS.keybindings[action]).not.toBe("");
  expect(isTaken(DEFAULTS.keybindings[action] ?? "")).toBe(false);
});

test("a file that holds the older shortcuts gets the new ones", () => {
  const deps = testSettingsDeps(folder());
  const older = { voice: "CommandOrControl+Alt+J", dictation: "CommandOrControl+Alt+T" };
  createSettingsStore(deps).setSettings({ keybindings: older });
  const { keybindings } = createSettingsStore(deps).getSettings();
  expect(keybindings).toMatchObject({
    voice: DEFAULTS.keybindings["voice"],
    dictation: DEFAULTS.keybindings["dictation"],
  });
  expect(keybindings).not.toMatchObject(older);
});
