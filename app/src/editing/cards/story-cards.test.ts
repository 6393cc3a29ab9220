/*
 * Pins the wording that the story cards give for a read, a price, a storyboard, the questions and
 * the handover. The card tests pass small plain inputs to the functions and compare text or rows,
 * so a change of wording, order, limit or rounding shows up here. The language tests run over
 * LINE_LANGUAGES and go through linesFor, so a new language is covered as soon as it is listed.
 * The settings page is loaded as raw text, which ties the spoken lines to the label that the user
 * sees there. No test leaves state for another.
 */
import { expect, test } from "vitest";
import settingsPage from "#page/index.html?raw";
import {
  daysText,
  LINE_LANGUAGES,
  linesFor,
  readingLine,
  skippedText,
  STORY_LINES,
  storyboardCard,
  storyHandover,
  storyPriceCard,
  storyQuestions,
} from "./index.ts";

test("what a read skipped is told by its four main reasons", () => {
  // "unknown" has no words of its own, so its 50 stay out of the total too: 21 + 9 + 8 = 38. A
  // count of zero is dropped the same way.
  const skipped = { shaky: 21, blurry: 9, duplicate: 8, unknown: 50, dark: 0 };
  expect(skippedText(skipped)).toBe("38 parts skipped (shaky 21, blurry 9, copies 8)");
  // The total covers all five reasons, 5 + 4 + 3 + 2 + 1 = 15, though the fifth is not named.
  const five = { shaky: 5, blurry: 4, dark: 3, handling: 2, "too-short": 1 };
  expect(skippedText(five)).toBe("15 parts skipped (shaky 5, blurry 4, dark 3, handling 2)");
  expect(skippedText({})).toBeNull();
});

// The second case holds done down to the total, and the third shows that missing numbers take
// their pieces out of the line while the clip count stays, as 0.
test.each([
  [
    { done: 212, total: 482, cameras: 4, eta_s: 600 },
    "Reading 212 of 482 clips on your Mac · 4 cameras · about 10 min left · nothing leaves your Mac",
  ],
  [{ done: 9, total: 3 }, "Reading 3 of 3 clips on your Mac · nothing leaves your Mac"],
  [{}, "Reading 0 clips on your Mac · nothing leaves your Mac"],
])("a read at %j says %j", (read, line) => {
  expect(readingLine(read)).toBe(line);
});

// The second case spans 11 hours, which is under half a day, so it reads as one day. In the last
// case a readable end can't make up for an unreadable start.
test.each([
  ["2026-09-12", null, "12 Sep"],
  ["2026-09-12T08:00Z", "2026-09-12T19:00Z", "12 Sep"],
  ["2026-09-12", "2026-09-16", "12-16 Sep"],
  ["2026-08-30", "2026-09-02", "30 Aug-2 Sep"],
  ["some day", "2026-09-02", null],
])("from %s to %s is %s", (from, to, days) => {
  expect(daysText(from, to)).toBe(days);
});

test("a film's price card tells what leaves the Mac, and asks at most three questions", () => {
  const film = { clips: 482, credits: 20, engine: "gateway", eta_s: 600, skipped: { shaky: 2 } };
  // Skipped parts and a time are both given, so five rows are taken before the questions. Three
  // separate question rows therefore also need MAX_ROWS to be at least 8.
  const seen = storyPriceCard({ ...film, sheets: 9, stt_s: 60, needs: ["a?", "b?", "c?", "d?"] });
  expect(seen.rows?.filter(({ icon }) => icon === "asks")).toHaveLength(3);
  expect(seen.text).toContain("details of your clips, some stills from them and the speech go to");
  expect(seen.detail).toContain("still frames");
  // The sheet count is still 9 here, so this proves that no_vision wins over it.
  const unseen = storyPriceCard({ ...film, sheets: 9, no_vision: true });
  expect(unseen.text).toContain("without the pictures");
  expect(unseen.detail).toBeUndefined();
});

test("a storyboard card says the film's shape, and what a change costs", () => {
  const board = { name: "Oslo", chapters: 1, shots: 40, length_s: 95, clock: { kind: "song" } };
  const footage = { used_s: 95, raw_s: 5700, ratio: 60 };
  // The single chapter is not mentioned, and a change of 0 credits still gets its row, because
  // zero is a price and not a missing one.
  expect(storyboardCard({ ...board, footage, change: { credits: 0 } }).rows).toEqual([
    { icon: "cut", text: "40 shots, 1:35 long, cut to your song" },
    { icon: "eye", text: "Uses 1:35 of your 1:35:00 of footage (1:60)" },
    { icon: "gauge", text: "This change needs about 0 more credits" },
  ]);
  // A ratio of 1 takes the footage row away and no change means no price row, which leaves the row
  // with the film's shape.
  expect(storyboardCard({ ...board, footage: { ...footage, ratio: 1 } }).rows).toHaveLength(1);
});

test("a film asks about clocks first, and then about colour", () => {
  const cameras = ["Sony", "GoPro", "iPhone"];
  // Three cameras are given for each kind, but two are asked about per kind and three questions
  // are kept in all, so the second encoding question falls away.
  const kinds = storyQuestions({ clocks: cameras, encodings: cameras }).map(({ kind }) => kind);
  expect(kinds).toEqual(["camera-clock", "camera-clock", "encoding"]);
  const card = { name: "CARD", bytes: 12e9 };
  expect(storyQuestions({ card, music: true })[0]?.text).toContain("“CARD” (12 GB)");
});

test("a finished film says where it is", () => {
  const film = { projects: ["Oslo", "Oslo vertical"], footage: { used_s: 95, raw_s: 5700 } };
  expect(storyHandover({ ...film, imported: true, editorLabel: "Premiere Pro" })).toBe(
    "Your film is in Premiere Pro: “Oslo” and 1 more cut. It uses 1:35 of your 1:35:00 of footage.",
  );
  expect(storyHandover({})).toBe("Your film is in the results folder.");
  expect(STORY_LINES.organised("Oslo", "Trips")).toBe(
    "Your clips are in Final Cut Pro, sorted: “Oslo” in Trips.",
  );
});

test("an edit is spoken of in the language it was asked for in, else in English", () => {
  expect(linesFor("hi").reviseBlocked()).toBe("यह बदलाव नहीं हो सकता। आपका एडिट जैसा था वैसा ही है।");
  expect(linesFor("hi-Latn").reviseBlocked("the clip is too short.")).toBe(
    "Yeh badlav nahi ho sakta: the clip is too short. Aapka edit jaisa tha waisa hi hai.",
  );
  // toBe compares identity, so an unknown language must give the very same object as English. The
  // capitals in "HI" count as unknown.
  for (const language of ["HI", "fr", undefined]) expect(linesFor(language)).toBe(linesFor("en"));
});

test.each(LINE_LANGUAGES)("every line of %s says all that it is told", (language) => {
  const told = ["Talk", "Trips", "by hand"];
  for (const [key, line] of Object.entries(linesFor(language))) {
    if (typeof line === "string") expect(line, key).not.toBe("");
    else if (key === "cantYet")
      expect(Reflect.apply(line, null, [told])).toMatch(/Talk.*Trips.*by hand.* $/);
    else if (key === "reviseBlocked" || key === "blocked") continue;
    else {
      const said = String(Reflect.apply(line, null, told));
      // A function's length is the number of its declared parameters, so a line must repeat just
      // the words it has a parameter for. A parameter with a default value would not count, nor
      // would those after it.
      const named = told.slice(0, line.length);
      // Only the feature is named when the user said no to it.
      const wanted = key === "ownDeclined" ? named.slice(1) : named;
      for (const name of wanted) expect(said, key).toContain(name);
    }
  }
});

test.each(LINE_LANGUAGES)(
  "the lines of %s name the switch for acting as Settings does",
  (language) => {
    // The lazy match takes the first bold text after the switch's attribute, and the s flag lets
    // it run across line breaks in the page.
    const label = /data-switch="cua-agent">.*?<b[^>]*>([^<]+)/s.exec(settingsPage)?.[1];
    const { exportNeedsAgent, editorNeedsAgent, premiereExportNeedsAgent } = linesFor(language);
    const lines = [
      exportNeedsAgent,
      editorNeedsAgent("Resolve", "Trips"),
      premiereExportNeedsAgent("Trips"),
    ];
    for (const line of lines) expect(line).toContain(label);
  },
);
