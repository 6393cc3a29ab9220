import { expect, test } from "vitest";
import { parseSettingsBody } from "./sealed-file.ts";

const marks = { cuaDefaults: 2, cuesReset: 1 };
test.each([
  {
    said: "unbinds a retired default chord and keeps a custom one",
    file: {
      ...marks,
      keybindings: { say: "CommandOrControl+Shift+S", recap: "Cmd+Alt+R", draw: "Cmd+D" },
    },
    read: { ...marks, keybindings: { say: "", recap: "Cmd+Alt+R", draw: "Cmd+D" } },
  },
  {
    said: "drops an earlier default chord, so that the new one applies",
    file: { ...marks, keybindings: { voice: "CommandOrControl+Alt+J", dictation: "Alt+F5" } },
    read: { ...marks, keybindings: { dictation: "Alt+F5" } },
  },
  {
    said: "new defaults of the agent are switched on once",
    file: { cuaDefaults: 1, cuesReset: 1, cua: { computerUse: false, pointer: false } },
    read: { ...marks, cua: { computerUse: true, background: true, pointer: false } },
  },
  {
    said: "keeps a later opt-out, even with the marker saved as text",
    file: { cuaDefaults: "2", cuesReset: 1, cua: { computerUse: false } },
    read: { cuaDefaults: "2", cuesReset: 1, cua: { computerUse: false } },
  },
  {
    said: "resets live cues to off once and keeps their dependent settings",
    file: { cuaDefaults: 2, meetingCues: true, meetingCueVision: true },
    read: { ...marks, meetingCues: false, meetingCueVision: true },
  },
  {
    said: "lists where records belong",
    file: { ...marks, keybindings: [] },
    read: { ...marks, keybindings: [] },
  },
])("$said", ({ file, read }) => {
  const once = parseSettingsBody(JSON.stringify(file));
  expect(once).toEqual(read);
  expect(parseSettingsBody(JSON.stringify(once))).toEqual(read);
});
