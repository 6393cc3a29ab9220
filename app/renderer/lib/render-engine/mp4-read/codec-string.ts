/**
 * NAME     codec-string: names a track's codec as decoders are configured with it
 */

/** What a track's file says of its codec. */
export interface CodecFacts {
  fourcc: string;
  /** What an ES descriptor says of the packets of an "mp4a" track. */
  objectType: number | null;
  /** The setup data of a decoder. */
  config: Uint8Array | null;
}

const hex = (byte: number): string => byte.toString(16);

export const AVC = ["avc1", "avc3"];
/** Not every computer has a decoder for it. */
export const HEVC = ["hvc1", "hev1"];
/** The pictures that the page's decoders take. */
export const PICTURE_CODECS: readonly string[] = [...AVC, ...HEVC];
export const UNDECODABLE = "the picture is in a form this computer does not decode";

/** Values of `objectType`. */
export const AAC_OBJECT = 0x40;
export const MP3_OBJECTS: readonly (number | null)[] = [0x6b, 0x69];

/** Returns null for a codec that the page's decoders don't take. */
export function codecString({ fourcc, config, objectType }: CodecFacts): string | null {
  if (fourcc === "mp4a" && MP3_OBJECTS.includes(objectType)) return "mp3";
  if (!config) return null;
  if (AVC.includes(fourcc)) {
    const profile = Array.from(config.subarray(1, 4), (byte) => hex(byte).padStart(2, "0"));
    return `${fourcc}.${profile.join("")}`;
  }
  if (HEVC.includes(fourcc)) return `${fourcc}.${hevcProfile(config)}`;
  if (fourcc === "mp4a" && objectType === AAC_OBJECT) return `mp4a.40.${(config[0] ?? 0) >>> 3}`;
  return null;
}

function hevcProfile(config: Uint8Array): string {
  const [, profile = 0] = config;
  const space = ["", "A", "B", "C"][profile >>> 6];
  const tier = (profile & 0x20) === 0 ? "L" : "H";
  let flags = 0;
  for (const byte of config.subarray(2, 6).toReversed()) {
    for (let bit = 0; bit < 8; bit++) flags = flags * 2 + ((byte >>> bit) & 1);
  }
  const constraints = Array.from(config.subarray(6, 12), hex);
  while (constraints.at(-1) === "0") constraints.pop();
  return [
    `${space}${profile & 0x1f}`,
    hex(flags),
    `${tier}${config[12] ?? 0}`,
    ...constraints,
  ].join(".");
}
