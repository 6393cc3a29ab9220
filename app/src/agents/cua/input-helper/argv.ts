/**
 * NAME     argv: builds the input helper's arguments for the pointer
 * PURPOSE  The helper does exactly what was asked. Optional flags go only to builds that know them.
 * SCOPE    a builder for each run, skipArgs and isMenuItem; pure
 * NOTES    The arguments have been checked. Coordinates are rounded to whole points, halves upward.
 */
import { isPositiveCount } from "#main/shared/values.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import type { ClickArgs, DownArgs, DragArgs, MoveArgs, ScrollArgs, Skips } from "./types.ts";

const MAX_PID = 2 ** 31 - 1;
const MAX_WINDOW_ID = 2 ** 32 - 1;
const MAX_SKIPPED_PIDS = 16;
const MAX_SKIPPED_WINDOWS = 64;
const DEFAULT_LINES = 3;
const MAX_LINES = 100;
/** Longer than any real menu item, and short enough for every system's command line. */
const MAX_MENU_WORDS = 200;

export function clickArgv(args: ClickArgs, caps: ReadonlySet<string>): string[] {
  const { button = "left", clicks = 1, hid, expectMenu } = args;
  return [
    ...pointArgs(args),
    "--button",
    button,
    ...modArgs(args.modifiers),
    ...pidArgs(args.pid),
    ...(clicks > 1 ? ["--clicks", String(clicks)] : []),
    ...(hid ? ["--hid"] : []),
    ...(hid && expectMenu ? ["--expect-menu", expectMenu.role, expectMenu.title] : []),
    ...windowArgs(args, caps),
  ];
}

/** A drag is always with the left button, which goes down at `from` and comes up at `to`. */
export function dragArgv(args: DragArgs, caps: ReadonlySet<string>): string[] {
  return [
    ...pointArgs(args.to),
    "--drag",
    ...pointArgs(args.from),
    "--button",
    "left",
    ...modArgs(args.modifiers),
    ...pidArgs(args.pid),
    ...(args.hid ? ["--hid"] : []),
    ...windowArgs(args, caps),
  ];
}

export function scrollArgv(args: ScrollArgs, caps: ReadonlySet<string>): string[] {
  const { direction = "down", x, y, axis } = args;
  const sideways = axis === "h";
  const way = sideways
    ? direction === "left"
      ? "left"
      : "right"
    : direction === "up"
      ? "up"
      : "down";
  return [
    "--scroll",
    way,
    "--amount",
    String(linesOf(args.amount)),
    ...pidArgs(args.pid),
    ...(x === undefined || y === undefined ? [] : ["--at", ...pointArgs({ x, y })]),
    ...(sideways ? ["--axis", "h"] : []),
    ...modArgs(args.modifiers),
    ...(args.hid ? ["--hid"] : []),
    ...windowArgs(args, caps),
  ];
}

export function moveArgv(args: MoveArgs, caps: ReadonlySet<string>): string[] {
  return [
    "--move",
    ...pointArgs(args),
    "--hid",
    ...pidArgs(args.pid),
    ...(args.held ? ["--held"] : []),
    ...windowArgs(args, caps),
  ];
}

export function downArgv(args: DownArgs, caps: ReadonlySet<string>): string[] {
  const { x, y } = args;
  return [
    "--down",
    ...(x === undefined || y === undefined ? [] : pointArgs({ x, y })),
    "--hid",
    ...pidArgs(args.pid),
    ...windowArgs(args, caps),
  ];
}

/** The processes and windows to look through. Older builds look through their parent process by themselves. */
export function skipArgs(
  { skipPids = [], skipWindows = [] }: Skips,
  caps: ReadonlySet<string>,
): string[] {
  if (!caps.has("skip-window")) return [];
  const flags = (flag: string, ids: readonly number[], largest: number, most: number) =>
    [...new Set(ids)]
      .filter((id) => isPositiveCount(id) && id <= largest)
      .slice(0, most)
      .flatMap((id) => [flag, String(id)]);
  return [
    ...flags("--skip-pid", skipPids, MAX_PID, MAX_SKIPPED_PIDS),
    ...flags("--skip-window", skipWindows, MAX_WINDOW_ID, MAX_SKIPPED_WINDOWS),
  ];
}

/** Titles come from other apps. One that starts with a dash would be read as a flag. */
export function isMenuItem(item: ClickArgs["expectMenu"]): boolean {
  const passes = (word: unknown) =>
    typeof word === "string" && /^[^-\0][^\0]*$/u.test(word) && word.length <= MAX_MENU_WORDS;
  return passes(item?.role) && passes(item?.title);
}

export function pointArgs({ x, y }: Point): string[] {
  return [x, y].map((value) => String(Math.round(value) || 0)); // never "-0"
}

function linesOf(amount: number | undefined): number {
  const asked = typeof amount === "number" && amount > 0 && amount <= MAX_LINES;
  return asked ? Math.max(1, Math.round(amount)) : DEFAULT_LINES;
}

export function modArgs(modifiers: readonly string[] = []): string[] {
  return modifiers.length > 0 ? ["--mods", modifiers.join("+").toLowerCase()] : [];
}

export function pidArgs(pid: number | undefined): string[] {
  return isPositiveCount(pid) ? ["--pid", String(pid)] : [];
}

function windowArgs(
  args: Skips & { expectWindow?: number | undefined },
  caps: ReadonlySet<string>,
): string[] {
  const { expectWindow } = args;
  const expects = isPositiveCount(expectWindow) && caps.has("expect-window");
  return [...(expects ? ["--expect-window", String(expectWindow)] : []), ...skipArgs(args, caps)];
}
