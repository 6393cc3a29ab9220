/**
 * NAME     sketch-path: a reply's curves and SVG paths in screen space
 * PURPOSE  A sketch is scaled into its box and split into strokes that the pen can trace in turn.
 * SCOPE    Exports bezierChainSample, sketchPathTransform and splitSubpaths. Pure; native pixels.
 * NOTES    Path data comes from the model. It is rebuilt from known commands and finite numbers, or refused.
 */
import { type Box, type Pair, usablePoints } from "#page/lib/common/geometry.ts";
import { hasArea } from "./boxes.ts";

const CURVE_SAMPLES = 12;
/** A sketch is written on a square of this side. */
const SKETCH_UNITS = 100;

/**
 * What each command's arguments are: x and y are coordinates, w and h lengths across and down,
 * f a flag and r a rotation.
 */
const ARGUMENTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    M: "xy",
    L: "xy",
    T: "xy",
    H: "x",
    V: "y",
    C: "xyxyxy",
    S: "xyxy",
    Q: "xyxy",
    A: "whrffxy",
    Z: "",
  }),
);

interface Command {
  letter: string;
  roles: string;
  isRelative: boolean;
  /** One list of arguments for each implicit repeat. */
  runs: number[][];
}

/** Flattens a start point followed by two controls and an end for each segment. */
export function bezierChainSample(chain: readonly Pair[], per = CURVE_SAMPLES): Pair[] {
  const points = usablePoints(chain);
  const samples = Math.max(1, Math.trunc(per) || CURVE_SAMPLES);
  const segments = Math.floor((points.length - 1) / 3);
  if (segments < 1) return points.slice(0, 2);
  const sampled: Pair[] = [];
  for (let segment = 0; segment < segments; segment++) {
    const controls = points.slice(3 * segment, 3 * segment + 4);
    for (let i = 0; i < samples; i++) {
      const t = i / samples;
      const weights = [(1 - t) ** 3, 3 * (1 - t) ** 2 * t, 3 * (1 - t) * t ** 2, t ** 3];
      const at = (axis: 0 | 1) =>
        controls.reduce((sum, point, j) => sum + point[axis] * (weights[j] ?? 0), 0);
      sampled.push([at(0), at(1)]);
    }
  }
  return [...sampled, ...points.slice(3 * segments, 3 * segments + 1)];
}

/** Scales a sketch's path into its box. Returns "" if the path cannot be read. */
export function sketchPathTransform(d: string, box: Box): string {
  const commands = hasArea(box) ? readPath(d) : null;
  if (!commands) return "";
  const [sx, sy] = [box.w / SKETCH_UNITS, box.h / SKETCH_UNITS];
  const scaled = (value: number, role: string | undefined, isRelative: boolean) => {
    if (role === "x") return value * sx + (isRelative ? 0 : box.x);
    if (role === "y") return value * sy + (isRelative ? 0 : box.y);
    return value * (role === "w" ? sx : role === "h" ? sy : 1);
  };
  return commands
    .map(({ letter, roles, isRelative, runs }, i) => {
      // The first pair of a path is absolute even after a lower-case move.
      const mapped = runs.map((run, j) =>
        run.map((value, at) => scaled(value, roles[at], isRelative && i + j > 0)),
      );
      return written(letter, mapped);
    })
    .join(" ");
}

/** Returns one path for each subpath, each opening with an absolute move; an unreadable path stays whole. */
export function splitSubpaths(d: string): string[] {
  const commands = readPath(d);
  if (!commands) return d ? [d] : [];
  const subpaths: string[][] = [];
  let at = { x: 0, y: 0 };
  let start = at;
  const follow = ({ roles, isRelative }: Command, run: readonly number[]) => {
    const end = (axis: "x" | "y") => {
      const value = run[roles.lastIndexOf(axis)];
      return value === undefined ? at[axis] : value + (isRelative ? at[axis] : 0);
    };
    at = { x: end("x"), y: end("y") };
  };
  for (const command of commands) {
    let { letter, runs } = command;
    if (letter.toUpperCase() === "M") {
      follow(command, runs[0] ?? []);
      start = at;
      subpaths.push([written("M", [[at.x, at.y]])]);
      [letter, runs] = [command.isRelative ? "l" : "L", runs.slice(1)];
      if (runs.length === 0) continue;
    }
    subpaths.at(-1)?.push(written(letter, runs));
    for (const run of runs) follow(command, run);
    if (letter.toUpperCase() === "Z") at = start;
  }
  return subpaths.map((parts) => parts.join(" "));
}

function readPath(d: string): Command[] | null {
  const tokens: string[] = d.match(/[a-z]|-?(?:\d+(?:\.\d*)?|\.\d+)/gi) ?? [];
  if (tokens[0]?.toUpperCase() !== "M") return null;
  const commands: Command[] = [];
  for (let letter = tokens.shift(); letter !== undefined; letter = tokens.shift()) {
    const roles = ARGUMENTS.get(letter.toUpperCase());
    if (roles === undefined) return null;
    const runs: number[][] = [];
    while (roles && (runs.length === 0 || /^[-.\d]/.test(tokens[0] ?? ""))) {
      const run = Array.from(roles, (role) => takeNumber(tokens, role === "f"));
      if (!run.every(Number.isFinite)) return null;
      runs.push(run);
    }
    commands.push({ letter, roles, isRelative: letter !== letter.toUpperCase(), runs });
  }
  return commands;
}

/** An arc's flag is one character, which may be glued to the next number. */
function takeNumber(tokens: string[], isFlag: boolean): number {
  const token = tokens.shift();
  if (token === undefined || !isFlag || !/^[01]./.test(token)) return Number(token);
  tokens.unshift(token.slice(1));
  return Number(token[0]);
}

function written(letter: string, runs: readonly (readonly number[])[]): string {
  return [letter, ...runs.flat().map((value) => Math.round(value * 100) / 100)].join(" ");
}
