import { expect, test } from "vitest";
import { createAudioFeed } from "./audio-feed.ts";

test("notes receive both sides of a call, but not dictation, requests to Moxel or non-audio data", () => {
  const heard: unknown[] = [];
  const world = { capturing: true, dictating: false, isMoxelAsked: false };
  const pushAudio = createAudioFeed({
    ears: () => ({
      capturing: () => world.capturing,
      isMoxelAsked: () => world.isMoxelAsked,
      noteFrame: (side) => side === "you" && heard.push("mic"),
      push: (side, frame) => heard.push([side, ...frame]),
    }),
    dictating: () => world.dictating,
  });
  const samples = new Int16Array([9, 1, 2]).subarray(1);
  pushAudio("you", samples);
  pushAudio("them", Buffer.from([3]));
  for (const junk of [7, null, { length: 2 }, "ab"]) pushAudio("them", junk);
  world.dictating = true;
  pushAudio("you", samples);
  pushAudio("them", samples.buffer);
  Object.assign(world, { dictating: false, isMoxelAsked: true });
  pushAudio("you", samples);
  pushAudio("them", Buffer.from([4]));
  world.capturing = false;
  pushAudio("them", samples);
  expect(heard).toEqual([
    "mic",
    ["you", 1, 0, 2, 0],
    ["them", 3],
    "mic",
    ["them", 9, 0, 1, 0, 2, 0],
    "mic",
    ["them", 4],
  ]);
});
