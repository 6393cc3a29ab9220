/**
 * NAME     cua-look: the arguments of the helper that clicks, and its runs that only look
 * PURPOSE  The desktop can answer a look by itself, without a process (see reads.ts).
 * SCOPE    readArgs, look, and the finders that an action also needs: windowAt and menuItemAt
 */
import type { RemoteDesktop } from "#dev/desktop/connect.ts";
import { within } from "#dev/desktop/drawing/layout-result.ts";
import type { Point } from "#dev/desktop/scene.ts";
import { bounds, roleOf } from "./ax-tree.ts";

/**
 * A look needs nothing but `call`, so an object that offers only this method can serve as the
 * desktop.
 */
type Desk = Pick<RemoteDesktop, "call">;

/**
 * The point of the action itself is stored under the empty key. A flag without a value is stored
 * as an empty string, so test it with `has`, not by its value.
 */
export interface Args {
  points: Map<string, Point>;
  flags: Map<string, string>;
  skipPids: number[];
  skipWindows: number[];
}

/**
 * A flag listed here counts as a point only if a number follows. `--down` without one lands in
 * `flags` instead, which is why callers check both maps.
 */
const pointFlags = new Set(["", "--drag", "--at", "--probe", "--home", "--move", "--down"]);
/**
 * These never consume the next word. Other flags take it as their value unless it starts with
 * "--".
 */
const bareFlags = new Set(["--hid", "--held", "--type-stdin", "--windows", "--pointer", "--up"]);

/** A bare pair of numbers at the start is the point of the action. */
export function readArgs(argv: string[]): Args {
  const args: Args = { points: new Map(), flags: new Map(), skipPids: [], skipWindows: [] };
  const isNumber = (word = "") => /^-?\d+(\.\d+)?$/.test(word);
  // Works on a copy, since the loop empties it. The added empty word lets a leading pair pass as a
  // flag: "10 20 --hid" gives the point 10, 20 under "" and the flag `--hid`.
  const rest = isNumber(argv[0]) ? ["", ...argv] : [...argv];
  while (rest.length > 0) {
    const flag = rest.shift() ?? "";
    if (pointFlags.has(flag) && isNumber(rest[0]))
      args.points.set(flag, { x: Number(rest.shift()), y: Number(rest.shift()) });
    else if (flag === "--skip-pid") args.skipPids.push(Number(rest.shift()));
    else if (flag === "--skip-window") args.skipWindows.push(Number(rest.shift()));
    else if (flag === "--expect-menu") args.flags.set(flag, `${rest.shift()} ${rest.shift()}`);
    else if (bareFlags.has(flag) || (rest[0] ?? "--").startsWith("--")) args.flags.set(flag, "");
    else args.flags.set(flag, rest.shift() ?? "");
  }
  return args;
}

/** Returns null if the arguments ask for an action. */
export async function look(desk: Desk, args: Args): Promise<object | null> {
  const { points, flags } = args;
  if (flags.has("--pointer")) return { ok: true, ...(await desk.call("pointer")) };
  if (flags.has("--windows")) return { ok: true, windows: await windowsOf(desk, args) };
  if (flags.has("--pasteboard-count"))
    return { ok: true, count: await desk.call("clipboardCount") };
  if (flags.has("--secure-input"))
    return { ok: true, secure: (await desk.call("readField"))?.secure ?? false };
  const probed = points.get("--probe");
  return probed ? probe(desk, args, probed) : null;
}

async function windowsOf(desk: Desk, { skipPids, skipWindows }: Args) {
  const own = (await desk.call("ownWindows")).map((one) => ({ ...one, owner: "Ottervale" }));
  const others = (await desk.call("windows")).map((one) => ({ ...one, layer: 0 }));
  const ordinary = own.filter(({ layer }) => layer === 0);
  // Ordered from front to back, which `windowAt` relies on: own raised windows, other windows that
  // lie over ours, our ordinary ones, then the rest.
  return [
    ...own.filter(({ layer }) => layer > 0),
    ...others.filter(({ overOwn }) => overOwn),
    ...ordinary,
    ...others.filter(({ overOwn }) => !overOwn),
  ]
    .filter((one) => !skipPids.includes(one.pid) && !skipWindows.includes(one.number))
    .map(({ number: id, pid, layer, owner, at }) => ({
      id,
      pid,
      layer,
      owner,
      bounds: bounds(at),
    }));
}

/**
 * The first hit is the frontmost window. Skipped processes and windows are already gone, so a
 * point on one of them finds the window beneath.
 */
export async function windowAt(desk: Desk, args: Args, { x, y }: Point) {
  return (await windowsOf(desk, args)).find(({ bounds: { x: left, y: top, w, h } }) =>
    within({ x: left, y: top, width: w, height: h }, { x, y }),
  );
}

async function probe(desk: Desk, args: Args, at: Point): Promise<object> {
  const window = await windowAt(desk, args, at);
  const app = window && (await desk.call("readApp", window.pid));
  const menu = await menuItemAt(desk, at);
  const elements = app?.windows.find((one) => one.number === window?.id)?.elements ?? [];
  // Where elements overlap, the last in the list wins.
  const element = elements.findLast((one) => within(one.at, at));
  // If no window lies under the point, pid is 0, layer -1 and the window id null. The role keys
  // and `menu` are then added only if something was found.
  return {
    ok: true,
    pid: window?.pid ?? 0,
    owner: window?.owner ?? "",
    layer: window?.layer ?? -1,
    windowId: window?.id ?? null,
    bounds: window?.bounds ?? null,
    ...(element ? roleOf(element) : {}),
    ...(menu && { menu }),
  };
}

/**
 * Searches the menus of the app in front, whichever window lies under the point. Entries without a
 * position cannot match.
 */
export async function menuItemAt(desk: Desk, at: Point) {
  const front = await desk.call("readApp");
  const item = front?.menus.find((one) => one.at && within(one.at, at));
  return item && front
    ? { pid: front.pid, role: "AXMenuItem", title: item.path.at(-1) ?? "" }
    : null;
}
