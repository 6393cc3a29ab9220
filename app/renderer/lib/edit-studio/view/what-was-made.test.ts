/*
 * Checks that the summary of a made edit follows what is in the movie and not the plan it started
 * from.
 */
import { expect, test } from "vitest";
import { defaultSpec } from "#main/jobs/edit-spec/index.ts";
import { EditStudioEdited } from "../edited/index.ts";
import { EditStudioSections } from "../sections/index.ts";
import { EditStudioView } from "./index.ts";

test("a version without cuts and punch-ins isn't said to have them", () => {
  const whole = { start: 0, end: 1500 };
  // The one clip shows source frames 0 to 1500 at those same frames, so nothing is cut out, and it
  // has no crop.
  const edit = EditStudioEdited.fromSpec({
    output: { width: 1920, height: 1080 },
    rate: { num: 25, den: 1 },
    duration: 1500,
    video: [{ media: "camera", seq: whole, src: whole }],
    captions: { cues: [{ seq: whole, text: "Like glass" }] },
  });
  const { card, timeline } = EditStudioView.build({
    sections: EditStudioSections.list(),
    spec: defaultSpec(), // the plan of version 1, before "keep the pauses" and "no punch-ins"
    ctx: { editor: "finalcut", source: { width: 3840, height: 2160, duration_s: 60 }, kit: null },
    part: "overview",
    made: { edit, version: 3, history: null },
  });
  expect(timeline.note).toBe("Version 3");
  if (card.kind !== "overview") return expect.fail(card.kind);
  // The sentence comes in pieces, so they are joined before the search.
  const said = card.words.map(({ text }) => text).join("");
  expect(said).not.toMatch(/pauses|punch-ins/);
});
