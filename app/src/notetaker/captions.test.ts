import { expect, test } from "vitest";
import { CaptionReader, parseCaptions } from "./captions.ts";

const SAID = "we can ship the new release on Friday";
const pair = (name: string, text = SAID) => ({ name, text });

test.each([
  {
    name: "fenced JSON",
    raw: `Here:\n\`\`\`json\n[{"name": "Ana Ruiz", "text": "${SAID}"}]\n\`\`\``,
  },
  { name: "its other field names", raw: `[{"speaker": " Ana  Ruiz", "caption": "${SAID} "}]` },
  { name: "a list of lines", raw: `- Ana Ruiz: ${SAID}\nunknown speaker: hm\nat 10: no` },
  { name: "a list without texts", raw: `[{"name": "Ben"}]\nAna Ruiz: ${SAID}` },
])("reads $name", ({ raw }) => {
  expect(parseCaptions(raw)).toEqual([pair("Ana Ruiz")]);
});

test.each([
  { given: "Anne-Marie O’Neil", kept: true },
  { given: "Žofie Nováková", kept: true },
  { given: "Unknown Speaker", kept: false },
  { given: "Dr. Chen", kept: true },
  { given: "ana ruiz", kept: false },
  { given: "Ana Maria de la Cruz", kept: true },
  { given: `A${"n".repeat(39)} B${"e".repeat(30)}`, kept: false },
])("takes $given for a name: $kept", ({ given, kept }) => {
  expect(parseCaptions([`${given}: hello`].join())).toEqual(kept ? [pair(given, "hello")] : []);
});

function createReader() {
  let time = 0;
  const reader = new CaptionReader({ now: () => time });
  return { reader, wait: (ms: number) => void (time += ms) };
}

test("a turn takes the name beside the same words, while the caption is recent", () => {
  const { reader, wait } = createReader();
  expect(
    reader.ingest([pair("Ana"), pair("Ana", SAID.toUpperCase()), pair("Ben", "yes we can")]),
  ).toBe(1);
  reader.ingest([pair("Ben")]);
  wait(45_000);
  expect(reader.nameFor({ text: "Ship the new release" })).toEqual({ name: "Ana", via: "caption" });
  expect(reader.nameFor({ text: "the new price is on the next page" })).toBeNull();
  wait(1);
  expect(reader.nameFor({ text: SAID })).toBeNull();
});

test("two matches settle the name of a voice, unless it keeps changing", () => {
  const { reader } = createReader();
  const speaker = "Speaker 1";
  reader.ingest([pair("Ana"), pair("Ben", "the budget is not approved yet I fear")]);
  const say = (text: string) => reader.nameFor({ text, speaker });
  say(SAID);
  expect(say("Okay.")).toBeNull();
  say(SAID);
  expect(say("Okay.")).toEqual({ name: "Ana", via: "voice" });
  for (let turn = 0; turn < 2; turn++) say("the budget is not approved yet");
  expect(say("Okay.")).toEqual({ name: "Ana", via: "voice" });
});
