/**
 * NAME     question: asks for a clip's colour mode when its file does not settle it
 * PURPOSE  A wrong mode spoils every shot of a film, so nothing is guessed. Picture statistics only preselect.
 */
import { isNumber } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

import { ENCODINGS, type KnownEncoding } from "./names.ts";
import type { CameraFamily, PictureStats } from "./rules.ts";

export interface EncodingQuestion {
  kind: "encoding";
  text: string;
  options: readonly KnownEncoding[];
  default: KnownEncoding | null;
}

export interface EncodingHint {
  looks: "flat" | "normal";
  name: KnownEncoding | null;
  from: "flat-statistics";
}

const MAX_QUOTED = 40;

const ALL = ENCODINGS.filter((name) => name !== "unknown");

const OPTIONS: ReadonlyMap<CameraFamily, readonly KnownEncoding[]> = new Map<
  CameraFamily,
  readonly KnownEncoding[]
>([
  ["maker-proto", ["rec709", "d-log-m", "d-log", "d-log-2", "hlg"]],
  ["telemetry-klv", ["rec709", "protune-flat", "gp-log", "hlg"]],
  ["camera-xml", ["rec709", "s-cinetone", "s-log3-cine", "s-log3", "s-log2", "hlg"]],
  ["phone", ["rec709", "apple-log", "apple-log-2", "hlg"]],
]);

/** `value` is a colour mode that the file names and no table knows. */
export function encodingQuestion(
  family: CameraFamily | null | undefined,
  value: string | null | undefined,
  hint: EncodingHint | null,
): EncodingQuestion {
  return {
    kind: "encoding",
    text: value
      ? `This clip says its colour mode is "${cutText(value, MAX_QUOTED)}". Which mode was it filmed in?`
      : "Which colour mode was this clip filmed in?",
    options: (family && OPTIONS.get(family)) || ALL,
    default: hint?.name ?? null,
  };
}

/** A flat picture has low contrast, lifted blacks and little colour. */
export function hintFromStats(
  stats: PictureStats | null | undefined,
  family: CameraFamily | null | undefined,
): EncodingHint | null {
  const { luma_p1: dark, luma_p99: bright, sat_mean: saturation } = stats ?? {};
  if (!isNumber(dark) || !isNumber(bright) || !isNumber(saturation)) return null;
  const isFlat = bright - dark < 0.65 && dark > 0.05 && saturation < 0.2;
  if (!isFlat) return { looks: "normal", name: "rec709", from: "flat-statistics" };
  const name = family === "maker-proto" ? "d-log-m" : null;
  return { looks: "flat", name, from: "flat-statistics" };
}
