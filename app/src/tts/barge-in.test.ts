import { expect, test } from "vitest";
import { BargeInDetector } from "./barge-in.ts";

// One frame every 100 ms: "#" is loud and "." quiet. "!" marks the frames that flag.
test.each([
  { frames: "###", flags: "--!" },
  { frames: "#.##", flags: "----" },
  { frames: "########", flags: "--!----!" },
])("$frames flags $flags", ({ frames, flags }) => {
  let time = 10_000;
  const detector = new BargeInDetector({ now: () => time });
  const feed = (frame: string) => {
    time += 100;
    return detector.feedAudio(Float32Array.of(frame === "#" ? -0.02 : 0.01)) ? "!" : "-";
  };
  expect("####".replaceAll(/./g, feed)).toBe("----");
  detector.arm();
  expect(frames.replaceAll(/./g, feed)).toBe(flags);
});
