import { expect, test } from "vitest";
import { createGlobalShortcuts } from "./global-shortcuts.ts";

test.each([
  { hasAltGr: false, registered: ["CommandOrControl+Alt+N", "Ctrl+Alt+F9", "Ctrl+Shift+N"] },
  { hasAltGr: true, registered: ["Ctrl+Alt+F9", "Ctrl+Shift+N"] },
])("leaves the letters typed with AltGr to the user: $hasAltGr", ({ hasAltGr, registered }) => {
  const keys: string[] = [];
  const accelerators = ["CommandOrControl+Alt+N", "Ctrl+Alt+F9", "Ctrl+Shift+N"];
  createGlobalShortcuts({
    keys: { register: (accelerator) => keys.push(accelerator) > 0, unregisterAll: () => {} },
    shortcuts: () => accelerators.map((accel) => ({ action: "notetaker", accel })),
    hasAltGr: () => hasAltGr,
    press: () => {},
    escapeLost: () => {},
  }).registerGlobalShortcuts();
  expect(keys).toEqual(registered);
});
