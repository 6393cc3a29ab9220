/*
 * Pins the exact words, answers and lifetimes of the cards, from the small text helpers up to
 * whole cards. Tables of cases feed the helpers for names, times and prices first; then sheet is
 * driven directly to show how a card that is too long gives way. The later tests build plan,
 * batch, delivery and done cards from plain input and compare the text or the ids of their
 * actions. The cases share no set-up, so each can be read alone. A change of wording in the cards
 * has to be matched here.
 */
import { describe, expect, test } from "vitest";
import {
  batchCard,
  budgetCard,
  CARD_ACTIONS,
  cleanName,
  clockText,
  doneCard,
  DONE_TIMEOUT_MS,
  gapWords,
  importCard,
  MAX_CARD,
  planCard,
  priceText,
  progressLine,
  proofHandCard,
  PROOF_LINES,
  revisionCard,
} from "./index.ts";
import { colourWords, musicWords, skinWords, soundWords } from "./plan-words.ts";
import { costText } from "./price.ts";
import { bit, listBit, sheet } from "./sheet.ts";

// A zero-width space vanishes without a gap, while a line separator, a tab and an inner angle
// bracket each become a space. The last name is 61 UTF-16 units long, since the emoji takes two. A
// plain cut at 60 would leave half of the emoji, so it goes as a whole and 59 letters stay.
test.each([
  [undefined, ""],
  ["x\u200by<z>", "xy z"],
  ["a\u2028b\tc", "a b c"],
  [`${"x".repeat(59)}🎬`, "x".repeat(59)],
])("the name %j is cleaned to %j", (name, clean) => {
  expect(cleanName(name)).toBe(clean);
});

// Seconds are cut, not rounded: 3599.99 must stay "59:59" and not turn into an hour. Negative and
// missing times give null, which lets a card leave the piece out.
test.each([
  [-1, null],
  [undefined, null],
  [129.9, "2:09"],
  [3599.99, "59:59"],
  [3600, "1:00:00"],
])("%s seconds are %s", (seconds, text) => {
  expect(clockText(seconds)).toBe(text);
});

// The arguments are the most messages, the engine, the likely messages and the seconds to listen
// to. The expected figures fit three credits a message: 24 × 3 and 56 × 3, each with 1 for
// listening, give 73 and 169. "At most" goes when both figures are the same, as with 2 and 2. A
// null amount is unknown, which is not the same as 0.
test.each([
  [[56, "gateway", 24, 300], "about 73 credits, 169 at most"],
  [[2, "gateway", 2, 0], "about 6 credits"],
  [[0, "gateway", null, 100], "about 1 credit"],
  [[0, "gateway"], "no credits"],
  [[null, "gateway"], "credits unknown"],
  [[401, "gateway"], "about 1,203 credits"],
  [[null, "dev"], "credits (development build, no charge)"],
  [[4, "dev", 2, 900], "about 6 credits (development build, no charge)"],
] as const)("%j costs %s", ([credits, engine, about, listenS], text) => {
  expect(priceText(credits, engine, about, listenS)).toBe(text);
  // The "Cost: " form is compared only for a known gateway amount; the other cases are held
  // through priceText alone.
  if (engine === "gateway" && credits !== null) {
    expect(costText({ credits, engine, about, listenS })).toBe(`Cost: ${text}`);
  }
});

describe("a card", () => {
  // "word " has five characters and the last space is trimmed, so words(400) is 399 characters
  // long, with a space at every fifth place to cut at.
  const words = (length: number) => "word ".repeat(length / 5).trim();
  // Has no rank, unlike the bits that are meant to give way, so it must come out whole.
  const price = { icon: "gauge", bits: [bit("Cost: about 73 credits, 169 at most")] } as const;

  test("over the budget loses its lowest rank first, and never its price", () => {
    const card = sheet("plan", {
      title: "Edit?",
      rows: [
        { icon: "cut", bits: [bit(words(400), 1, 100)] },
        { icon: "eye", bits: [bit(words(300), 2, 20)] },
        price,
      ],
    });
    // The first line is the title, so the rows start at the second.
    const [cut = "", eye = "", cost] = card.text.split("\n").slice(1);
    expect(card.text.length).toBeLessThanOrEqual(MAX_CARD);
    // The bit of rank 1 falls from 399 characters to under 260, while the one of rank 2 keeps over
    // 290 of its 299.
    expect(cut.length).toBeLessThan(260);
    expect(eye.length).toBeGreaterThan(290);
    expect(cost).toBe("• Cost: about 73 credits, 169 at most");
  });

  test("leaves a row out once nothing but its dots would be left", () => {
    // 160 characters without a space leave no word boundary to cut at, and the 589 characters
    // beside them have no rank.
    const card = sheet("plan", {
      title: "Edit?",
      rows: [
        { icon: "cut", bits: [bit("unbroken".repeat(20), 1)] },
        { icon: "eye", bits: [bit(words(590))] },
        price,
      ],
    });
    // The `m` flag makes `$` match at each line's end, so a bare "• …" is caught in any row.
    expect(card.text).not.toMatch(/• …$/m);
  });

  test("shows fewer items of a list before it cuts an item", () => {
    const names = Array.from({ length: 30 }, (_, at) => `the recording number ${at + 1}`);
    const row = { icon: "folder", bits: [listBit(names, (list) => list, 1)] } as const;
    const card = sheet("plan", { title: "Edit?", rows: [row, price] });
    expect(card.text).toMatch(/the recording number \d+ and \d+ more\n/);
    // Even with `first: 0` one name is shown, so the list can't shrink to a bare number.
    expect(listBit(names, (list) => list, 1, { first: 0 })?.text()).toBe(
      "the recording number 1 and 29 more",
    );
  });

  test("splits a long row at a clause, but never a list", () => {
    // 119 and 124 characters, joined by "; ". The split falls there and the separator is dropped
    // from both rows.
    const clauses = `${words(120)}; ${words(125)}`;
    const plain = sheet("plan", { title: "Edit?", rows: [{ icon: "eye", bits: [bit(clauses)] }] });
    expect(plain.rows).toEqual([
      { icon: "eye", text: words(120) },
      { icon: "eye", text: words(125) },
    ]);
    // The same text as a single item: only its being a list keeps it in one piece, and `rows` is
    // then left undefined.
    const list = listBit([clauses], (items) => items, 1);
    const card = sheet("plan", { title: "Edit?", rows: [{ icon: "eye", bits: [list] }] });
    expect(card.rows).toBeUndefined();
  });

  test("has answers of its own, with ids that no other kind of card means otherwise", () => {
    const labels = new Map<string, string>();
    for (const [kind, actions] of Object.entries(CARD_ACTIONS)) {
      expect(actions.length).toBeLessThanOrEqual(4);
      for (const { id, label } of actions) {
        expect(label.length).toBeLessThanOrEqual(30);
        // An id seen for the first time falls back to its own kind and passes. On a second sight
        // the map gives the earlier kind, which is allowed for "video-story-approve" alone: under
        // "storyboard" it yields "story-price". This relies on "story-price" standing before
        // "storyboard" in the table.
        expect(labels.get(id) ?? kind).toBe(id === "video-story-approve" ? "story-price" : kind);
        if (!labels.has(id)) labels.set(id, kind);
      }
    }
    const file = { folder: "Edits", editor: "Premiere Pro" };
    // The order matters: if doneCard wrote the editor's name into the shared table, the next card
    // would no longer say plain "Open".
    expect(doneCard({ file }).actions[0]?.label).toBe("Open in Premiere Pro");
    expect(doneCard({ file: {} }).actions[0]?.label).toBe("Open");
  });

  test("offers nothing on Windows that only a Mac has", () => {
    const labels = (edit: Parameters<typeof doneCard>[0]) =>
      doneCard({ ...edit, onWindows: true }).actions.map(({ label }) => label);
    // The button to open the project goes for both of these editors, since Windows keeps it only
    // for the label in EDITOR_LABELS.resolve.
    expect(labels({ file: { editor: "Final Cut Pro" } })).toEqual(["Show in Explorer", "Done"]);
    expect(labels({ file: { editor: "Premiere Pro" } })).toEqual(["Show in Explorer", "Done"]);
    expect(labels({ file: { editor: "DaVinci Resolve" } })).toContain("Open in DaVinci Resolve");
    // `finalCut: true` doesn't bring the button back, because doneCard also asks that it isn't
    // Windows.
    expect(labels({ inEditor: true, finalCut: true })).toEqual(["Show the edit"]);
  });
});

// Beats per minute and file endings are dropped, while "(licensed)" and "(yours)" are kept. A
// sound note that can't be read gives a general sentence. The functions run while the table is
// built, so a throw stops the file from loading and doesn't fail just one case.
test.each([
  [
    musicWords("Music: a 92 BPM bed of soft piano, ducked under the voice (licensed)"),
    "A music bed of soft piano under your voice (licensed)",
  ],
  [
    musicWords("Music: “My song.mp3”, ducked under the voice (yours)."),
    "Your music “My song” under your voice (yours)",
  ],
  [musicWords("Music: 120 BPM loops from “beat.wav” play"), "Loops from “beat” play"],
  [
    soundWords(
      "Frame: cropped (the 9:16 frame asked for). The picture follows you. Sound: at its recorded level.",
    ),
    "Reframed to vertical, following you. Your voice, kept at its recorded level",
  ],
  [soundWords("nothing known"), "Your sound engineer looks after your voice"],
  [
    skinWords("Skin: held until Final Cut checks it once.", { checkOff: true, pc: true }),
    "Skin: held in this version. Nothing from your recording leaves this PC",
  ],
  [
    skinWords("Skin: a Natural touch-up; none when no face is found."),
    "A natural skin touch-up you can change or switch off; none if there’s no face",
  ],
  [
    colourWords(
      "Style from your reference (its style only): a shot every 2.5 s, -14 LUFS, its colours. Colour: warm film, checked against your clips.",
    ),
    "In the style of your video to match: its pace as punch-ins, its voice level and its colour. Warm film, as a look you can switch off",
  ],
])("a plan's note is said as %j", (said, words) => {
  expect(said).toBe(words);
});

// 750 s reads "12:30", 180 s "About 3 min", and the project loses its bracketed ending. The price
// is that of the first case of the price table.
test("a plan card says the work, the time and the cost, the same each time", () => {
  const plan = {
    name: "C0004",
    duration_s: 750,
    rate: { num: 25, den: 1 },
    width: 1920,
    height: 1080,
    description: "a tight cut with bold captions",
    sound: "Sound: steady.",
    project: "C0004 (Ottervale r1)",
    library: "Trips",
    blocked: [{ ask: "eye contact", why: "no step changes where your eyes look" }],
    eta_s: 180,
    credits: 56,
    about: 24,
    engine: "gateway",
    listen_s: 300,
    stills: true,
  };
  const card = planCard(plan);
  expect(card.text).toBe(
    [
      "Edit “C0004”?",
      "12:30 · 1920 × 1080 · 25 fps",
      "• A tight cut with bold captions",
      "• Your voice, set to a steady level",
      "• Makes the project “C0004” in your Trips library",
      "• Not yet: eye contact (no step changes where your eyes look)",
      "• About 3 min",
      "• Cost: about 73 credits, 169 at most",
    ].join("\n"),
  );
  expect(card.rows).toHaveLength(6);
  // What follows from `stills` is told in the detail, not in the card's text.
  expect(card.detail).toContain("still frames");
  // A second call with the same input must give an equal card, so planCard may neither change its
  // input nor carry state over.
  expect(planCard(plan)).toEqual(card);
});

test("a batch is priced on one card, and names what is left out", () => {
  const names = ["a", "b", "c", "d", "e", "f"];
  // The two that failed are named but not counted: the batch stays 6, of which four are named.
  const { text, batch } = batchCard({ names, failed: ["x", "y"], credits: 10, engine: "gateway" });
  expect(batch).toBe(6);
  expect(text).toContain("Edit these 6 recordings?");
  expect(text).toContain("a, b, c, d and 2 more");
  expect(text).toContain("Left out, because they couldn’t be read: x and y");
});

// Each case looks for a part of the text, so other rows may change freely. A failed check with a
// label takes the place of the general "qc-failed" words, and a gap without words still says that
// something is open.
test.each([
  [importCard({ project: "Talk", library: "Trips", more: 2 }), "“Talk” and 2 clip projects"],
  [budgetCard({ more: 1.2 }), "About 6 more credits"],
  [budgetCard({ name: "Talk" }), "I can’t say how much more Talk needs."],
  [
    revisionCard({ project: "Talk (Ottervale r1)" }),
    "Makes a new project; the old one stays as it is",
  ],
  [
    revisionCard({ project: "Talk (Ottervale r3)" }),
    "Makes version 3; the one before stays as it is",
  ],
  [revisionCard({ changes: ["a", "b", "c", "d", "e", "f"] }), "Redoes a, b, c, d, e and 1 more"],
  [
    doneCard({ movie: { name: "C0004", duration_s: 129 }, passed: 3 }),
    "C0004 · 2:09 · checked by your producer",
  ],
  [
    doneCard({ gaps: ["qc-failed"], failed: ["the length"] }),
    "One thing needs your eye: the length",
  ],
  [doneCard({ gaps: ["qc-failed"] }), "the movie didn’t pass every check"],
  [doneCard({ gaps: ["unheard-of"] }), "One thing needs your eye: something was left open"],
  [
    doneCard({ gaps: ["export-declined"] }),
    "Your edit is ready.\n“your edit”\n• There’s no movie, as you said",
  ],
  [proofHandCard({ kinds: ["curves", "custom-lut"] }), "they stay out of your edits"],
  [proofHandCard({ kinds: ["?"] }), "Only you can show Final Cut one effect."],
])("the card %j", (card, words) => {
  expect(card.text).toContain(words);
});

test("no yes is offered to an amount that is not known", () => {
  // With null the card keeps its no, so it can still be answered.
  const idsOf = (more: number | null) => budgetCard({ more }).actions.map(({ id }) => id);
  expect(idsOf(4)).toEqual(["video-budget-yes", "video-budget-no"]);
  expect(idsOf(null)).toEqual(["video-budget-no"]);
});

test("a finished movie's card leaves by itself; one with something to do stays", () => {
  // A timeout of 0 marks a card that stays until it is answered.
  expect(doneCard({ movie: {} }).timeoutMs).toBe(DONE_TIMEOUT_MS);
  expect(doneCard({ file: {} }).timeoutMs).toBe(0);
  const ids = doneCard({ inEditor: true, finalCut: false }).actions.map(({ id }) => id);
  expect(ids).toEqual(["video-show-edit"]);
});

test("lines count no further than there is", () => {
  // Step 12 of 11 is held at 11. A total of 0 isn't a positive count, so the step is left out.
  expect(progressLine({ name: "C0004", done: 12, total: 11, eta_s: 180 })).toBe(
    "Editing C0004 · step 11 of 11 · about 3 min left",
  );
  expect(progressLine({ done: 1, total: 0 })).toBe("Editing your recording");
  // Only the first three held effects are named; "d" goes without a mention.
  expect(PROOF_LINES.proven([], ["a", "b", "c", "d"])).toBe(
    "Final Cut confirmed nothing yet. Still held: a, b, c.",
  );
  // A line in the user's language replaces the English one, and the gap "?" has no words and drops
  // out.
  const lines = { automationOff: "अनुमति बंद है" };
  expect(gapWords(["automation-off", "qc-unchecked", "?"], lines)).toBe(
    "अनुमति बंद है; the movie wasn’t checked",
  );
});
