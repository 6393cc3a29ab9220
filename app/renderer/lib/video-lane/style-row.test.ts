import { expect, test } from "vitest";
import { MyStyle } from "./style-row.ts";

const style = { name: " ", evidence: [{ kind: "project" }, { kind: "video" }, { kind: "video" }] };

test.each([
  [
    { ok: true, style, errors: ["a.mov: it has no sound", "b.mov: gone"] },
    "Saved. 2 files couldn’t be read: a.mov: it has no sound.",
  ],
  [{ ok: false, error: "untrusted" }, "No style was learned. Try again."],
  [{ ok: false, errors: ["a\nb"] }, "No style was learned: a b."],
  [{ ok: false, error: "Sign in to Ottervale." }, "Sign in to Ottervale to learn your style."],
  [null, "No style was learned. Try again."],
])("%j is told as %j", (answer, note) => {
  expect(MyStyle.outcome(answer).note).toBe(note);
});

test("a style names what it was learned from", () => {
  const saved = "“My style”, learned from 1 project and 2 videos";
  expect(MyStyle.savedLine(style)).toBe(saved);
  expect(MyStyle.savedLine({ name: "My style", samples: ["project", "video", "video"] })).toBe(
    saved,
  );
  expect(MyStyle.savedLine({ name: "x".repeat(80), samples: [] })).toBe(`“${"x".repeat(60)}”`);
});
