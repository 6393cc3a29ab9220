import { expect, test } from "vitest";
import {
  announcement,
  detailPlace,
  keepOut,
  place,
  sanitizeActions,
  sanitizeRows,
  sanitizeToggles,
  skinFor,
  splitSentences,
  wordsOf,
} from "./index.ts";
import { mainAnswer } from "./build.ts";

test.each([
  ["An update is ready. Restart to use it.", ["An update is ready.", "Restart to use it."]],
  ["Version 2.5 is out", ["Version 2.5 is out"]],
  ["1. Open Settings. 2. Click Save.", ["1. Open Settings.", "2. Click Save."]],
  ["He said “Stop.” Then he left.", ["He said “Stop.”", "Then he left."]],
  ["Use a key, e.g. Tab. Then type.", ["Use a key, e.g. Tab.", "Then type."]],
  [
    "The U.S. economy grew. Is it No. 1? No. It is second.",
    ["The U.S. economy grew.", "Is it No. 1?", "No.", "It is second."],
  ],
  ["Die Frist endet am 12. Dezember.", ["Die Frist endet am 12. Dezember."]],
  ["六月です。なぜ！？「暑い。」と言った。", ["六月です。", "なぜ！？", "「暑い。」と言った。"]],
  ["यह जून है। गर्मी है।", ["यह जून है।", "गर्मी है।"]],
  ["", []],
])("%j is these sentences", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

const LONG = "Moxel reads every clip in the folder and finds the best moments of each one for you.";
test.each([
  {
    said: "a title over a line",
    text: "An update is ready. Restart to use it.",
    words: { lead: "An update is ready.", sub: "Restart to use it.", rows: [] },
  },
  {
    said: "one question, whole",
    text: "There are 3 drafts. Delete them?",
    words: { lead: "There are 3 drafts. Delete them?", sub: "" },
  },
  {
    said: "rows under a long text, its figures beneath the title",
    text: `${LONG} It cuts them. It adds titles. 12 clips · 3 minutes`,
    words: { lead: LONG, sub: "12 clips · 3 minutes", rows: ["It cuts them.", "It adds titles."] },
  },
  {
    said: "a lone sentence beside figures in the title",
    text: `${LONG} It cuts them together with music. 12 clips · 3 minutes`,
    words: { lead: `${LONG} It cuts them together with music.`, sub: "12 clips · 3 minutes" },
  },
  {
    said: "a numbered list with its numbers",
    text: "Do this: now. 1. Open Settings. 2. Click Save.",
    words: { lead: "Do this: now.", rows: ["1. Open Settings.", "2. Click Save."], numbered: true },
  },
  {
    said: "bullets, and the line that belongs to one",
    text: "Done\n• One\nmore\n• Two",
    words: { lead: "Done", rows: ["One\nmore", "Two"], numbered: false, lines: true },
  },
  {
    said: "written lines with an introduction",
    text: "Title\r\nIntro\r\n1. A\r\n2. B",
    words: { lead: "Title", sub: "Intro", rows: ["1. A", "2. B"], numbered: true },
  },
  {
    said: "no list where a plain line ends it",
    text: "Title\n1. A\nplain",
    words: { lead: "Title", sub: "1. A\nplain", rows: [], numbered: false },
  },
])("a card's words: $said", ({ text, words }) => {
  expect(wordsOf({ text })).toMatchObject(words);
});

test("a running job has its own title and line", () => {
  expect(wordsOf({ text: " ", lead: "Reading  Photos", meta: "3 of 9" })).toMatchObject({
    lead: "Reading Photos",
    sub: "3 of 9",
  });
});

test.each([
  { ids: ["agent-ask-approve", "agent-ask-deny"], main: "agent-ask-approve" },
  { ids: ["nt-consent-stop", "nt-consent-known", "nt-consent-post"], main: "nt-consent-post" },
])("the main answer is $main", ({ ids, main }) => {
  expect(mainAnswer(ids.map((id) => ({ id, label: id })))).toBe(main);
});

test("drops invalid actions, and any beyond the fourth", () => {
  const answer = (id: string, label = id, tone?: string) => ({ id, label, tone });
  const kept = sanitizeActions([
    answer("a", " Yes \n please "),
    answer("a", "again"),
    answer("b c"),
    answer("d", "  "),
    null,
    answer("e", "Delete", "danger"),
    answer("f", "F", "loud"),
    answer("g"),
    answer("h"),
  ]);
  expect(kept).toEqual([
    { id: "a", label: "Yes please" },
    { id: "e", label: "Delete", tone: "danger" },
    { id: "f", label: "F" },
    { id: "g", label: "g" },
  ]);
});

test("one bad row or tick box drops its whole list", () => {
  const row = { icon: "clock", text: "3 minutes" };
  expect(sanitizeRows([row])).toEqual([row]);
  expect(sanitizeRows(Array.from({ length: 9 }, () => row))).toBeNull();
  expect(sanitizeRows([row, { icon: "<b>", text: "x" }])).toBeNull();
  const tick = { id: "job-permit-send", label: "Send the email" };
  expect(sanitizeToggles([tick], [])).toEqual([{ ...tick, on: false }]);
  for (const bad of [
    { ...tick, on: "yes" },
    { ...tick, id: "send" },
    { ...tick, label: " " },
  ])
    expect(sanitizeToggles([{ ...tick, id: "job-permit-type" }, bad], [])).toBeNull();
  expect(sanitizeToggles([tick], [{ id: tick.id, label: "x" }])).toBeNull();
});

test.each([
  [{ text: "Saved." }, "Ottervale: Saved."],
  [{ text: "Done\n• One\n• Two" }, "Ottervale: Done. One. Two"],
  [
    { text: "Here’s how:\n1. Open File\n2. Press Share" },
    "Ottervale: Here’s how: 1. Open File. 2. Press Share",
  ],
  [
    {
      text: "Delete the file",
      actions: [
        { id: "y", label: "Delete" },
        { id: "n", label: "Keep it" },
      ],
    },
    "Ottervale asks: Delete the file. Answers: Delete, Keep it.",
  ],
  [
    { kind: "progress", lead: "Booking the room", actions: [{ id: "stop", label: "Stop" }] },
    "Ottervale: Booking the room",
  ],
])("%j is announced", (payload, said) => {
  expect(announcement(payload)).toBe(said);
});

test("a card never uses Moxel's own colour", () => {
  expect(skinFor("ask", "turquoise")).toBe("yellow");
  expect(skinFor("ask", "yellow")).toBe("turquoise");
  expect(skinFor("error", "coral")).toBe("turquoise");
  expect(skinFor(undefined, "white")).toBe("yellow");
});

const viewport = { w: 1280, h: 800 };
const character = (x: number, y: number) => ({ x, y, w: 104, h: 105 });
test.each([
  { stands: "in the lower right", moxel: character(1152, 668), tail: "br" },
  { stands: "in the lower left", moxel: character(10, 668), tail: "bl" },
  { stands: "in the upper right", moxel: character(1152, 30), tail: "tr" },
  { stands: "in the upper left", moxel: character(10, 30), tail: "tl" },
] as const)("a card beside Moxel $stands points at its head", ({ moxel, tail }) => {
  const at = place({ viewport, moxel, w: 300, h: 108, menuBar: 26 });
  expect(at.tail).toBe(tail);
  const [nearX, nearY] = [tail[1] === "r" ? at.x + 300 : at.x, tail[0] === "b" ? at.y + 108 : at.y];
  const ear = tail[1] === "r" ? moxel.x + 15 : moxel.x + moxel.w - 15;
  expect(Math.abs(nearX - ear)).toBeLessThan(16);
  expect(nearY).toBeGreaterThan(moxel.y + 18);
  expect(nearY).toBeLessThan(moxel.y + 67);
});

test("cards avoid the notch, the given words and Moxel", () => {
  const size = { w: 300, h: 108 };
  const top = character(588, 30);
  const menuBar = 30;
  const notch = keepOut(viewport, menuBar);
  const meets = (
    a: { x: number; y: number },
    b: { x: number; y: number; w: number; h: number } | null,
  ) => b && a.x < b.x + b.w && a.x + 300 > b.x && a.y < b.y + b.h && a.y + 108 > b.y;
  expect(meets(place({ viewport, moxel: top, ...size, menuBar }), notch)).toBe(false);

  const moxel = character(1152, 668);
  const words = Array.from({ length: 5 }, (_, i) => ({ x: 700, y: 560 + i * 30, w: 460, h: 16 }));
  const at = place({ viewport, moxel, ...size, menuBar, avoid: words });
  expect(words.some((word) => meets(at, word))).toBe(false);
  expect(meets(at, moxel)).toBe(false);
});

test("the full text opens on the preferred side if there is room, else on the roomier one", () => {
  const card = { x: 850, w: 300, h: 100 };
  const at = (y: number, more = {}) => detailPlace({ viewport, card: { ...card, y }, ...more });
  expect(at(600)).toEqual({ side: "up", maxH: 320 });
  expect(at(40)).toMatchObject({ side: "down" });
  expect(at(300, { hangs: true })).toMatchObject({ side: "down" });
  expect(at(300, { view: { y: 280, h: 260 } })).toEqual({ side: "down", maxH: 134 });
});
