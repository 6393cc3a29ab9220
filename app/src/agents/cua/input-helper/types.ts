/**
 * NAME     types: the verbs of the input helper, their arguments and their results
 * PURPOSE  Every verb resolves a plain record and never rejects. Callers wrap the verbs one by one.
 * SCOPE    Types only. createInputHelper implements InputHelper.
 * NOTES    Points are global and device-independent. Arguments are checked at run time too, as a model chose many of them.
 */
import type { Box, Point } from "#page/lib/common/geometry.ts";

/** A refusal of the client. */
export type VerbReason =
  /** Agent Mode is off, or nothing has armed the helper. */
  | "cua-disabled"
  /** This system has no input helper. */
  | "not-darwin"
  | "bad-coords"
  | "bad-button"
  | "bad-modifier"
  | "bad-clicks"
  | "bad-menu"
  | "bad-keyspec"
  | "bad-text"
  | "bad-chunk-size"
  | "bad-sleep-ms"
  | "no-target-pid"
  /** The helper's build lacks the capability that `detail` names. */
  | "unsupported"
  /** Another press is held. */
  | "button-held"
  | "binary-missing"
  | "integrity"
  | "spawn-failed"
  | "stdin-failed"
  | "exit"
  | "exit-nonzero"
  | "bad-reply"
  | "text-inject-unavailable"
  /** A stop or a deadline ended it. */
  | "aborted";

export interface VerbRefusal {
  ok: false;
  /** The client's own, or the helper's as it came. */
  reason: VerbReason | (string & {});
  detail?: string;
}

export type VerbResult<Reading extends object = object> = ({ ok: true } & Reading) | VerbRefusal;

type Verb<Args extends unknown[], Reading extends object> = (
  ...args: Args
) => Promise<VerbResult<Reading>>;

export interface Posted {
  /** How the input was delivered: "hid" for the real pointer or keyboard, "cgevent-pid", "unicode-pid" … */
  tier?: string;
  pid?: number;
}

/** Windows to look through. The app's own surfaces are added to them. */
export interface Skips {
  skipPids?: readonly number[] | undefined;
  skipWindows?: readonly number[] | undefined;
}

export interface Stoppable {
  signal?: AbortSignal | undefined;
}

interface PointerArgs extends Skips, Stoppable {
  pid?: number | undefined;
  modifiers?: readonly string[] | undefined;
  /** Uses the real pointer. */
  hid?: boolean | undefined;
  /** The window that must still be under the point. */
  expectWindow?: number | undefined;
}

export interface ClickArgs extends PointerArgs, Point {
  button?: "left" | "right" | "middle" | undefined;
  clicks?: number | undefined;
  /** The menu item that must still be under the point. Needs `hid`. */
  expectMenu?: { role: string; title: string } | undefined;
}

export interface DragArgs extends PointerArgs {
  from: Point;
  to: Point;
}

export interface ScrollArgs extends PointerArgs, Partial<Point> {
  /** "up" or "down"; sideways, "left" or "right". */
  direction?: string | undefined;
  /** In lines. */
  amount?: number | undefined;
  axis?: "h" | undefined;
}

interface Compiled {
  /** The app itself wrote the step, for a video editor: it may go through file panels, and type the names of files. */
  isCompiled?: boolean | undefined;
}

export interface PressArgs extends Stoppable, Compiled {
  keys: string;
  pid?: number | undefined;
  hid?: boolean | undefined;
}

export interface TypeArgs extends Stoppable, Compiled {
  text: string;
  /** Inserts at the caret. Without it, the text replaces what the focused field holds. */
  insert?: boolean | undefined;
  hid?: boolean | undefined;
  pid?: number | undefined;
  chunkSize?: number | undefined;
  sleepMs?: number | undefined;
}

export interface MoveArgs extends Skips, Stoppable, Point {
  pid: number;
  /** Drags with the button of the held press. */
  held?: boolean | undefined;
  expectWindow?: number | undefined;
}

export interface DownArgs extends Skips, Stoppable, Partial<Point> {
  pid: number;
  expectWindow?: number | undefined;
}

export interface WindowUnderPoint {
  /** 0 when there is none. */
  pid: number;
  owner: string;
  /** -1 when unknown. */
  layer: number;
  windowId: number | null;
  bounds: Box | null;
  role?: string;
  subrole?: string;
  /** The front app's menu item under the point. */
  menu?: { pid: number; role: string; title: string };
}

export interface ListedWindow {
  id: number;
  pid: number;
  layer: number;
  bounds: Box;
  owner: string;
}

export interface InputHelper {
  click: Verb<[args: ClickArgs], Posted>;
  drag: Verb<[args: DragArgs], Posted>;
  scroll: Verb<[args?: ScrollArgs], Posted>;
  press: Verb<[args: PressArgs], Posted>;
  type: Verb<[args: TypeArgs], Posted>;
  move: Verb<[args: MoveArgs], Posted>;
  /** Presses the left button and keeps it down until `up`, `releaseHeld`, a stop or the app's end. */
  down: Verb<[args: DownArgs], Posted>;
  up: Verb<[args?: { pid?: number | undefined }], Posted & { released?: true }>;
  /** Resolves true once the held button is up, and false when none was held. Works with Agent Mode off. */
  releaseHeld: () => Promise<boolean>;
  probe: Verb<[args: Point & Skips], WindowUnderPoint>;
  /** Front to back. */
  windows: Verb<[args?: Skips], { windows: ListedWindow[] }>;
  pointer: Verb<[], Point>;
  /** Glides the pointer to where the user had left it. */
  home: Verb<[args: Point & Stoppable], object>;
  /** How often the clipboard has changed. Never reads its content. */
  pasteboardCount: Verb<[], { count: number }>;
  secureInput: Verb<[], { secure: boolean }>;
  /** What the installed build can do. */
  caps: Verb<[], { caps: readonly string[] }>;
}
