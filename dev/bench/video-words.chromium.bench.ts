/**
 * NAME     video-words.bench: what a selection costs in the transcript of a long recording
 * PURPOSE  An edit of two hours has 20,000 words. Selecting in it must not cost a frame.
 * SCOPE    npx vitest bench --project chromium dev/bench/video-words
 * NOTES    The times include the page's layout.
 */
import { bench, describe } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/app/settings.css";
import "#page/app/team-moxel/video-edits/video-edits.css";
import { byId } from "#page/app/elements.ts";
import { wireVideoEdits, videoEditsShow } from "#page/app/team-moxel/video-edits/index.ts";

const WORDS = 20_000;
const SENTENCE = 12;

const words = Array.from({ length: WORDS }, (_, at) => ({
  w: "harbour",
  start: at,
  end: at + 0.9,
}));
const sentences = Array.from({ length: Math.ceil(WORDS / SENTENCE) }, (_, at) => ({
  first: at * SENTENCE,
  last: Math.min(WORDS, (at + 1) * SENTENCE) - 1,
}));
const snapshot = { v: 1, words, sentences, removals: [], ops: ["cut_words"], revision: 1 };
const runs = [{ runId: "edit-1", state: "delivered", project: "Harbour" }];

document.body.className = "ot";
openMainWindow({
  ov: { sessionEpoch: async () => 1 },
  editing: {
    list: async () => ({ ok: true, runs }),
    transcript: async () => ({ ok: true, snapshot }),
  },
});
byId("page-edits").hidden = false;
wireVideoEdits(() => {});
await videoEditsShow(true);

function press(key: string, shiftKey = false): void {
  const text = byId("vt-text");
  text.dispatchEvent(new KeyboardEvent("keydown", { key, shiftKey, bubbles: true }));
  text.getBoundingClientRect();
}

describe("a selection among 20,000 words, within 16 ms", () => {
  bench("the next word", () => press("ArrowRight"));
  bench("from the first to the last", () => {
    press("Home");
    press("End", true);
  });
});
