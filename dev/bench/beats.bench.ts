/**
 * NAME     beats.bench: what reading a long reply costs while it arrives
 * PURPOSE  a model that writes and writes must not slow the app: one look costs in proportion to the text so far
 * SCOPE    npx vitest bench --project node dev/bench/beats
 */
import { bench, describe } from "vitest";
import { extractBeats, stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { LESSON_REPLY } from "#dev/fixtures/lesson-reply.ts";

const LINES = "[SHAPE:path:10,20;30,40;50,60:a label:coral]\n[NARRATE:And so it goes on.]\n";
const REPLY = LESSON_REPLY.replace("[MSG", `${LINES.repeat(650)}[MSG`);
const TOKEN = 40;

describe.each([12_500, 25_000, 50_000])("a reply of %i characters", (size) => {
  bench("one look at what may be shown", () => {
    stripForStream(REPLY.slice(0, size));
  });
  bench("one read of its beats", () => {
    extractBeats(`${REPLY.slice(0, size)}\n\`\`\``);
  });
});

bench("a reply of 50 KB shown piece by piece", () => {
  for (let end = TOKEN; end <= REPLY.length; end += TOKEN) stripForStream(REPLY.slice(0, end));
});
