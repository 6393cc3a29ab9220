import { expect, test } from "vitest";
import { pickAdapter } from "#main/platform/index.ts";
import { findEditorApp, openWithApp, pickEditorApp } from "./editor-app.ts";

test.each([
  {
    name: "skips an app of another editor",
    editor: "resolve" as const,
    ids: ["com.apple.FinalCut", " com.blackmagic-design.DaVinciResolve "],
    found: "com.blackmagic-design.DaVinciResolve",
  },
  {
    name: "finds the Premiere of any year",
    editor: "premiere" as const,
    ids: ["", "com.adobe.PremierePro.26"],
    found: "com.adobe.PremierePro.26",
  },
  { name: "finds nothing", editor: "finalcut" as const, ids: ["com.apple.iMovieApp"], found: null },
])("$name", ({ editor, ids, found }) => {
  expect(pickEditorApp(editor, ids)).toBe(found);
});

test("runs nothing for a relative file or a text that is no bundle id", async () => {
  const { apps } = pickAdapter("darwin", { run: () => Promise.reject(new Error("ran")) });
  expect(await findEditorApp("finalcut", "talk.fcpxml", { apps })).toBeNull();
  const refused = "that is not a file and app this can open";
  expect(await openWithApp("-com.apple.FinalCut", "/talk.fcpxml", { apps })).toBe(refused);
  expect(await openWithApp("com.apple.FinalCut", "talk.fcpxml", { apps })).toBe(refused);
  expect(await openWithApp("com.apple.FinalCut", "/talk.fcpxml", { apps })).toBe("ran");
});

test("an editor that answers too late has taken the file", async () => {
  const late = Object.assign(new Error("Command failed: open"), { killed: true });
  const { apps } = pickAdapter("darwin", { run: () => Promise.reject(late) });
  expect(await openWithApp("com.apple.FinalCut", "/talk.fcpxml", { apps })).toBe("");
});
