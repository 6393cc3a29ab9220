/**
 * NAME     marks: reveals a mark while Moxel points at it
 * PURPOSE  Moxel walks up and points, and the mark appears there, as when a person shows an app.
 * SCOPE    showMark; markBox, presentMark and kindOf for code that paints marks
 */
import type { Point } from "../../script/beats/beat.ts";
import {
  boxCenter,
  boxesIntersect,
  okBox,
  scaleOf,
  unionOf,
  type Box,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "../mark-kit/index.ts";
import type { Place } from "../motion.ts";
import {
  cursorBox,
  drawnBody,
  markMotion,
  type PointPose,
  pointPose,
  shapeBox,
  standBeside,
} from "../teach-style.ts";
import { type CursorLife, gazeAt } from "./cursor-life.ts";
import { fly, type Timing, wait } from "./run.ts";

/** The box of what a mark marks. */
export function markBox(mark: MarkBeat): Box | null {
  const { box, shape, coords, r = 8 } = mark;
  if (okBox(box) && (box.w > 0 || box.h > 0)) return { ...box };
  const [at] = coords;
  if (shape === "dot") return at ? { x: at[0] - r, y: at[1] - r, w: 2 * r, h: 2 * r } : null;
  if (shape === "group") {
    return unionOf((mark.parts ?? []).flatMap((part) => markBox(part) ?? []));
  }
  return shapeBox(mark);
}

/** The mark with its arrow's tail moved: an arrow grows out of Moxel's pointing hand. */
function withTail(mark: MarkBeat, arrow: MarkBeat, tip: Place): MarkBeat {
  const tail: Point = [tip.x, tip.y];
  const moved: MarkBeat = { ...arrow, coords: [tail, ...arrow.coords.slice(1)], handles: [] };
  if (!mark.parts) return moved;
  return { ...mark, parts: mark.parts.map((part) => (part === arrow ? moved : part)) };
}

/** The kind that selects the mark's entrance animation. */
export function kindOf({ mark, shape }: MarkBeat): string {
  return mark ?? shape;
}

export interface Presented {
  /** Time until the last part has appeared. */
  ms: number;
  lines: number;
  pops: number;
  fades: number;
}

const LINES = ".moxel-target-shape";
const SHAPES = "path, circle, polygon";

/** Animates painted nodes in, each part in its own way, and excludes them from pen tracing. */
export function presentMark(
  nodes: readonly Element[],
  kind: string,
  options: { reduceMotion?: boolean } = {},
): Presented {
  const [line, pop, fade] = [kind, "dot", "snip"].map((name) => markMotion(name, options));
  const shown: Presented = { ms: 0, lines: 0, pops: 0, fades: 0 };
  const time = (node: Element, motion: typeof line) => {
    if (!motion || !(node instanceof SVGElement)) return;
    node.style.animationDuration = `${motion.ms}ms`;
    node.style.animationDelay = "0ms";
    node.style.animationTimingFunction = motion.easing;
    shown.ms = Math.max(shown.ms, motion.ms);
  };
  for (const node of nodes) {
    const within = (selector: string) => [
      ...(node.matches(selector) ? [node] : []),
      ...node.querySelectorAll(selector),
    ];
    const strokes = within(LINES).flatMap((found) =>
      found.matches(SHAPES) ? [found] : [...found.querySelectorAll(SHAPES)],
    );
    for (const stroke of strokes) {
      stroke.setAttribute("pathLength", "1");
      stroke.setAttribute("data-armed", "1");
      if (stroke instanceof SVGElement) stroke.style.visibility = "visible";
      time(stroke, line);
      shown.lines++;
    }
    for (const dot of within(".moxel-mark-dot")) {
      time(dot, pop);
      shown.pops++;
    }
    for (const dim of within(".moxel-mark-snip-dim")) {
      time(dim, fade);
      shown.fades++;
    }
  }
  return shown;
}

export interface ShowMarkOptions extends Timing {
  mark: MarkBeat;
  k?: number;
  viewBox?: { w: number; h: number };
  /** Where Moxel's nib is. */
  from?: Place | null;
  place: (x: number, y: number) => void;
  /** Brings the pencil out, or stows it. */
  setPencil: (isOut: boolean) => void;
  /** Paints a mark into the scene. */
  paint: (mark: MarkBeat) => readonly Element[];
  /** What Moxel keeps off, including this mark's label once it is painted. */
  placed?: () => readonly Box[];
  /** Where to stand when every place beside the target is taken. */
  offAll?: (thing: Box) => Place | null;
  life?: CursorLife | null;
  /** Turns the arm when there is no idle animation to do it. */
  turnArm?: (side: "l" | "r", degrees: number) => void;
}

/** How long Moxel looks at the target before lowering the arm. */
const HOLD_MS = 500;
/** Moxel's arm is up before the mark grows. */
const RAISE_MS = 220;

/** Resolves null when the scene was cleared. */
export async function showMark(options: ShowMarkOptions): Promise<{ nib?: Place } | null> {
  const { mark, paint, life, turnArm } = options;
  options.setPencil(false);
  const thing = markBox(mark);
  const first = await pointAt(thing, options, options.from ?? null);
  if (!first) return null;

  const { pose } = first;
  const arrow = mark.parts?.find(({ shape }) => shape === "arrow") ?? mark;
  const growsFromHand = pose && first.moved && arrow.shape === "arrow" && !mark.__menu;
  const shown = paint(growsFromHand ? withTail(mark, arrow, pose.tip) : mark);
  const { ms } = presentMark(shown, kindOf(mark), options);

  // the mark's label may now overlap Moxel
  const standing = coversPlaced(first.nib, options)
    ? await pointAt(thing, options, first.nib)
    : first;
  if (!standing || (await wait(ms + HOLD_MS, options)) === "gone") return null;
  life?.unpoint();
  if (standing.pose) turnArm?.(standing.pose.side, 0);
  return standing.nib && (first.moved || standing.moved) ? { nib: standing.nib } : {};
}

interface Pointing {
  /** Where Moxel stands now. */
  nib: Place | null;
  moved: boolean;
  pose: PointPose | null;
}

/**
 * Moves Moxel beside a target and raises an arm to it. With no free place, Moxel points from the
 * current position.
 */
async function pointAt(
  thing: Box | null,
  options: ShowMarkOptions,
  from: Place | null,
): Promise<Pointing | null> {
  const { place, life, turnArm } = options;
  const k = scaleOf(options.k);
  const stand = thing && standFor(thing, options, from);
  if (stand) {
    life?.unpoint();
    const ending = await fly({ ...options, from, to: stand, place, life: life ?? null });
    if (ending === "gone") return null;
  }
  const nib = stand ?? from;
  const body = cursorBox(nib, k);
  const pose = pointPose(body, thing);
  if (thing && pose) {
    const isLive = life?.point(pose, gazeAt(body, boxCenter(thing), k)) === true;
    if (!isLive) turnArm?.(pose.side, pose.shoulderDeg);
    if ((await wait(RAISE_MS, options)) === "gone") return null;
  }
  return { nib, moved: stand !== null, pose };
}

function standFor(thing: Box, options: ShowMarkOptions, from: Place | null): Place | null {
  const { placed, offAll, viewBox, k } = options;
  const stand = standBeside(thing, {
    from,
    placed: placed?.() ?? [],
    ...(viewBox ? { viewBox } : {}),
    ...(k ? { k } : {}),
  });
  return stand?.nib ?? offAll?.(thing) ?? null;
}

function coversPlaced(nib: Place | null, { placed, k }: ShowMarkOptions): boolean {
  const body = drawnBody(nib, k);
  return body !== null && (placed?.() ?? []).some((box) => boxesIntersect(box, body));
}
