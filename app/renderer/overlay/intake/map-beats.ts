/**
 * NAME     map-beats: a reply's beats as the page plays them
 * PURPOSE  An element's name becomes its outline, and a tag never shows as words.
 * SCOPE    mapBeats, draws, introducedBy, ScriptBeat
 */
import type { GroundedPoint, OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import type {
  MsgBeat,
  NarrateBeat,
  PointBeat,
  StepBeat,
  TextBeat,
} from "#page/lib/moxel/script/beats/beat.ts";
import { isMarkKind } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { closingTagStart } from "#page/lib/moxel/script/beats/reply-tags.ts";
import { extractTrailingPoint } from "#page/lib/moxel/script/beats/index.ts";
import { inkScale } from "../coordinates.ts";
import { type Outlined, scenesDraw, targetOutlineBeat } from "../geometry/target-outline.ts";
import type { InkBeat } from "../scene/layer.ts";
import { disambiguateLabel } from "./label-match.ts";

export type ScriptPoint = PointBeat | GroundedPoint;
export type ScriptBeat = (InkBeat | TextBeat | NarrateBeat | MsgBeat | StepBeat | ScriptPoint) & {
  /** It is already on screen. */
  __prePainted?: true;
  /** A written line without a mark: they were all withheld. */
  __unmarked?: true;
};

export function mapBeats(show: OverlayShow): ScriptBeat[] {
  // Found before mapping, which drops and moves beats. A step's title is not one of its beats.
  const painted = [...show.beats.entries()]
    .filter(([, { kind }]) => kind !== "step")
    .slice(0, show.paintedCount ?? 0)
    .map(([at]) => at);
  const placed = withoutTrailingPoints(show.beats);
  const sent = placed.map(({ beat }) => beat);
  const mapped = sent.map((beat) => mapBeat(beat, show));
  return mapped.flatMap((beat, index): ScriptBeat[] => {
    if (!beat) return [];
    const at = placed[index]?.at;
    if (at !== undefined && painted.includes(at)) return [{ ...beat, __prePainted: true }];
    // A written line is never shown alone, so the scene has to tell that nothing could be marked.
    const isUnmarked =
      beat.kind === "msg" &&
      sent.some(({ kind }) => kind === "target") &&
      !mapped.some((other) => other && draws(other));
    return [isUnmarked ? { ...beat, __unmarked: true } : beat];
  });
}

/** Whether the beat puts something on the screen, not counting words. */
export function draws(beat: ScriptBeat): boolean {
  return scenesDraw([{ beats: [beat] }]);
}

/** What the line at `index` introduces: all that is drawn before the next line or step. */
export function introducedBy<T extends ShownBeat>(
  beats: readonly (T | null)[],
  index: number,
): T[] {
  const after = beats.slice(index + 1);
  const end = after.findIndex((beat) => beat?.kind === "narrate" || beat?.kind === "step");
  return after
    .slice(0, end < 0 ? undefined : end)
    .filter((beat) => beat !== null)
    .filter((beat) => scenesDraw([{ beats: [beat] }]));
}

interface Placed {
  beat: SceneBeat;
  /** Its index in the reply. */
  at: number;
}

/** A point tag at the end of a note becomes its own beat, played last. Only the first counts. */
function withoutTrailingPoints(beats: readonly SceneBeat[]): Placed[] {
  const placed = beats.map((beat, at) => ({ beat, at }));
  if (beats.some(({ kind }) => kind === "point")) return placed;
  let point: PointBeat | null = null;
  const kept = placed.flatMap(({ beat, at }): Placed[] => {
    const found = beat.kind === "msg" ? extractTrailingPoint(beat.text) : null;
    if (beat.kind !== "msg" || !found) return [{ beat, at }];
    point ??= found;
    const text = beat.text.slice(0, closingTagStart(beat.text, "point")).trim();
    return text ? [{ beat: { ...beat, text }, at }] : [];
  });
  return point ? [...kept, { beat: point, at: beats.length }] : kept;
}

function mapBeat(beat: SceneBeat, show: OverlayShow): ScriptBeat | null {
  switch (beat.kind) {
    case "target":
      return "withheld" in beat ? null : resolveTarget(beat, show);
    case "shape":
    case "text":
    case "narrate":
    case "msg":
    case "step":
    case "point":
      return beat;
    case "copy":
    case "lang":
      return null;
  }
}

type Target = Extract<SceneBeat, { kind: "target"; token: string }>;

function resolveTarget(target: Target, show: OverlayShow): InkBeat | null {
  const { label, token, edge, step, mark, intent } = target;
  const named =
    show.axTargets && Object.hasOwn(show.axTargets, token) ? show.axTargets[token] : null;
  const entry: Outlined | null =
    "bounds" in target ? target : (named ?? (label ? disambiguateLabel(label, show) : null));
  const outline =
    entry &&
    targetOutlineBeat(entry, {
      label,
      viewBox: show.viewBox,
      k: inkScale(show.viewBox),
      token,
      ...(edge ? { edge } : {}),
      ...(step === undefined ? {} : { step }),
      ...(mark ? { kind: mark } : {}),
      ...(intent ? { intent } : {}),
    });
  if (outline || !label) return outline;
  return {
    kind: "shape",
    shape: "circle",
    coords: [
      [-1000, -1000],
      [-992, -1000],
    ],
    label,
    __unresolvedPlaceholder: true,
    __token: token,
    ...(edge ? { __edge: edge } : {}),
    ...(isMarkKind(mark) ? { __askedMark: mark } : {}),
    ...(intent ? { __intent: intent } : {}),
    ...(step === undefined ? {} : { __step: step }),
  };
}
