/**
 * NAME     map-member: turns one action of the model into steps for the runner
 * PURPOSE  The safety gates rate exactly what will be sent: every line break is a press of Return, every repeat a press.
 * SCOPE    mapMember, for the screen-control loop; pure
 * NOTES    Arguments are the vendor's computer tool's. A refusal's text goes back to the model.
 */
import type { Point } from "#page/lib/common/geometry.ts";
import { typeChunks } from "#main/platform/windows/type-chunks.ts";
import { dipToImagePx } from "#main/screen/capture/coord-transform.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { keysText, modsText } from "../format-keys.ts";
import { typesCharacter } from "../key-parser.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import {
  cleanTypedText,
  type MappedPoint,
  parseKeyText,
  parseModifiers,
  pointFrom,
  type ShotFrame,
} from "./action-arguments.ts";
import { MEMBERS, type Member } from "./computer-members.ts";
import { text as say } from "./said.ts";

const TYPE_MAX_CHARS = 2000;
/** Where the platform sets no size of its own. */
const TYPE_STEP_UNITS = 500;
const REPEAT_MAX = 50;
const HELD_PRESSES_PER_SECOND = 10;
/** One notch of a mouse wheel. */
const LINES_PER_NOTCH = 3;
const SCROLL_MAX_LINES = 100;
const WAIT_MAX_MS = 10_000;

export interface MappedAction {
  kind: "act";
  member: Member;
  steps: PlanStep[];
  /** Where it acts; for a drag, where it begins. */
  point?: MappedPoint;
  /** Where a drag ends. */
  to?: MappedPoint;
  keys?: string;
  key?: string;
  repeat?: number;
  text?: string;
  /** The tape's row. Never quotes what is typed. */
  label: string;
  /** Something that the model must be told with the result. */
  note?: string;
}

export type MappedCall =
  | MappedAction
  | { kind: "look" }
  | { kind: "zoom"; region: unknown }
  | { kind: "cursor" }
  | { kind: "open"; input: UnknownRecord }
  | { kind: "wait"; ms: number }
  | { kind: "refused"; text: string }
  /** The run does not offer that member. */
  | { kind: "undeclared" };

export interface MapContext {
  /** What the run offers. */
  members: readonly string[];
  /** The helper's capabilities. */
  caps: readonly string[];
  pid: number;
  /** The last screenshot; null before the first. */
  shot: ShotFrame | null;
  /** Where the run last acted. Actions without a point of their own happen there. */
  cursor: Point | null;
  /** The run holds the real pointer and types on the real keyboard. */
  pointer: boolean;
  /** The platform's longest typing step, in UTF-16 units. */
  typeUnits: number | null;
}

export function mapMember(call: { name: string; input: unknown }, context: MapContext): MappedCall {
  const member = MEMBERS.find((name) => name === call.name);
  if (!member || !context.members.includes(member)) return { kind: "undeclared" };
  const input = isRecord(call.input) ? call.input : {};
  switch (member) {
    case "screenshot":
      return { kind: "look" };
    case "zoom":
      return { kind: "zoom", region: input["region"] };
    case "cursor_position":
      return { kind: "cursor" };
    case "open":
      return { kind: "open", input };
    case "wait":
      return { kind: "wait", ms: waitOf(input["duration"]) };
    case "type":
      return mapTyping(input["text"], context);
    case "key":
    case "hold_key":
      return mapKeys(member, input, context);
    case "left_click":
    case "right_click":
    case "double_click":
    case "triple_click":
    case "left_click_drag":
    case "scroll":
    case "mouse_move":
    case "left_mouse_down":
    case "left_mouse_up":
      return mapPointer(member, input, context);
  }
}

function waitOf(seconds: unknown): number {
  return isNumber(seconds) ? Math.min(WAIT_MAX_MS, Math.max(0, Math.round(seconds * 1000))) : 0;
}

// ---- the keyboard ---------------------------------------------------------------------------------------------------

function delivery({ pid, pointer }: MapContext): { pid: number; hid?: true } {
  return { pid, ...(pointer && { hid: true }) };
}

function mapTyping(given: unknown, context: MapContext): MappedCall {
  const read = cleanTypedText(given, TYPE_MAX_CHARS);
  if (!read.ok) return { kind: "refused", text: read.text };
  const { text } = read;
  const to = delivery(context);
  const steps = text
    .split("\n")
    .flatMap((line, at): PlanStep[] => [
      ...(at > 0 ? [{ verb: "press", keys: "return", ...to } as const] : []),
      ...typeChunks(line, context.typeUnits ?? TYPE_STEP_UNITS).map(
        (part) => ({ verb: "type", text: part, insert: true, ...to }) as const,
      ),
    ]);
  return { kind: "act", member: "type", steps, text, label: "Type" };
}

/** The helper holds no keys, so a held key is pressed again and again. Each press can be stopped. */
function mapKeys(
  member: "key" | "hold_key",
  input: UnknownRecord,
  context: MapContext,
): MappedCall {
  const read = parseKeyText(input["text"], context.caps);
  if (!read.ok) return { kind: "refused", text: read.text };
  const { keys, key, mods } = read;
  const isHeld = member === "hold_key";
  const asked = isHeld ? Number(input["duration"]) * HELD_PRESSES_PER_SECOND : input["repeat"];
  const repeat = isNumber(asked) ? Math.min(REPEAT_MAX, Math.max(1, Math.round(asked))) : 1;
  const step: PlanStep = { verb: "press", keys, ...delivery(context) };
  if (isHeld) step.held = true;
  const steps = Array.from({ length: repeat }, (): PlanStep => ({ ...step }));
  const isTyped = typesCharacter(keys) && key !== "space" && !mods.includes("win");
  const label = `${isHeld ? "Hold" : "Press"} ${(!isTyped && keysText(keys)) || "a key"}`;
  return { kind: "act", member, steps, keys, key, repeat, label };
}

// ---- the pointer ----------------------------------------------------------------------------------------------------

type PointerMember = Exclude<
  Member,
  "screenshot" | "zoom" | "cursor_position" | "open" | "wait" | "type" | "key" | "hold_key"
>;

const POINTER_LABELS: Readonly<Record<Exclude<PointerMember, "scroll">, string>> = {
  left_click: "Click",
  right_click: "Right-click",
  double_click: "Double-click",
  triple_click: "Triple-click",
  left_click_drag: "Drag",
  mouse_move: "Move the pointer",
  left_mouse_down: "Press the mouse button",
  left_mouse_up: "Release the mouse button",
};

function mapPointer(member: PointerMember, input: UnknownRecord, context: MapContext): MappedCall {
  const { shot, pid, pointer } = context;
  if (!shot) return { kind: "refused", text: say.MAPPER.takeShot };
  const isDrag = member === "left_click_drag";
  const point = isDrag
    ? pointFrom(input["start_coordinate"], shot, "start_coordinate")
    : pointOrCursor(input["coordinate"], shot, context, member !== "mouse_move");
  if (!point.ok) return { kind: "refused", text: point.text };
  const to = isDrag ? pointFrom(input["coordinate"], shot, "coordinate") : null;
  if (to && !to.ok) return { kind: "refused", text: to.text };
  const held = parseModifiers(input["text"]);
  if (!held.ok) return { kind: "refused", text: held.text };

  const { mods } = held;
  const base: PointBase = {
    ...(to ?? point).dip,
    pid,
    scope: "window",
    bounds: shot.displayBounds,
  };
  if (pointer) base.delivery = "pointer";
  if (mods.length > 0) base.modifiers = mods;
  const step = pointerStep(member, base, point.dip, input);
  const name = step.verb === "point_scroll" ? `Scroll ${step.direction}` : labelOf(member);
  return {
    kind: "act",
    member,
    steps: [step],
    point: { img: point.img, dip: point.dip },
    ...(to && { to: { img: to.img, dip: to.dip } }),
    label: mods.length > 0 ? `${name} with ${modsText(mods)}` : name,
  };
}

const labelOf = (member: PointerMember): string =>
  member === "scroll" ? "Scroll" : POINTER_LABELS[member];

/** An action without a point happens where the run last acted. */
function pointOrCursor(
  coord: unknown,
  shot: ShotFrame,
  { cursor }: MapContext,
  mayBeMissing: boolean,
): ReturnType<typeof pointFrom> {
  const img = dipToImagePx(cursor, shot.frame);
  if (!mayBeMissing || (coord !== undefined && coord !== null) || !cursor || !img)
    return pointFrom(coord, shot, "coordinate");
  return pointFrom([img.x, img.y], shot, "coordinate");
}

type PointBase = Omit<Extract<PlanStep, { verb: "point_up" }>, "verb">;

function pointerStep(
  member: PointerMember,
  base: PointBase,
  from: Point,
  input: UnknownRecord,
): PlanStep {
  switch (member) {
    case "left_click":
      return { verb: "point_click", ...base };
    case "right_click":
      return { verb: "point_click", ...base, button: "right" };
    case "double_click":
      return { verb: "point_click", ...base, clicks: 2 };
    case "triple_click":
      return { verb: "point_click", ...base, clicks: 3 };
    case "left_click_drag":
      return { verb: "point_drag", ...base, from };
    case "scroll":
      return { verb: "point_scroll", ...base, ...scrollOf(input) };
    case "mouse_move":
      return { verb: "point_move", ...base };
    case "left_mouse_down":
      return { verb: "point_down", ...base };
    case "left_mouse_up":
      return { verb: "point_up", ...base };
  }
}

const DIRECTIONS = ["up", "down", "left", "right"] as const;

function scrollOf(input: UnknownRecord) {
  const direction = DIRECTIONS.find((way) => way === input["scroll_direction"]) ?? "down";
  const notches = input["scroll_amount"];
  const lines = isNumber(notches) && notches > 0 ? Math.ceil(notches * LINES_PER_NOTCH) : 0;
  return { direction, amount: Math.min(SCROLL_MAX_LINES, lines || LINES_PER_NOTCH) };
}
