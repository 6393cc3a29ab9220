/**
 * NAME     left-out: what a request asks for that this engine can't do
 * PURPOSE  Each such choice is named on the plan's card, and none is dropped in silence.
 */
import type { EditParams, JobSummary } from "#main/shared/video-wire.ts";

const WHY = "the development engine doesn’t do it yet";
const MOVES: ReadonlyMap<string, string> = new Map([
  ["fade", "the fades"],
  ["chapter-dissolves", "dissolves between chapters"],
  ["zoom-through", "zoom-throughs"],
  ["push", "slow push-ins"],
  ["toward-face", "punch-ins toward your face"],
]);

export function leftOut(params: EditParams): NonNullable<JobSummary["blocked"]> {
  const { zooms, moves = [], sound, captions, grade, editor, clips, source } = params;
  const { aspect, layout, scenes, look, cues, native, angles, audio, write, follow } = params;
  const [wide, high] = (aspect ?? "").split(":").map(Number);
  const isReshaped =
    wide && high ? Math.abs((wide * source.height) / (high * source.width) - 1) > 0.02 : false;
  const asked: readonly (readonly [isAsked: unknown, ask: string])[] = [
    [isReshaped, `the ${aspect} frame`],
    [layout || scenes?.length, "the frame layout"],
    [follow, "a frame that follows the speaker"],
    [zooms?.mode === "ease", "slow zooms"],
    ...moves.map((move) => [MOVES.get(move), MOVES.get(move) ?? ""] as const),
    [sound?.clean || sound?.isolate, "the noise removal"],
    [sound?.mute?.length, "the muted words"],
    [sound?.effects && sound.effects !== "off", "the sound effects"],
    [captions?.bilingual, "captions in two languages at once"],
    [cues?.length, "your own subtitles"],
    [editor === "finalcut" && grade, "the colour grade"],
    [look, "the film look"],
    [angles?.length, "the other cameras"],
    [
      audio,
      `your separate sound in the ${editor === "finalcut" ? "Final Cut" : "Resolve"} project`,
    ],
    [clips?.count, "the short clips"],
    [write, "the description for posting"],
    [native?.length, "Final Cut’s own features"],
  ];
  return asked.flatMap(([isAsked, ask]) => (isAsked ? [{ kind: "engine", ask, why: WHY }] : []));
}
