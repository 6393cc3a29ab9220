/**
 * NAME     encoder-settings: how the export's picture and sound are encoded
 * SCOPE    videoCodec, bitrateOf, keyInterval, aacConfig
 * NOTES    `fps` is the movie's rate in frames a second.
 */
import { RATE } from "../audio/index.ts";
import type { Output } from "../spec/types.ts";

interface Level {
  code: number;
  /** The most macroblocks of 16 × 16 pixels, a second and a frame. */
  perSecond: number;
  perFrame: number;
}

/** The levels of H.264. */
const LEVELS: readonly Level[] = [
  { code: 30, perSecond: 40_500, perFrame: 1620 },
  { code: 31, perSecond: 108_000, perFrame: 3600 },
  { code: 32, perSecond: 216_000, perFrame: 5120 },
  { code: 40, perSecond: 245_760, perFrame: 8192 },
  { code: 42, perSecond: 522_240, perFrame: 8704 },
  { code: 50, perSecond: 589_824, perFrame: 22_080 },
  { code: 51, perSecond: 983_040, perFrame: 36_864 },
];
const HIGHEST_LEVEL = 52;
const HEVC_MAIN = "hvc1.1.6.L153.B0";

const BITS_PER_PIXEL = { h264: 0.2, hevc: 0.13 } as const;
const MIN_BITRATE = 4_000_000;
const MAX_BITRATE = 120_000_000;
const KEY_INTERVAL_S = 2;

type Picture = Pick<Output, "codec" | "width" | "height">;

export function videoCodec({ codec, width, height }: Picture, fps: number): string {
  if (codec === "hevc") return HEVC_MAIN;
  const blocks = Math.ceil(width / 16) * Math.ceil(height / 16);
  const level = LEVELS.find(
    ({ perSecond, perFrame }) => blocks <= perFrame && blocks * fps <= perSecond,
  );
  return `avc1.6400${(level?.code ?? HIGHEST_LEVEL).toString(16)}`;
}

/** In bits a second. */
export function bitrateOf(
  { codec, width, height, bitrate }: Picture & Pick<Output, "bitrate">,
  fps: number,
): number {
  if (bitrate !== null) return bitrate;
  const automatic = width * height * fps * BITS_PER_PIXEL[codec];
  return Math.round(Math.min(MAX_BITRATE, Math.max(MIN_BITRATE, automatic)));
}

/** In frames. */
export function keyInterval(fps: number): number {
  return Math.ceil(KEY_INTERVAL_S * fps);
}

const LOWER_BITRATES = [320_000, 256_000, 192_000, 160_000, 128_000, 96_000];
const HIGHER_BITRATES = [96_000, 128_000, 160_000, 192_000, 256_000];

/** Returns the supported configuration nearest to this bitrate, or null without an AAC encoder. */
export async function aacConfig(bitrate: number): Promise<AudioEncoderConfig | null> {
  if (!("AudioEncoder" in globalThis)) return null;
  const bitrates = [
    bitrate,
    ...LOWER_BITRATES.filter((rate) => rate < bitrate),
    ...HIGHER_BITRATES.filter((rate) => rate > bitrate),
  ];
  for (const rate of bitrates) {
    const config = {
      codec: "mp4a.40.2",
      sampleRate: RATE,
      numberOfChannels: 2,
      bitrate: rate,
    };
    const answer = await AudioEncoder.isConfigSupported(config).catch(() => null);
    if (answer?.supported) return config;
  }
  return null;
}
