/**
 * NAME     studio-timeline.bench: what a long edit costs the Edit Studio's page
 * PURPOSE  The playhead moves with every frame of the movie, also over 500 cuts.
 * SCOPE    npx vitest bench --project chromium dev/bench/studio-timeline
 * NOTES    The times include the page's layout, but not the decoding of the picture.
 */
import { bench } from "vitest";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/lib/edit-studio/studio.css";
import type { Studio } from "#bridge/studio/studio.ts";
import { EditStudioShell } from "#page/lib/edit-studio/shell/index.ts";
import type { StudioState } from "#page/lib/edit-studio/studio-state.ts";
import { createPlayer } from "#page/lib/edit-studio/viewer/player.ts";

const CLIPS = 501;
const CLIP_FRAMES = 50;
const FRAMES = CLIPS * CLIP_FRAMES;
const WORDS_PER_CLIP = 5;

/**
 * Each clip fills 50 frames of the edit, and its source skips 25 more frames than the clip before.
 * Clip 2 has seq 100 to 150 and src 150 to 200. No two neighbours are continuous in the source, so
 * every joint is a real cut.
 */
const clips = Array.from({ length: CLIPS }, (_, at) => {
  const seq = { start: at * CLIP_FRAMES, end: (at + 1) * CLIP_FRAMES };
  return { seq, src: { start: seq.start + at * 25, end: seq.end + at * 25 } };
});
/**
 * Sources are in seconds at 25 frames a second, while `seq` stays in frames. Five words 0.4 s
 * apart are 10 frames apart, which fills the clip's 50 frames exactly. The first word of clip 1
 * starts at 75 / 25 = 3 s and sits at frame 50.
 */
const words = clips.flatMap(({ seq, src }) =>
  Array.from({ length: WORDS_PER_CLIP }, (_, at) => ({
    w: "word",
    start: src.start / 25 + at * 0.4,
    end: src.start / 25 + at * 0.4 + 0.3,
    seq: { start: seq.start + at * 10 },
    trim: true,
  })),
);
/**
 * The parts have to agree with each other. The first clip has no cut before it, so 501 clips give
 * 500 cuts, and each cut spans the skipped second: `cut-0` runs from 2 s to 3 s and sits at frame
 * 50. Captions refer to words by index, so caption 2 holds words 10 to 14.
 */
const state: StudioState = {
  ok: true,
  mode: "editor",
  spec: {},
  ctx: { file: { name: "Long talk.mov" }, source: { width: 1920, height: 1080 }, kit: null },
  preset: null,
  price: { state: "none", line: null, why: null },
  presets: { builtIn: [], saved: [] },
  plan: null,
  edit: {
    id: "talk",
    revision: 1,
    project: "Long talk",
    held: [],
    handlesOmitted: null,
    handles: {
      v: 1,
      words,
      cuts: clips.slice(1).map(({ seq, src }, at) => ({
        id: `cut-${at}`,
        from: src.start / 25 - 1,
        to: src.start / 25,
        at: seq.start,
        kinds: ["pause"],
        keep: true,
      })),
      captions: clips.map(({ seq }, n) => ({
        n,
        start: seq.start / 25,
        words: Array.from({ length: WORDS_PER_CLIP }, (_, at) => n * WORDS_PER_CLIP + at),
      })),
      zooms: [],
      punch_cap: 1,
    },
    spec: {
      output: { width: 1920, height: 1080 },
      rate: { num: 25, den: 1 },
      duration: FRAMES,
      media: [{ id: "camera", kind: "video", url: "data:," }],
      video: clips.map((clip) => ({ media: "camera", ...clip })),
      captions: { cues: clips.map(({ seq }) => ({ seq, text: "word word word word word" })) },
    },
  },
};

const answer = async () => state;
const none = async () => ({ ok: false, why: "none" });
/**
 * Answers any method name, so the page can call whatever it likes. The two subscriptions return
 * nothing and never fire, and everything but `state` resolves to a refusal. `then` gets a function
 * too, so awaiting the bridge itself would never settle.
 */
const bridge = new Proxy({} as Studio, {
  get: (_, name) =>
    name === "onChanged" || name === "onStep" ? () => {} : name === "state" ? answer : none,
});
document.body.className = "ot";
document.documentElement.dataset["room"] = "studio";
const mount = document.createElement("main");
mount.id = "studio";
document.body.replaceChildren(mount);
const page = EditStudioShell.start(mount, bridge);
// The state arrives through a promise, so the playhead isn't there when `start` returns. Both
// benchmarks use `?.` on it and would silently skip the layout if they ran too early.
while (!document.querySelector(".ws-playhead")) await new Promise(requestAnimationFrame);

const player = createPlayer(page, mount);
let frame = 0;
bench("the playhead's next frame over 500 cuts, within 16 ms", () => {
  // Wraps from frame 25,049 to 0, so a long run never seeks past the end.
  player.seek((frame = (frame + 1) % FRAMES));
  // Reading the box forces the layout now. Otherwise the browser would put it off until after the
  // measured time.
  document.querySelector(".ws-playhead")?.getBoundingClientRect();
});
bench("the whole page drawn anew, within 100 ms", () => {
  page.render();
  document.querySelector(".ws-playhead")?.getBoundingClientRect();
});
