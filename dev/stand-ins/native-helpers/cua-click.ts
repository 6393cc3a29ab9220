/**
 * NAME     cua-click: stands in for the helper that clicks and types for the agent, on macOS and on Windows
 * PURPOSE  Each run performs one action or read. SIGTERM releases held keys and buttons, and prints
 *          "aborted".
 * SCOPE    Exports cuaClick.
 */
import { text } from "node:stream/consumers";
import { isModifier, keyName } from "#dev/desktop/keys.ts";
import type { Point } from "#dev/desktop/scene.ts";
import { within } from "#dev/desktop/layout-result.ts";
import { ACT_REFUSALS } from "#main/platform/windows/helper-verbs.ts";
import { bounds, roleOf } from "./ax-tree.ts";
import { begin, finish, print, type Begun } from "./helper.ts";

const caps = [
  "clicks",
  "drag",
  "scroll-at",
  "scroll-h",
  "probe",
  "windows",
  "expect-window",
  "type-stdin",
  "pasteboard-count",
  "secure-input",
  "keys-ext",
  "skip-window",
  "probe-menu",
  "hid",
  "pointer",
  "home",
  "move",
  "button",
  "mod-keys",
  "probe-popup-menu",
  "hid-keys",
];
/** The capabilities that every build has. */
const baseCaps = ["click", "scroll", "key"];
/** The pause between keys on the real keyboard. */
const KEY_PAUSE_MS = 2;
const LINE_POINTS = 20;

export async function cuaClick(argv: string[]): Promise<void> {
  if (argv[0] === "--caps") return finish({ ok: true, caps: [...baseCaps, ...caps] });
  const begun = await begin("cua-click");
  if (begun.refusal) return finish({ ok: false, reason: begun.refusal });
  const run = new Run(begun, readArgs(argv));
  process.once(
    "SIGTERM",
    () => void run.releaseButton().then(() => finish({ ok: false, reason: "aborted" })),
  );
  await finish(await run.act());
}

interface Args {
  points: Map<string, Point>;
  flags: Map<string, string>;
  skipPids: number[];
  skipWindows: number[];
}

const pointFlags = new Set(["", "--drag", "--at", "--probe", "--home", "--move", "--down"]);
const bareFlags = new Set(["--hid", "--held", "--type-stdin", "--windows", "--pointer", "--up"]);

/** A bare pair of numbers at the start is the point of the action. */
function readArgs(argv: string[]): Args {
  const args: Args = { points: new Map(), flags: new Map(), skipPids: [], skipWindows: [] };
  const isNumber = (word = "") => /^-?\d+(\.\d+)?$/.test(word);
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

class Run {
  readonly #desk: Begun["desk"];
  readonly #begun: Begun;
  readonly #args: Args;
  readonly #pid: number | null;
  readonly #hid: boolean;
  #held: Point | null = null;

  constructor(begun: Begun, args: Args) {
    this.#desk = begun.desk;
    this.#begun = begun;
    this.#args = args;
    this.#pid = args.flags.has("--pid") ? Number(args.flags.get("--pid")) : null;
    this.#hid = args.flags.has("--hid");
  }

  async releaseButton(): Promise<void> {
    if (this.#held) await this.#desk.call("release", this.#held, {});
    this.#held = null;
  }

  async act(): Promise<object> {
    const { points, flags } = this.#args;
    if (flags.has("--pointer")) return { ok: true, ...(await this.#desk.call("pointer")) };
    if (flags.has("--windows")) return { ok: true, windows: await this.#windows() };
    if (flags.has("--pasteboard-count"))
      return { ok: true, count: await this.#desk.call("clipboardCount") };
    if (flags.has("--secure-input"))
      return { ok: true, secure: (await this.#desk.call("readField"))?.secure ?? false };
    const probed = points.get("--probe");
    if (probed) return this.#probe(probed);
    const home = points.get("--home");
    if (home) {
      await this.#desk.call("movePointer", home);
      return { ok: true, ...home };
    }

    const refused = await this.#refusal();
    if (refused) return { ok: false, reason: refused };
    if (flags.has("--key")) return this.#key(flags.get("--key") ?? "");
    if (flags.has("--type-stdin")) return this.#type();
    if (flags.has("--scroll")) return this.#scroll();
    return this.#point();
  }

  /** Returns the reason why no input can be delivered, if any. */
  async #refusal(): Promise<string | null> {
    const { facts, system } = this.#begun;
    const { flags } = this.#args;
    const isKeys = flags.has("--key") || flags.has("--type-stdin");
    const front = await this.#desk.call("readApp");
    if (facts.locked) return ACT_REFUSALS.secureDesktop;
    if (front?.elevated) return ACT_REFUSALS.elevated;
    if (system === "mac" && !facts.granted) return "not-granted";
    if (isKeys && (await this.#desk.call("heldModifiers")).length > 0) return ACT_REFUSALS.keysHeld;
    const mustBeInFront = isKeys && (this.#hid || system === "windows");
    if (mustBeInFront && this.#pid !== null && front?.pid !== this.#pid)
      return ACT_REFUSALS.otherAppInFront;
    const typesSecret =
      flags.has("--type-stdin") &&
      system === "windows" &&
      (await this.#desk.call("readField"))?.secure;
    return typesSecret ? ACT_REFUSALS.secureField : null;
  }

  #done(tier: string): object {
    return { ok: true, tier: this.#hid ? "hid" : tier, ...(this.#pid ? { pid: this.#pid } : {}) };
  }

  async #key(spec: string): Promise<object> {
    const keys = spec.split("+").map((word) => specKey(word, this.#begun.system === "windows"));
    await this.#desk.call("pressKeys", keys, this.#pid);
    return this.#done("cgevent-pid");
  }

  async #type(): Promise<object> {
    const words = await text(process.stdin);
    // Windows takes all keys of a run in one call.
    if (this.#hid && this.#begun.system === "mac")
      for (const { segment } of new Intl.Segmenter().segment(words)) {
        await this.#desk.call("type", segment, this.#pid);
        await new Promise((done) => setTimeout(done, KEY_PAUSE_MS));
      }
    else await this.#desk.call("type", words, this.#pid);
    return this.#done("unicode-pid");
  }

  async #scroll(): Promise<object> {
    const { points, flags } = this.#args;
    const way = flags.get("--scroll");
    const by =
      Number(flags.get("--amount") ?? 3) * LINE_POINTS * (/up|left/.test(way ?? "") ? -1 : 1);
    const at = points.get("--at") ?? (await this.#desk.call("pointer"));
    if (this.#hid) await this.#desk.call("movePointer", at);
    const sideways = flags.get("--axis") === "h";
    await this.#desk.call("scroll", at, sideways ? { x: by, y: 0 } : { x: 0, y: by });
    return this.#done("cgevent-pid");
  }

  /** Clicks, drags, moves, and pressing or releasing a button. */
  async #point(): Promise<object> {
    const { points, flags } = this.#args;
    const at =
      points.get("") ??
      points.get("--move") ??
      points.get("--down") ??
      (await this.#desk.call("pointer"));
    const expected = flags.get("--expect-window");
    if (expected && (await this.#windowAt(at))?.id !== Number(expected))
      return { ok: false, reason: "window-changed" };
    if (this.#hid) await this.#desk.call("movePointer", at);
    if (points.has("--move")) return this.#done("hid");
    if (flags.has("--up")) {
      await this.#desk.call("release", at, {});
      return this.#done("hid");
    }
    const button = flags.get("--button");
    const how = {
      button: button === "right" || button === "middle" ? button : ("left" as const),
      ...(this.#hid || this.#pid === null ? {} : { pid: this.#pid }),
    };
    const from = points.get("--drag") ?? at;
    if (flags.has("--down") || points.has("--down")) {
      await this.#desk.call("press", from, how);
      this.#held = from;
      await print(`${JSON.stringify({ ...this.#done("hid"), held: true })}\n`);
      await text(process.stdin); // the end of input is the signal to release
      await this.releaseButton();
      return this.#done("hid");
    }
    const clicks = Number(flags.get("--clicks") ?? 1);
    for (let count = 1; count <= clicks; count++) {
      await this.#desk.call("press", from, { ...how, clicks: count });
      this.#held = from;
      if (from !== at) await this.#desk.call("movePointer", at);
      await this.#desk.call("release", at, how);
      this.#held = null;
    }
    return this.#done("cgevent-pid");
  }

  async #windows() {
    const { skipPids, skipWindows } = this.#args;
    const all = await this.#desk.call("windows");
    return all
      .filter((one) => !skipPids.includes(one.pid) && !skipWindows.includes(one.number))
      .map((one) => ({
        id: one.number,
        pid: one.pid,
        layer: 0,
        owner: one.owner,
        bounds: bounds(one.at),
      }));
  }

  async #windowAt({ x, y }: Point) {
    return (await this.#windows()).find(({ bounds: { x: left, y: top, w, h } }) =>
      within({ x: left, y: top, width: w, height: h }, { x, y }),
    );
  }

  async #probe(at: Point): Promise<object> {
    const window = await this.#windowAt(at);
    const app = window && (await this.#desk.call("readApp", window.pid));
    const front = await this.#desk.call("readApp");
    const elements = app?.windows.find((one) => one.number === window?.id)?.elements ?? [];
    const element = elements.findLast((one) => within(one.at, at));
    const item = front?.menus.find((one) => one.at && within(one.at, at));
    return {
      ok: true,
      pid: window?.pid ?? 0,
      owner: window?.owner ?? "",
      layer: window?.layer ?? -1,
      windowId: window?.id ?? null,
      bounds: window?.bounds ?? null,
      ...(element ? roleOf(element) : {}),
      ...(item && front
        ? { menu: { pid: front.pid, role: "AXMenuItem", title: item.path.at(-1) } }
        : {}),
    };
  }
}

/** In a key spec "delete" erases backwards, and "cmd" is the system's own command key. */
function specKey(word: string, isWindows: boolean): string {
  if (word === "delete") return "backspace";
  const key = keyName(word);
  return isModifier(key) && key === "cmd" && isWindows ? "ctrl" : key;
}
