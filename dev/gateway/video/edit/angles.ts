/**
 * NAME     angles: shows the same moment from the user's other cameras
 * SCOPE    placedAngles. They lie over the edit as cutaways do, in step with what is said.
 * NOTES    Cameras take turns. Where one has no picture, the main camera stays.
 */
import { basename } from "node:path";
import type { EditParams, LibraryClip } from "#main/shared/video-wire.ts";
import type { PlacedCutaway } from "./delivered.ts";
import { editFrame, type Kept, type Recording } from "./cuts.ts";
import { angleKey } from "../hearing/listening.ts";
import type { PunchIn } from "./punch-ins.ts";
import { sentencesOf } from "./words.ts";

interface Cut {
  params: EditParams;
  recording: Recording;
  kept: readonly Kept[];
  punchIns: readonly PunchIn[];
}

/** From the end of one to the start of the next. */
const APART_S = 4;

/** `offsets`: at which second of each camera's file the main recording begins. */
export function placedAngles(
  { params, recording, kept, punchIns }: Cut,
  offsets: Readonly<Record<string, number | null>>,
): PlacedCutaway[] {
  const { rate, words } = recording;
  const framesIn = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const cameras = (params.angles ?? []).flatMap((_, at) => {
    const offset = offsets[angleKey(at)];
    return typeof offset === "number" ? [{ clip: clipOf(params, at), offset }] : [];
  });
  const placed: PlacedCutaway[] = [];
  let [turn, free] = [0, framesIn(APART_S)];
  for (const { first, last } of sentencesOf(words)) {
    const from = framesIn(words[first]?.start ?? 0);
    const to = framesIn(words[last]?.end ?? 0);
    const camera = cameras[turn % cameras.length];
    const parts = kept
      .map((span) => ({ from: Math.max(span.from, from), to: Math.min(span.to, to) }))
      .filter((part) => part.to > part.from);
    const start = parts[0] ? (editFrame(kept, parts[0].from) ?? 0) : 0;
    if (!camera || parts.length === 0 || start < free) continue;
    const { clip, offset } = camera;
    const begins = (frame: number) => (frame * rate.den) / rate.num + offset;
    const isSeen = begins(from) >= 0 && begins(to) <= clip.duration_s;
    if (!isSeen || punchIns.some((one) => one.from < to && one.to > from)) continue;
    for (const part of parts) {
      const at = editFrame(kept, part.from) ?? 0;
      free = at + part.to - part.from;
      placed.push({ clip, start: at, end: free, src_in_s: begins(part.from) });
    }
    free += framesIn(APART_S);
    turn += 1;
  }
  return placed;
}

function clipOf({ angles = [], source }: EditParams, at: number): LibraryClip {
  const { width, height, fps, duration_s } = source;
  const { tc_start_s, ...angle } = angles[at] ?? { file: "" };
  return {
    id: angleKey(at),
    name: basename(angle.file),
    origin: "library",
    has_audio: false,
    width,
    height,
    fps,
    duration_s,
    ...angle,
    ...(tc_start_s && { tc_start_s }),
  };
}
