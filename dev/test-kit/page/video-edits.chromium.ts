/**
 * NAME     video-edits: the page of delivered edits, with a stand-in for the editing lane
 * SCOPE    Call useVideoEdits at the top of a Chromium test file. Each test says what `editing` answers.
 */
import { beforeAll, beforeEach, vi } from "vitest";
import { page } from "vitest/browser";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/app/settings.css";
import "#page/app/team-moxel/video-edits/video-edits.css";
import { byId } from "#page/app/elements.ts";
import { wireVideoEdits } from "#page/app/team-moxel/video-edits/index.ts";
import { openMainWindow, push } from "./main-window.chromium.ts";

/**
 * Repeats one character to full length: hashOf("a") is "sha256:" and 64 times "a". Different
 * characters give boards that differ by hash.
 */
export const hashOf = (digit: string) => `sha256:${digit.repeat(64)}`;
export const SAID =
  "So we took the old boat out at sunrise. Um I think it was a Tuesday. No it was a Monday and the sea was flat.";

/**
 * The removals, marker and suggestion use word and sentence positions that fit SAID: word 9 is
 * "Um", the pause follows word 8, "sunrise.", and words 9 to 15 are the second sentence. They do
 * not move with other text, so pass matching ones in `more`, which replaces whole top-level fields
 * and merges nothing inside them.
 */
export function snapshotOf(said: string, more: object = {}) {
  // A word starts every 0.4 seconds and lasts 0.3, so word 2 runs from 0.8 to 1.1.
  const words = said.split(" ").map((w, at) => ({ w, start: at * 0.4, end: at * 0.4 + 0.3 }));
  // Positions of the words that end with a full stop: 8, 15 and 25 for SAID. Words after the last
  // full stop belong to no sentence.
  const ends = words.flatMap(({ w }, at) => (w.endsWith(".") ? [at] : []));
  // A sentence begins one word after the previous end: 0 to 8, 9 to 15, 16 to 25. The first has no
  // previous end, so -1 + 1 gives 0.
  return {
    v: 1,
    words,
    sentences: ends.map((last, at) => ({ first: (ends[at - 1] ?? -1) + 1, last })),
    removals: [
      {
        id: "c1",
        from: 4,
        to: 4.3,
        kinds: ["filler"],
        reasons: ["A filler"],
        words: [9, 9],
        restore: true,
      },
      {
        id: "p1",
        from: 3.5,
        to: 5,
        kinds: ["pause"],
        reasons: [],
        after: 8,
        restore: true,
        tighten: true,
      },
    ],
    markers: [{ at: 0, sentence: 0, name: "The boat" }],
    suggestions: [{ kind: "retake", sentence: 1, first: 9, last: 15, why: "Said again" }],
    ops: ["cut_words", "cut_sentences", "restore", "tighten_pause"],
    revision: 1,
    project: "Boat talk",
    duration_s: 42,
    ...more,
  };
}

export const runOf = (runId: string, project: string, updatedAt: number) => ({
  runId,
  project,
  updatedAt,
  state: "delivered",
  library: "Films",
});
export const shot = (id: string, more: object = {}) => ({
  slot: `s-${id}`,
  shot: id,
  secs: 2.4,
  reason: "The first light",
  alternates: ["A9"],
  ...more,
});
/**
 * Only the hash varies. The other figures agree with each other: 2400 seconds of footage for 60
 * used is the ratio 40, the two sections fill the song's 60 seconds, and the plan "p1" is the
 * candidate with the higher total.
 */
export const board = (hash: string) => ({
  ok: true,
  runId: "film-1",
  state: "awaiting-storyboard",
  board: {
    hash,
    logline: "Two friends sail out, and come back with a story",
    curve: [-1, 2, 0.5, 2.5].map((valence, at) => ({ event: `e${at}`, valence })),
    clock: {
      kind: "song",
      length_s: 60,
      bpm: 119.6,
      bars: 30,
      sections: [
        { label: "Verse", s: 0, e: 30 },
        { label: "Chorus", s: 30, e: 60 },
      ],
    },
    rows: [
      { chapter: "c1", title: "Morning", tiles: [shot("A1"), shot("A2", { must_have: true })] },
      { chapter: "c2", title: "At sea", tiles: [shot("B1")] },
    ],
    footage: { used_s: 60, raw_s: 2400, ratio: 40 },
    skipped: [
      { shot: "C1", why: "Too dark to see" },
      { reason: "shaky", count: 4 },
    ],
    candidates: [
      { id: "p1", total: 8 },
      { id: "p2", total: 7 },
    ],
    plan: "p1",
    settings: { target_s: 45, aspect: "16:9", look: "film" },
    change: { credits: 0.4 },
  },
});

/** The editing lane tells the page of an edit. */
export const pushEvent = (event: object) => push("editing:event", event);
/**
 * A mock without an implementation returns undefined, not a promise, until a test gives it an
 * answer. useVideoEdits sets only list and transcript before each test, and clears no recorded
 * calls.
 */
export const editing = {
  list: vi.fn(),
  transcript: vi.fn(),
  applyOps: vi.fn(),
  openProject: vi.fn(async () => ({ ok: true })),
  openMovie: vi.fn(async () => ({ ok: true })),
  request: vi.fn(),
  storyBoard: vi.fn(),
  storyThumbs: vi.fn(),
  storyApprove: vi.fn(),
  storyOps: vi.fn(),
  brollView: vi.fn(),
  brollAnswer: vi.fn(),
};

/** Its shots have no pictures. */
export function openStoryboard(shown = board(hashOf("a"))): void {
  // Both answers are in place before the event, because the page may ask for them as soon as it
  // hears of the storyboard. The run in the event is the one that board() names.
  editing.storyThumbs.mockResolvedValue({ ok: false });
  editing.storyBoard.mockResolvedValue(shown);
  pushEvent({ type: "storyboard-open", runId: "film-1" });
}

/** Each test begins with the newest of two edits open. */
export function useVideoEdits(): void {
  beforeAll(() => {
    document.body.className = "ot";
    // The window opens before its elements are looked up and wired.
    openMainWindow({ ov: { sessionEpoch: async () => 1 }, editing });
    byId("page-edits").hidden = false;
    wireVideoEdits(() => (byId("page-edits").hidden = false));
  });
  beforeEach(async () => {
    localStorage.clear();
    // The higher updatedAt marks run-1 as the newer edit, and the event below names the same run.
    editing.list.mockResolvedValue({
      ok: true,
      runs: [runOf("run-1", "Boat talk", 2), runOf("run-0", "Harbour", 1)],
    });
    // The same transcript is returned for whichever run is asked, so opening run-0 shows these
    // words too.
    editing.transcript.mockResolvedValue({ ok: true, snapshot: snapshotOf(SAID) });
    pushEvent({ type: "delivered", runId: "run-1" });
    // Opening is asynchronous. The test body starts once the status is empty and the editor is
    // visible; if that never happens, the wait times out and the hook fails.
    await vi.waitUntil(() => status() === "" && !byId("vt-editor").hidden);
  });
}

export const status = () => byId("vt-status").textContent;
/**
 * The name must match in full, so "Cut" does not find "Cut all". The locator looks for the button
 * when it is used, not when it is made.
 */
export const button = (name: string) => page.getByRole("button", { name, exact: true });
