import { expect, test } from "vitest";
import { LESSON_REPLY } from "#dev/fixtures/lesson-reply.ts";
import {
  extractBeats,
  groupBeatsIntoScenes,
  parseBeat,
  parseScript,
  WALKTHROUGH_MAX_SCENES,
  stripForStream,
} from "./index.ts";

test("splits a lesson's reply into prose and beats", () => {
  const { rest, beats } = extractBeats(LESSON_REPLY);
  expect(rest).toBe(
    "[LANG:en]The squares on the two short sides fill the one on the long side.\n\n" +
      "Try it with your own numbers. [POINT:none]",
  );
  expect(beats.map((beat) => (beat.kind === "shape" ? beat.shape : beat.kind))).toEqual(
    (
      "copy step polygon text narrate step polygon polygon text lang narrate step target " +
      "ellipse curve arrow sketch msg point"
    ).split(" "),
  );
});

test.each([
  {
    line: "[SHAPE:path:180,360;260,360;340,360::pink]",
    beat: {
      kind: "shape",
      shape: "path",
      coords: [
        [180, 360],
        [260, 360],
        [340, 360],
      ],
      label: "",
      color: "pink",
    },
  },
  {
    line: "  [ shape : Circle : 400, -3.5 ; 480,300 : Step 2: Send ] and then",
    beat: {
      kind: "shape",
      shape: "circle",
      coords: [
        [400, -3.5],
        [480, 300],
      ],
      label: "Step 2: Send",
    },
  },
  {
    line: "[SHAPE:line:1,2;x,9;3,4:orange]",
    beat: {
      kind: "shape",
      shape: "line",
      coords: [
        [1, 2],
        [3, 4],
      ],
      label: "orange",
    },
  },
  {
    line: "[SHAPE:square:0,100;100,100:a²]",
    beat: {
      kind: "shape",
      shape: "polygon",
      coords: [
        [0, 100],
        [0, 0],
        [100, 0],
        [100, 100],
      ],
      label: "a²",
      square: true,
    },
  },
  {
    line: "[SHAPE:square:0,100;100,100;60,180]",
    beat: {
      kind: "shape",
      shape: "polygon",
      coords: [
        [0, 100],
        [0, 200],
        [100, 200],
        [100, 100],
      ],
      label: "",
      square: true,
    },
  },
  {
    line: "[TEXT:200,180:the ratio 3:2 on [0, 1):orange]",
    beat: { kind: "text", x: 200, y: 180, text: "the ratio 3:2 on [0, 1)", color: "orange" },
  },
  {
    line: "[TEXT:200,180:all x in (0, 1]:orange]",
    beat: { kind: "text", x: 200, y: 180, text: "all x in (0, 1]", color: "orange" },
  },
  { line: "[STEP:Next] [POINT:none]", beat: { kind: "step", text: "Next" } },
  {
    line: "[TARGET:n4:Save as: PDF:mark=cross:edge=Left:step=3:intent=warn]",
    beat: {
      kind: "target",
      token: "n4",
      label: "Save as: PDF",
      mark: "cross",
      edge: "left",
      step: 3,
      intent: "warn",
    },
  },
  { line: "[STEP]", beat: { kind: "step", text: "" } },
  { line: "[LANG:ES-419]", beat: { kind: "lang", lang: "es-419" } },
  { line: "[POINT:none]", beat: { kind: "point", none: true } },
  { line: "[POINT:10,20:Send]", beat: { kind: "point", x: 10, y: 20, label: "Send" } },
  { line: "[NARRATE:still being wr", beat: null },
  { line: "[SHAPE:circle:here]", beat: null },
  { line: "[SHAPE:line:400,300480300]", beat: null },
  { line: "[TASK:open the mail]", beat: null },
  { line: "See [SHAPE:line:1,2;3,4]", beat: null },
  { line: undefined, beat: null },
])("reads $line", ({ line, beat }) => {
  expect(parseBeat(line)).toEqual(beat);
});

const BEAT = "[NARRATE:Look here.]";

test.each([
  {
    form: "a fence glued to its last beat",
    reply: `Before.\n\`\`\`moxel\n${BEAT}\`\`\`\nAfter.`,
    rest: "Before.\n\nAfter.",
  },
  {
    form: "a heading, up to the next one",
    reply: `## Moxel: the plan\n${BEAT}\n# More\nWords.`,
    rest: "# More\nWords.",
  },
  {
    form: "a bare marker, with prose after its lines",
    reply: `Before.\nmoxel\n${BEAT}\nAfter.`,
    rest: "Before.\n\nAfter.",
  },
  {
    form: "a fence without beats, then a heading",
    reply: `\`\`\`moxel\nhm\n\`\`\`\n### moxel\n${BEAT}`,
    rest: "```moxel\nhm\n```",
  },
  {
    form: "a fence that was cut off in mid-beat",
    reply: `Before.\n\`\`\`moxel\n${BEAT}\n[SHAPE:line:1,2;3`,
    rest: "Before.",
  },
  {
    form: "a fence that was never closed, with a closing tag",
    reply: `\`\`\`moxel\n\n${BEAT}\nAfter. [POINT:none]`,
    rest: "After. [POINT:none]",
  },
  {
    form: "lines that end as on Windows",
    reply: `Before.\r\n\`\`\`moxel\r\n${BEAT}\r\n\`\`\`\r\nAfter.`,
    rest: "Before.\n\nAfter.",
  },
])("finds the script of $form", ({ reply, rest }) => {
  expect(extractBeats(reply)).toEqual({ rest, beats: [{ kind: "narrate", text: "Look here." }] });
});

test.each([
  "## Moxel can help\nJust ask.",
  `#### Moxel\n${BEAT}`,
  "moxel\nis his name",
  "```moxel\nhm",
])("keeps %j as prose", (reply) => {
  expect(extractBeats(reply)).toEqual({ rest: reply, beats: [] });
});

test("steps open scenes, and a scene without beats is none", () => {
  const scenes = groupBeatsIntoScenes(
    parseScript(`${BEAT}\n[STEP:A]\n${BEAT}\n${BEAT}\n[STEP:B]\n[STEP:C]\n${BEAT}\n[STEP:D]`),
  );
  expect(scenes.map(({ title, beats }) => [title, beats.length])).toEqual([
    ["", 1],
    ["A", 2],
    ["C", 1],
  ]);

  const long = groupBeatsIntoScenes(parseScript(`[STEP:x]\n${BEAT}\n`.repeat(99)));
  expect(long).toHaveLength(WALKTHROUGH_MAX_SCENES);
});

test.each([
  { slip: "its lines are a list", lines: ["```moxel", "- [NARRATE:A.]", "- [TEXT:1,2:x]", "```"] },
  {
    slip: "it begins on the fence's line",
    lines: ["```moxel [NARRATE:A.]", "[TEXT:1,2:x]", "```"],
  },
  {
    slip: "its points stand in brackets",
    lines: ["```moxel", "[NARRATE:A.]", "[TEXT:(1,2):x]", "```"],
  },
  { slip: "its fence has no name", lines: ["```", "[NARRATE:A.]", "[TEXT:1,2:x]", "```"] },
])("a drawing is read although $slip, and the words after it stay", ({ lines }) => {
  const reply = ["Hi.", ...lines, "Done."].join("\n");
  expect(extractBeats(reply).beats).toMatchObject([
    { kind: "narrate", text: "A." },
    { kind: "text", x: 1, y: 2, text: "x" },
  ]);
  expect(stripForStream(reply, { finished: true })).toBe("Hi.\n\nDone.");
});
