import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { asked } from "#dev/test-kit/question.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import { TalkMode, type TalkShow } from "./index.ts";

const block = (...lines: string[]) => ["```moxel", ...lines, "```"].join("\n");
const REPLY = [
  "First the triangle.",
  block("[SHAPE:polygon:0,0;100,0;0,100]", "[NARRATE:This is the triangle.]"),
  "Now its square.",
  block("[TEXT:10,10:c²]", "[NARRATE:This is the square.]"),
  "Done.",
].join("\n");

test("a reply with a drawing for each part is drawn and narrated to its end", async () => {
  const shows: TalkShow[] = [];
  const engine = new TalkMode({
    clock: createTestClock(),
    secrets: createTestSecrets(),
    provider: {
      async stream({ onToken }) {
        for (const piece of REPLY.match(/[^]{1,5}/g) ?? []) onToken?.(piece);
        return REPLY;
      },
    },
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    readFrontmost: () => new Promise<never>(() => {}),
    listDisplays: () => [],
    captureScreen: async () => null,
  });
  engine.on("overlay:show", (show) => shows.push(show));
  await engine.commit(asked("explain pythagoras"), { intent: "teach" });

  const last = shows.at(-1)?.beats ?? [];
  expect(last.map((beat) => ("text" in beat ? beat.text : beat.kind))).toEqual([
    "shape",
    "This is the triangle.",
    "c²",
    "This is the square.",
  ]);
});

test("no piece of the second drawing is shown as text", () => {
  for (let end = 1; end <= REPLY.length; end++)
    expect(stripForStream(REPLY.slice(0, end))).not.toMatch(/[[`]/);
  expect(stripForStream(REPLY, { finished: true })).toBe(
    "First the triangle.\n\nNow its square.\n\nDone.",
  );
});
