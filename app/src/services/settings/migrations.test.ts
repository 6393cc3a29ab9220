import { expect, test } from "vitest";
import { parseSettingsBody } from "./sealed-file.ts";

const marks = { cuaDefaults: 2, cuesReset: 1 };
test.each([
  {
    said: "a retired chord is given back, one of the user's own stays",
    file: {
      ...marks,
      keybindings: { say: "CommandOrControl+Shift+S", recap: "Cmd+Alt+R", draw: "Cmd+D" },
    },
    read: { ...marks, keybindings: { say: "", recap: "Cmd+Alt+R", draw: "Cmd+D" } },
  },
  {
    said: "new defaults of the agent are switched on once",
    file: { cuaDefaults: 1, cuesReset: 1, cua: { computerUse: false, pointer: false } },
    read: { ...marks, cua: { computerUse: true, background: true, pointer: false } },
  },
  {
    said: "an off chosen afterwards stays, also beside a marker saved as text",
    file: { cuaDefaults: "2", cuesReset: 1, cua: { computerUse: false } },
    read: { cuaDefaults: "2", cuesReset: 1, cua: { computerUse: false } },
  },
  {
    said: "live cues go back to off once, what hangs on them stays",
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
