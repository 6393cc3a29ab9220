import { expect, test, vi } from "vitest";
import { aacConfig, bitrateOf, keyInterval, videoCodec } from "./encoder-settings.ts";

const NTSC = 30_000 / 1001;

test.each([
  { width: 1280, height: 720, fps: 24, codec: "avc1.64001f", bitrate: 4_423_680 },
  { width: 1920, height: 1080, fps: 30, codec: "avc1.640028", bitrate: 12_441_600 },
  { width: 1920, height: 1080, fps: 60, codec: "avc1.64002a", bitrate: 24_883_200 },
  { width: 3840, height: 2160, fps: 30, codec: "avc1.640033", bitrate: 49_766_400 },
  { width: 3840, height: 2160, fps: 60, codec: "avc1.640034", bitrate: 99_532_800 },
  { width: 7680, height: 4320, fps: 30, codec: "avc1.640034", bitrate: 120_000_000 },
  { width: 640, height: 360, fps: NTSC, codec: "avc1.64001e", bitrate: 4_000_000 },
])("encodes $width × $height at $fps as $codec", ({ width, height, fps, codec, bitrate }) => {
  const picture = { codec: "h264", width, height, bitrate: null } as const;
  expect([videoCodec(picture, fps), bitrateOf(picture, fps)]).toEqual([codec, bitrate]);
  expect(bitrateOf({ ...picture, bitrate: 900_000 }, fps)).toBe(900_000);
});

test("a key frame comes every two seconds", () => {
  expect([24, 25, NTSC].map(keyInterval)).toEqual([48, 50, 60]);
});

test.each([
  { asked: 64_000, tried: [64, 96, 128, 160, 192, 256] },
  { asked: 256_000, tried: [256, 192, 160, 128, 96] },
  { asked: 300_000, tried: [300, 256, 192, 160, 128, 96] },
  { asked: 400_000, tried: [400, 320, 256, 192, 160, 128, 96] },
])("tries other bitrates than $asked for the sound", async ({ asked, tried }) => {
  const seen: number[] = [];
  const lastOne = tried.at(-1)! * 1000;
  const isConfigSupported = async (config: { bitrate: number }) => {
    seen.push(config.bitrate / 1000);
    if (seen.length === 1) throw new TypeError("not valid");
    return { supported: config.bitrate === lastOne };
  };
  vi.stubGlobal("AudioEncoder", { isConfigSupported });
  expect(await aacConfig(asked)).toMatchObject({ bitrate: lastOne });
  expect(seen).toEqual(tried);
});
