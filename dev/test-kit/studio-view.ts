/**
 * NAME     studio-view: what the Edit Studio shows, for a plan and for an edit that was made of it
 * SCOPE    build and made, whose records a test changes; hands, for changes made by hand
 */
import { defaultSpec } from "#main/jobs/edit-spec/index.ts";
import { EditStudioEdited } from "#page/lib/edit-studio/edited/index.ts";
import { EditStudioSections, type StudioContext } from "#page/lib/edit-studio/sections/index.ts";
import {
  type EditorInput,
  EditStudioView,
  type HandInput,
  type HandModel,
  type MadeInput,
} from "#page/lib/edit-studio/view/index.ts";

export const CTX: StudioContext = {
  editor: "finalcut",
  file: { name: "Lake.mov" },
  source: { width: 3840, height: 2160, duration_s: 61, fps: "30000/1001" },
  kit: null,
};

/**
 * The spread comes last, so a test replaces whole fields of the input, such as `spec` or `part`,
 * and keeps the rest.
 */
export const build = (more: Partial<EditorInput> = {}) =>
  EditStudioView.build({
    sections: EditStudioSections.list(),
    spec: defaultSpec(),
    ctx: CTX,
    part: "overview",
    ...more,
  });

export const span = (start: number, end: number) => ({ start, end });
/**
 * Times are in frames at 25 a second: 1500 frames are 60 s. The second clip follows at 500 in the
 * edit but starts at 700 in the recording, so 200 frames, or 8 s, were cut out between the two.
 */
export const SPEC = {
  output: { width: 1920, height: 1080 },
  rate: { num: 25, den: 1 },
  duration: 1500,
  video: [
    { media: "camera", seq: span(0, 500), src: span(0, 500) },
    { media: "camera", seq: span(500, 1500), src: span(700, 1700) },
  ],
  captions: { cues: [{ seq: span(0, 100), text: "Like glass" }] },
};
export const LAYOUT = EditStudioEdited.fromSpec(SPEC, {
  held: [
    { what: "Match Color", why: "Final Cut’s own" },
    { what: "A title", why: "" },
  ],
});
export const MADE: MadeInput = {
  edit: LAYOUT,
  version: 2,
  history: { back: { version: 1 }, forward: null },
};
/**
 * Fields are replaced whole, not merged deeper: a test that gives `history` must give both `back`
 * and `forward`.
 */
export const made = (more: Partial<MadeInput> = {}, part = "overview") =>
  build({ part, made: { ...MADE, ...more } });

/**
 * The same edit as in `SPEC`. The positions fit whole percentages of its 1500 frames, rounded
 * down: frame 500 gives 33, frame 100 gives 6. A change to the lengths in `SPEC` has to be carried
 * over here by hand.
 */
export const MODEL: HandModel = {
  editable: true,
  fps: 25,
  items: {
    video: [
      { kind: "clip", id: "clip-0", n: 1, start: 0, end: 500, from: 0, to: 33, at: "0:00 to 0:20" },
      { kind: "cut", id: "c1", frame: 500, at: 33, kinds: ["pause"], keep: true },
    ],
    captions: [
      {
        kind: "caption",
        id: "caption-1",
        start: 0,
        end: 100,
        from: 0,
        to: 6,
        text: "Like glass",
        label: "Like glass",
      },
    ],
  },
};
export const hands = (more: Partial<HandInput>): HandInput => ({
  model: MODEL,
  // No item has a change made by hand unless the test gives its own `stateOf` and `count`.
  stateOf: () => null,
  count: 0,
  ...more,
});
