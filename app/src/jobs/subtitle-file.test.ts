import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { parseSubtitles, readSubtitles } from "./subtitle-file.ts";

const folder = testFolder();
const cue = (times: string, ...lines: string[]) => [`${times}`, ...lines].join("\n");

test.each([
  {
    name: "hours may be left out",
    text: cue("01:02.500 --> 01:04.000", "Hi"),
    cues: [{ start: 62.5, end: 64, lines: ["Hi"] }],
  },
  {
    name: "a fraction is filled on the right",
    text: cue("00:00:01,5 --> 00:00:02,05", "Hi"),
    cues: [{ start: 1.5, end: 2.05, lines: ["Hi"] }],
  },
  {
    name: "markup goes",
    text: cue("00:01,0 --> 00:02,0 align:left", "{\\an8}<i>Top</i>\tleft"),
    cues: [{ start: 1, end: 2, lines: ["Top left"] }],
  },
  {
    name: "a third line joins the second",
    text: cue("00:01,0 --> 00:02,0", "a", "b", "c"),
    cues: [{ start: 1, end: 2, lines: ["a", "b c"] }],
  },
  {
    name: "an emoji counts once",
    text: cue("00:01,0 --> 00:02,0", "⛵".repeat(200)),
    cues: [{ start: 1, end: 2, lines: ["⛵".repeat(200)] }],
  },
  {
    name: "a text that is too long is skipped",
    text: cue("00:01,0 --> 00:02,0", "x".repeat(201)),
    cues: [],
    skipped: 1,
  },
  {
    name: "a cue without length is skipped",
    text: cue("00:01,0 --> 00:01,0", "Hi"),
    cues: [],
    skipped: 1,
  },
  {
    name: "three digits of hours are no time",
    text: cue("001:00:01,0 --> 001:00:02,0", "Hi"),
    cues: [],
    skipped: 1,
  },
  {
    name: "headers are not counted",
    text: "\uFEFFWEBVTT - x\r\n\r\nNOTE a\r\n\r\n7\r\n00:03,0 --> 00:04,0\r\nLater\r\n\r\n00:01,0 --> 00:02,0\r\nFirst",
    cues: [
      { start: 1, end: 2, lines: ["First"] },
      { start: 3, end: 4, lines: ["Later"] },
    ],
  },
])("$name", ({ text, cues, skipped = 0 }) => {
  expect(parseSubtitles(text)).toEqual({ cues, skipped });
});

test("keeps the first 3000 cues", () => {
  const text = Array.from({ length: 3005 }, () => cue("00:01,0 --> 00:02,0", "Hi")).join("\n\n");
  const { cues, skipped } = parseSubtitles(text);
  expect([cues.length, skipped]).toEqual([3000, 5]);
});

test("says in words why a file can't be used", async () => {
  writeFileSync(folder("Talk.SRT"), cue("00:01,0 --> 00:02,0", "Hi"));
  writeFileSync(folder("empty.vtt"), "WEBVTT");
  writeFileSync(folder("big.srt"), Buffer.alloc(2 * 1024 * 1024 + 1));
  mkdirSync(folder("folder.srt"));
  const files = ["Talk.SRT", "empty.vtt", "big.srt", "folder.srt", "none.srt", "talk.txt"];
  const answers = await Promise.all(files.map((file) => readSubtitles(folder(file))));
  expect(answers.map((answer) => (answer.ok ? answer.cues.length : answer.why))).toEqual([
    1,
    "has no captions with times",
    "is larger than a subtitle file can be",
    "is larger than a subtitle file can be",
    "could not be read",
    "is not an SRT or WebVTT file",
  ]);
});

test.each(["Où est le café, là-bas ?", "Привет, сегодня мы снимаем у реки"])(
  "reads the file of an old program on Windows: %s",
  async (words) => {
    const cyrillic = (letter: string) => String.fromCharCode(letter.charCodeAt(0) - 0x350);
    const bytes = cue("00:01,0 --> 00:02,0", words).replace(/[А-я]/g, cyrillic);
    writeFileSync(folder("old.srt"), Buffer.from(bytes, "latin1"));
    expect(await readSubtitles(folder("old.srt"))).toMatchObject({ cues: [{ lines: [words] }] });
  },
);

test.each(["\uFEFF", ""])("reads UTF-16, with or without a byte-order mark", async (start) => {
  const text = start + cue("00:01,0 --> 00:02,0", "Où est 川?");
  for (const bytes of [Buffer.from(text, "utf16le"), Buffer.from(text, "utf16le").swap16()]) {
    writeFileSync(folder("wide.srt"), bytes);
    const read = await readSubtitles(folder("wide.srt"));
    expect(read).toMatchObject({ cues: [{ lines: ["Où est 川?"] }] });
  }
});
