/**
 * NAME     beats.bench: parsing a long reply while it streams
 * PURPOSE  A long reply must not slow the app: the cost of one parse grows in proportion to the text.
 * SCOPE    npm run bench -- beats
 */
import { bench, describe } from "vitest";
import { extractBeats, stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { LESSON_REPLY } from "#dev/fixtures/lesson-reply.ts";

const LINES = "[SHAPE:path:10,20;30,40;50,60:a label:coral]\n[NARRATE:And so it goes on.]\n";
const REPLY = LESSON_REPLY.replace("[MSG", `${LINES.repeat(650)}[MSG`);
const TOKEN = 40;

const READERS = {
  "the visible text": stripForStream,
  "the beats": (text: string) => extractBeats(`${text}\n\`\`\``),
};

for (const [name, read] of Object.entries(READERS)) {
  describe(`${name} of a reply, within 12 ×`, () => {
    bench("peer: 5 KB", () => void read(REPLY.slice(0, 5_000)));
    bench("50 KB", () => void read(REPLY.slice(0, 50_000)));
  });
}

// A millisecond for each of its pieces.
bench("a reply of 50 KB shown piece by piece, within 1250 ms", () => {
  for (let end = TOKEN; end <= REPLY.length; end += TOKEN) stripForStream(REPLY.slice(0, end));
});
