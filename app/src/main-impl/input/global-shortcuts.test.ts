import { expect, test } from "vitest";
import { createGlobalShortcuts } from "./global-shortcuts.ts";

test.each([
  {
    languages: ["en-US", "de"],
    registered: ["CommandOrControl+Alt+N", "Ctrl+Alt+F9", "Ctrl+Shift+N"],
  },
  { languages: ["en-US", "pl-PL"], registered: ["Ctrl+Alt+F9", "Ctrl+Shift+N"] },
])("leaves the letters typed with AltGr to the user of $languages", ({ languages, registered }) => {
  const keys: string[] = [];
  const accelerators = ["CommandOrControl+Alt+N", "Ctrl+Alt+F9", "Ctrl+Shift+N"];
  createGlobalShortcuts({
    keys: { register: (accelerator) => keys.push(accelerator) > 0, unregisterAll: () => {} },
    shortcuts: () => accelerators.map((accel) => ({ action: "notetaker", accel })),
    altGrLanguages: () => languages,
    press: () => {},
    escapeLost: () => {},
  }).registerGlobalShortcuts();
  expect(keys).toEqual(registered);
});
