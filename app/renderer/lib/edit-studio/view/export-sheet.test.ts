import { expect, test } from "vitest";
import { hands, LAYOUT, made } from "#dev/test-kit/studio-view.ts";
import type { MadeInput } from "./index.ts";

test.each<{ exporting: NonNullable<MadeInput["exporting"]>; line: string }>([
  { exporting: { state: "running", frac: 1.7, eta_s: 59 }, line: "100% · less than a minute left" },
  { exporting: { state: "running", frac: -0.2, eta_s: 90 }, line: "0% · about 2 min left" },
  { exporting: { state: "running", frac: 0.37, eta_s: 0 }, line: "37%" },
  {
    exporting: {
      state: "done",
      name: "Lake.mp4",
      duration_s: 32,
      bytes: 148_200_000,
      srtMissed: true,
      fontsMissed: "Futura",
    },
    line: "Lake.mp4 · 0:32 · 148 MB · Captions file not saved · Another font in place of Futura",
  },
  { exporting: { state: "failed", words: null }, line: "The export stopped" },
])("an export says $line", ({ exporting, line }) => {
  expect(made({ exporting }).sheet?.line).toBe(line);
});

test("the Export sheet offers what this edit has", () => {
  const idle = {
    exporting: { state: "idle" as const },
    finalCut: { ready: true, done: false, opening: false },
  };
  expect(made(idle).sheet).toBeNull();
  const sheet = made({ ...idle, sheet: {} }).sheet;
  expect(sheet?.rows.map(({ key }) => key)).toEqual([
    "export.codec",
    "export.captions",
    "export.fcp",
  ]);
  expect(sheet?.note).toEqual({
    text: "Not in this movie: Match Color and 1 more",
    detail: "Match Color (Final Cut’s own); A title",
  });
  const bare = { ...LAYOUT, tracks: { ...LAYOUT.tracks, captions: [] } };
  expect(
    made({ ...idle, finalCut: null, edit: bare, sheet: {} }).sheet?.rows.map(({ key }) => key),
  ).toEqual(["export.codec"]);
});

test.each<{ of: string; more: Partial<MadeInput>; line: string; keys: string[] }>([
  {
    of: "changes made by hand",
    more: { hands: hands({ count: 2 }) },
    line: "2 changes aren’t made yet, so they won’t be in this movie",
    keys: ["export.close", "export.make", "export.next"],
  },
  {
    of: "words that a caption didn't take",
    more: { hands: hands({ hasUntaken: true }) },
    line: "Your new caption words aren’t made yet, so they won’t be in this movie",
    keys: ["export.close", "export.next"],
  },
  {
    of: "a change that Moxel has",
    more: { ask: { busy: true, asked: true, change: "waiting" } },
    line: "Your change isn’t made yet, so it won’t be in this movie",
    keys: ["export.close", "export.next"],
  },
])("the Export sheet tells of $of", ({ more, line, keys }) => {
  const { sheet } = made({ exporting: { state: "idle" }, sheet: {}, ...more });
  expect(sheet?.line).toBe(line);
  expect(sheet?.actions.map(({ key }) => key)).toEqual(keys);
});
