/**
 * NAME     left-out: what a request asks for that this engine can't do
 * PURPOSE  Each such choice is named on the plan's card, and none is ignored without a word.
 */
import type { EditParams, JobSummary } from "#main/shared/video-wire.ts";

const WHY = "the development engine doesn’t do it yet";
const SHAPES: ReadonlyMap<string, string> = new Map([
  ["16:9", "widescreen"],
  ["9:16", "vertical"],
  ["1:1", "square"],
  ["4:5", "portrait"],
]);
const MOVES: ReadonlyMap<string, string> = new Map([
  ["fade", "the fades"],
  ["chapter-dissolves", "dissolves between chapters"],
  ["zoom-through", "zoom-throughs"],
  ["push", "slow push-ins"],
  ["toward-face", "punch-ins toward your face"],
]);

export function leftOut(params: EditParams): NonNullable<JobSummary["blocked"]> {
  const { zooms, moves = [], sound, captions, grade, editor, clips, source } = params;
  const { aspect, layout, scenes, look, cues, native, write, follow } = params;
  const [wide, high] = (aspect ?? "").split(":").map(Number);
  const isReshaped =
    wide && high ? Math.abs((wide * source.height) / (high * source.width) - 1) > 0.02 : false;
  // The last value is the choice that the plan's description has to leave out.
  const asked: readonly (readonly [isAsked: unknown, ask: string, choice?: string])[] = [
    [isReshaped, `the ${SHAPES.get(aspect ?? "") ?? aspect} frame`, "shape"],
    [layout || scenes?.length, "the frame layout"],
    [follow, "a frame that follows the speaker"],
    [zooms?.mode === "ease", "slow zooms", "zooms"],
    ...moves.map((move) => [MOVES.get(move), MOVES.get(move) ?? ""] as const),
    [sound?.clean || sound?.isolate, "the noise removal"],
    [sound?.mute?.length, "the muted words"],
    [sound?.effects && sound.effects !== "off", "the sound effects"],
    [captions?.bilingual, "captions in two languages at once"],
    [cues?.length, "your own subtitles"],
    [editor === "finalcut" && grade, "the colour grade", "grade"],
    [look, "the film look", "look"],
    [clips?.count, "the short clips", "clips"],
    [write, "the description for posting", "write"],
    [native?.length, "Final Cut’s own features"],
  ];
  return asked.flatMap(([isAsked, ask, choice]) =>
    isAsked ? [{ kind: choice ? `engine-${choice}` : "engine", ask, why: WHY }] : [],
  );
}
