/*
 * Holds the decisions made around an edit to tables of input and answer: whom a spoken reply is
 * for, how a failure is told, which run a change revises, what line the user reads meanwhile, and
 * whether words about videos ask for a film, an edit, a sort or a question. Neighbouring rows
 * often differ in a single field, and that difference is the rule being held. Time is passed in as
 * a fixed `now`, so no answer depends on the clock.
 */
import { describe, expect, test } from "vitest";
import { clipsLine, teamLine } from "./cards/team-line.ts";
import { failReason } from "./run/fail-reason.ts";
import { projectRevision, RECENT_MS, revisionTarget } from "./run/revision-target.ts";
import { spokenTarget } from "./spoken-turns/spoken-target.ts";
import { storyOrEdit, wordsMode } from "./story/story-or-edit.ts";
import {
  capVerdict,
  cardLayouts,
  clipVerdict,
  fileRole,
  sourceVerdict,
} from "./story/story-source.ts";

describe("a spoken answer, with an edit's question and", () => {
  // With a consent prompt waiting, a reply that could fit both questions has to come back as
  // "which" and not as a guess. A bare lane of "yes" does, and so does a prompt of "deny".
  // `laneNamed` or `cardWords` settles it, but only while the turn holds nothing for the other
  // question. Without a prompt, a lane of "yes" or "no" is enough, even if the turn also reads as
  // "approve".
  test.each([
    { prompt: false, turn: { lane: "no", prompt: "approve", cardWords: true }, target: "lane" },
    { prompt: false, turn: { laneNamed: "yes" }, target: "none" },
    { prompt: false, turn: { lane: "maybe" }, target: "none" },
    { prompt: true, turn: { lane: "yes" }, target: "which" },
    { prompt: true, turn: { laneNamed: "yes", prompt: "approve" }, target: "which" },
    { prompt: true, turn: { prompt: "approve", cardWords: true }, target: "prompt" },
    { prompt: true, turn: { prompt: "approve", lane: "yes", cardWords: true }, target: "which" },
    { prompt: true, turn: { prompt: "deny" }, target: "which" },
    { prompt: true, turn: { laneNamed: "no" }, target: "lane" },
    { prompt: true, turn: {}, target: "none" },
  ])("a consent prompt ($prompt): $turn is for $target", ({ prompt, turn, target }) => {
    expect(spokenTarget({ ...turn, promptWaiting: prompt })).toBe(target);
  });
});

describe("what failed", () => {
  // One code can be told in several ways: dev_key_quota depends on the engine and on whether
  // speech was running, and gives null when neither is known. network_error stays "offline" even
  // during speech. The "toString" row guards the lookup against names that every object inherits.
  test.each([
    { code: "dev_key_quota", engine: "dev", reason: "dev-key-refused" },
    { code: "dev_key_quota", during: "speech", reason: "speech-refused" },
    { code: "dev_key_quota", reason: null },
    { code: "dev_key_missing", reason: null },
    { code: "audio_rejected", during: "speech", reason: "speech-refused" },
    { code: "audio_rejected", reason: null },
    { code: "rate_limited", during: "speech", reason: "speech-unavailable" },
    { code: "rate_limited", reason: "service-unavailable" },
    { code: "network_error", during: "speech", reason: "offline" },
    { code: "credits_exhausted", reason: "out-of-credits" },
    { code: "toString", reason: null },
    { code: "", reason: null },
    { code: "token_expired", reason: "signed-out" },
  ])("$code $during is told as $reason", ({ reason, ...failure }) => {
    expect(failReason(failure)).toBe(reason);
  });
});

// The recent window leaves out its far end: a run exactly RECENT_MS old is too old, and one
// delivered 5 ms in the future isn't recent either. A failed run is no edit to revise.
describe("a change goes to", () => {
  const now = 1_700_000_000_000;
  // The title is made from the run's name, so a row can put a run in front by writing "C1
  // (Ottervale r1)".
  const run = (name: string, ago = 1000, state = "delivered") => ({
    runId: name,
    state,
    project: `${name} (Ottervale r1)`,
    deliveredAt: now - ago,
  });
  // "start overlay" must not be heard as "start over", and "XC1" must not pass for "C1". The word
  // "boats" picks a run 90 seconds old over Knots, which is one second old. Sharing only "last",
  // "tea", "make" or "music" with an older title is not enough to pick it.
  test.each([
    {
      words: "okay, start over",
      front: "C1 (Ottervale r1)",
      target: { kind: "new", why: "start-over" },
    },
    { words: "start overlay", target: { kind: "revision", runId: "C2", by: "recent" } },
    { front: "C1 (Ottervale r1)", target: { kind: "revision", runId: "C1", by: "front" } },
    { front: "XC1 (Ottervale r1)", target: { kind: "new", why: "unknown-project" } },
    { front: "C1 (Ottervale r0)", target: { kind: "revision", runId: "C2", by: "recent" } },
    {
      words: "shorten my boats video",
      runs: [run("Knots"), run("Boats & tea", 90_000)],
      target: { kind: "revision", runId: "Boats & tea", by: "recent" },
    },
    {
      words: "make my last video shorter, with less tea",
      runs: [run("Knots"), run("Last tea", 90_000)],
      target: { kind: "revision", runId: "Knots", by: "recent" },
    },
    ...["make it a video for Instagram", "turn it into a music video", "make video shorter"].map(
      (words) => ({
        words,
        runs: [run("Knots"), run("How to make a music box", 90_000)],
        target: { kind: "revision", runId: "Knots", by: "recent" },
      }),
    ),
    { runs: [run("C1", RECENT_MS)], target: { kind: "new", why: "not-recent" } },
    { runs: [run("C1", -5)], target: { kind: "new", why: "not-recent" } },
    { runs: [run("C1", 5, "failed")], target: { kind: "new", why: "no-edit" } },
  ])(
    "$target for “$words” over $front",
    ({ words = "make it shorter", front = null, target, runs }) => {
      // C2 is the later of the two, so a row that expects C1 shows that the project in front wins
      // over the most recent one.
      const known = runs ?? [run("C1", 90_000), run("C2")];
      expect(revisionTarget({ words, front, now, runs: known })).toEqual(target);
    },
  );

  test("the revision that a title names", () => {
    // Revisions count from 1, so r0 names none, and neither does the five-digit r12345 or a
    // missing title.
    const titles = ["Talk (Ottervale r12)", "Talk (Ottervale r0)", "Talk (Ottervale r12345)", null];
    expect(titles.map(projectRevision)).toEqual([12, null, null, null]);
  });
});

describe("the team's line", () => {
  // Minutes are rounded: 200 s is 3.3 and 170 s is 2.8, and both read as 3. An eta of 0 adds
  // nothing. "a b" fails the id pattern because of its space, so no person is named. "Level" finds
  // the sound engineer, since personOf lowers the id, but the stage's words are looked up as
  // written and the line falls back to "on it".
  test.each([
    { given: { eta_s: 200 }, line: "Your team is on it · about 3 min left" },
    { given: { stageId: "a b" }, line: "Your team is on it" },
    {
      given: { stageId: "level", eta_s: 170 },
      line: "Your sound engineer is setting the voice level · about 3 min left",
    },
    { given: { stageId: "translate-fr" }, line: "Your captioner is translating the captions" },
    {
      given: { stageId: "looks", eta_s: 59 },
      line: "Your colourist is on it · under a minute left",
    },
    { given: { stageId: "plan", eta_s: 0 }, line: "Your creative director is on it" },
    {
      given: { stageId: "export", editorLabel: "Premiere Pro" },
      line: "Your editor is building the project",
    },
    {
      given: { stageId: "deliver-import", editorLabel: "DaVinci Resolve" },
      line: "Your finishing editor is adding the project to DaVinci Resolve",
    },
    {
      given: { stageId: "export", role: "Finisher" },
      line: "Your editor is building the Final Cut project",
    },
    { given: { stageId: "Level" }, line: "Your sound engineer is on it" },
  ])("$line", ({ given, line }) => {
    expect(teamLine(given)).toBe(line);
  });

  test("while a pile is read", () => {
    // 90 / 60 is 1.5, which Math.round takes up to 2.
    expect(clipsLine(90)).toBe("Your assistant editor is going through them · about 2 min left");
  });
});

describe("words about videos", () => {
  // Rows that add a long recording to this pile make "make a film" ambiguous, while words about
  // sorting still decide by themselves.
  const folder = { kind: "folder", videos: 12 };
  // Each verdict is the mode and its reason in one text. "can you make films?" asks what is
  // possible, and adding "of my trip" turns it into a request. With `howTo` off, the same how-to
  // question is taken as a request too. A single recording is edited even when the words say film
  // or reel, but a count of 0 videos leaves the decision to the words.
  test.each([
    { text: "can you make films?", verdict: "chat capability" },
    { text: "can you make films?", videoEnabled: false, verdict: "teach video-off" },
    { text: "can you make a film of my trip?", verdict: "story film-words" },
    { text: "could you edit it?", verdict: "edit default" },
    { text: "can you cut videos", verdict: "chat capability" },
    { text: "how do I make a film from my clips", verdict: "teach how-to" },
    { text: "how do I make a film from my clips", howTo: false, verdict: "story film-words" },
    {
      text: "make a highlight reel of my talk",
      source: { kind: "recording" },
      verdict: "edit one-recording",
    },
    { text: "make a film", source: { kind: "files", videos: 1 }, verdict: "edit one-recording" },
    { text: "make a film", source: { kind: "files", videos: 0 }, verdict: "story film-words" },
    { text: "", source: { kind: "files" }, verdict: "ask pile-no-words" },
    { text: "sort my clips and make a movie", source: folder, verdict: "organise pile-sort-words" },
    {
      text: "turn these holiday videos into something nice",
      source: folder,
      verdict: "story pile-film-words",
    },
    {
      text: "make a film",
      source: { ...folder, long_recording: true },
      verdict: "ask ambiguous-source",
    },
    {
      text: "sort out the clips",
      source: { ...folder, long_recording: true },
      verdict: "organise pile-sort-words",
    },
    { text: null, source: folder, verdict: "ask pile-no-words" },
  ])("“$text” over $source: $verdict", ({ verdict, ...request }) => {
    const { mode, why, question } = storyOrEdit(request);
    expect(`${mode} ${why}`).toBe(verdict);
    // Checked both ways: an "ask" must bring a question, and the other modes must not.
    expect(question !== undefined).toBe(mode === "ask");
  });

  // The word "story" alone doesn't ask for a film, as an Instagram story is a place to post.
  test.each([
    { text: "post it as an Instagram story", mode: null },
    { text: "turn the video clips into a film", mode: "film" },
    { text: "a recap of this webinar", mode: null },
    { text: "just sort it", mode: "organise" },
  ])("“$text” alone asks for $mode", ({ text, mode }) => {
    expect(wordsMode(text)).toBe(mode);
  });
});

describe("a story's source", () => {
  // A folder inside a library is judged by the library around it, so the paths end below the
  // bundle. "Day.FCPEvent" and "Day 1" share a bundle and still get different verdicts. A name
  // that merely contains ".app" is walked like any other folder.
  test.each([
    { path: "Movies", verdict: "not-a-path" },
    { path: "/Users/me/Pictures/Trip.photoslibrary/originals", verdict: "photos-library" },
    { path: "/Movies/Trip.fcpbundle/Day.FCPEvent", verdict: "library-store" },
    { path: "/Movies/Trip.fcpbundle/Day 1", verdict: "library" },
    { path: "/Movies/back\\slash.app.d", verdict: "walk" },
    { path: "/Movies/a.mov", isDirectory: false, verdict: "file" },
  ])("$path is $verdict", ({ verdict, ...source }) => {
    const found = sourceVerdict(source);
    // `ok` tells which field holds the verdict: the mode when the source is taken, the reason when
    // it is refused.
    expect(found.ok ? found.mode : found.why).toBe(verdict);
  });

  // C0001.MP4 is a proxy under SUB and a master under CLIP, so the name alone can't decide.
  test.each([
    { file: "PRIVATE/M4ROOT/SUB/C0001.MP4", role: "proxy" },
    { file: "PRIVATE/M4ROOT/CLIP/C0001.MP4", role: "master" },
    { file: "C0001M01.XML", role: "sidecar" },
    { file: "GX010001.LRV", role: "proxy" },
    { file: "a.MTS", role: "unsupported-video" },
    { file: ".DS_Store", role: "other" },
    { file: "notes.txt", role: "other" },
  ])("$file is a $role", ({ file, role }) => {
    // pop runs before the call, so fileRole gets the folders without the file: PRIVATE, M4ROOT and
    // SUB in the first row.
    const parents = file.split("/");
    expect(fileRole(parents.pop() ?? "", parents)).toBe(role);
  });

  test("camera cards are found at any depth, once", () => {
    // The folders hold the same file name, so only their paths can tell them apart. CLIP and SUB
    // belong to one card and must give one entry, at M4ROOT.
    const folders = [
      "Backup/PRIVATE/M4ROOT/CLIP",
      "Backup/PRIVATE/M4ROOT/SUB",
      "DCIM/100APPLE",
      "Phone",
    ].map((path) => ({ parts: path.split("/"), names: ["IMG_0001.MOV"] }));
    expect(cardLayouts(folders)).toEqual([
      { kind: "xavc-card", at: "Backup/PRIVATE/M4ROOT" },
      { kind: "phone-card", at: "DCIM/100APPLE" },
      { kind: "phone-export", at: "Phone" },
    ]);
  });

  test("a pile has a limit, and protected clips are left out", () => {
    // Both limits are inclusive: 2,000 clips and 72,000 seconds, which is 20 hours, still pass.
    expect(capVerdict({ clips: 2000, seconds: 72_000 })).toEqual({ ok: true });
    // Both limits are broken here, and the clips are the one that is told.
    expect(capVerdict({ clips: 2001, seconds: 90_000 })).toMatchObject({
      why: "clips",
      line: expect.stringContaining("That's 2,001 clips, more than the 2,000 one story can read."),
    });
    // A count that isn't a number is passed over, so the length, one second too long, decides.
    expect(capVerdict({ clips: "many", seconds: 72_001 })).toMatchObject({
      line: expect.stringContaining(
        "That's over 20 hours of footage, more than the 20 hours one story",
      ),
    });
    expect([clipVerdict({ protected: true }).ok, clipVerdict({ protected: null }).ok]).toEqual([
      false,
      true,
    ]);
  });
});
