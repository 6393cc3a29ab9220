import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mdlsFacts } from "#main/jobs/listener/recording-facts.ts";
import { mediaTools } from "./media-tools.ts";

const folder = testFolder();
const run = (tool: string, ...args: string[]) => mediaTools.get(tool)?.(args) ?? null;

test("only the media framework opens bare sound in an MP4, and the index knows its facts", () => {
  const file = folder("Card.mp4");
  const sources = "-f lavfi -i color=s=64x36:r=25:d=2 -f lavfi -i sine=d=2";
  // The forced mov format overrides the one ffmpeg would pick from the file's ending, while the
  // .mp4 name stays, because that name is what afconvert's check looks at first.
  ffmpeg(`${sources} -c:v libx264 -c:a pcm_s16le -ar 48000 -ac 1 -f mov`, file);
  const wave = ["-f", "WAVE", "-d", "LEI16@16000"];
  expect(run("afconvert", ...wave, file, folder("a.wav"))).toBeNull();
  const m4a = folder("a.m4a");
  run("avconvert", "--source", file, "--preset", "PresetAppleM4A", "--output", m4a, "--replace");
  expect(run("afconvert", ...wave, m4a, folder("a.wav"))).not.toBeNull();

  const keys = ["kMDItemDurationSeconds", "kMDItemPixelWidth", "kMDItemAudioChannelCount"];
  const printed = run("mdls", ...keys.flatMap((key) => ["-name", key]), file) ?? "";
  expect(mdlsFacts(printed)).toMatchObject({ duration_s: 2, width: 64, audio_channels: 1 });
  // No such file exists, so the probe finds no format and the whole answer is null, not a "(null)"
  // value.
  expect(run("mdls", "-name", "kMDItemPixelWidth", folder("gone.mov"))).toBeNull();
});
