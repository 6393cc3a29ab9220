/*
 * Checks how app ids and window owner names sort into system and ordinary ones, including odd
 * input such as mixed case, suffixes and values that are not strings.
 */
import { expect, test } from "vitest";
import { promptOwner, systemApp, systemOwner } from "./system-apps.ts";

test.each([
  { id: "com.apple.SecurityAgent", system: true },
  { id: "SystemSettings.exe", system: true },
  { id: "com.apple.Terminal", system: false },
  { id: "microsoft.windowsterminal_8wekyb3d8bbwe!app", system: false },
  { id: 7, system: false },
])("the app $id is a system app: $system", ({ id, system }) => {
  expect(systemApp(id)).toBe(system);
});

// Every prompt owner is a system owner too, but not the reverse. Names are normalised before
// lookup: "(TextEdit)" and ".exe" drop off, and the curly apostrophe in "d’accès" becomes a
// straight one.
test.each([
  { owner: "SecurityAgent", system: true, prompt: true },
  { owner: "Open and Save Panel Service (TextEdit)", system: true, prompt: true },
  { owner: "consent.exe", system: true, prompt: true },
  { owner: "Systemeinstellungen", system: true, prompt: false },
  { owner: "Trousseaux d’accès", system: true, prompt: false },
  { owner: "Window Server", system: false, prompt: false },
  { owner: "constructor", system: false, prompt: false },
  { owner: "", system: false, prompt: false },
  { owner: undefined, system: false, prompt: false },
])("a window of $owner: system $system, prompt $prompt", ({ owner, system, prompt }) => {
  expect({ system: systemOwner(owner), prompt: promptOwner(owner) }).toEqual({ system, prompt });
});
