/**
 * NAME     cua-click: stands in for the helper that clicks and types for the agent, on macOS and on Windows
 * PURPOSE  Each run performs one action or read. A stop releases held keys and buttons, and prints "aborted".
 * SCOPE    Exports cuaClick.
 */
import { text } from "node:stream/consumers";
import type { RemoteDesktop } from "#dev/desktop/connect.ts";
import { isModifier, keyName } from "#dev/desktop/keys.ts";
import type { Point } from "#dev/desktop/scene.ts";
import { HELPER_CAPS } from "#main/agents/cua/input-helper/caps.ts";
import { ACT_REFUSALS } from "#main/platform/windows/helpers/helper-verbs.ts";
import { type Args, look, menuItemAt, readArgs, windowAt } from "./cua-look.ts";
import { begin, finish, print, type Begun } from "./helper.ts";

/** The pause between keys on the real keyboard. */
const KEY_PAUSE_MS = 2;
const LINE_POINTS = 20;
const GLIDE_STEPS = 6;
const GLIDE_PAUSE_MS = 6;

export async function cuaClick(argv: string[]): Promise<void> {
  if (argv[0] === "--caps") return finish({ ok: true, caps: HELPER_CAPS });
  const args = readArgs(argv);
  // From the first moment: a stop may come while the desktop is still being reached.
  const inputEnd = isPointerRun(args) ? text(process.stdin) : null;
  const begun = await begin("cua-click");
  if (begun.refusal) return finish({ ok: false, reason: begun.refusal });
  const run = new Run(begun, args, inputEnd);
  const stop = () => void run.stop().then(() => finish({ ok: false, reason: "aborted" }));
  // Windows has no such signal: there it ends the process at once, with the button down.
  if (begun.system === "mac") process.once("SIGTERM", stop);
  else if (!args.points.has("--down") && !args.flags.has("--down")) void inputEnd?.then(stop);
  await finish(await run.act());
}

function isPointerRun({ points, flags }: Args): boolean {
  const isOne = (flag: string) => points.has(flag) || flags.has(flag);
  return ["", "--scroll", "--move", "--down", "--up", "--home"].some(isOne);
}

/** The user took the pointer while the helper was moving it. */
class UserMoved extends Error {}

class Run {
  readonly #desk: Begun["desk"];
  readonly #begun: Begun;
  readonly #args: Args;
  readonly #pid: number | null;
  readonly #hid: boolean;
  readonly #inputEnd: Promise<string> | null;
  readonly #heldKeys: string[] = [];
  #isButtonDown = false;
  #isStopped = false;

  constructor(begun: Begun, args: Args, inputEnd: Promise<string> | null) {
    this.#inputEnd = inputEnd;
    this.#desk = begun.desk;
    this.#begun = begun;
    this.#args = args;
    this.#pid = args.flags.has("--pid") ? Number(args.flags.get("--pid")) : null;
    this.#hid = args.flags.has("--hid");
  }

  /** No input follows this call. */
  async stop(): Promise<void> {
    this.#isStopped = true;
    await this.#letGo();
  }

  async #letGo(): Promise<void> {
    if (this.#isButtonDown)
      await this.#desk.call("release", await this.#desk.call("pointer"), this.#to());
    this.#isButtonDown = false;
    while (this.#heldKeys.length > 0)
      await this.#desk.call("holdKey", this.#heldKeys.pop() ?? "", false);
  }

  /** Posts one input event. After a stop it never returns, and the process ends. */
  async #post(send: (desk: RemoteDesktop) => Promise<unknown>): Promise<void> {
    if (this.#isStopped) await new Promise(() => {});
    await send(this.#desk);
  }

  #to(): { pid?: number } {
    return this.#hid || this.#pid === null ? {} : { pid: this.#pid };
  }

  async act(): Promise<object> {
    const { points, flags } = this.#args;
    const seen = await look(this.#desk, this.#args);
    if (seen) return seen;
    const home = points.get("--home");
    if (home) return this.#byHand(async () => ({ ok: true, ...(await this.#glide(home)) }));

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
    await this.#post((desk) => desk.call("pressKeys", keys, this.#pid));
    return this.#done("cgevent-pid");
  }

  async #type(): Promise<object> {
    const words = await text(process.stdin);
    // Windows takes all keys of a run in one call.
    if (this.#hid && this.#begun.system === "mac")
      for (const { segment } of new Intl.Segmenter().segment(words)) {
        await this.#post((desk) => desk.call("type", segment, this.#pid));
        await new Promise((done) => setTimeout(done, KEY_PAUSE_MS));
      }
    else
      await this.#post(
        async (desk) =>
          (await desk.call("typeInOwn", words, this.#pid)) || desk.call("type", words, this.#pid),
      );
    return this.#done("unicode-pid");
  }

  async #scroll(): Promise<object> {
    const { points, flags } = this.#args;
    const way = flags.get("--scroll");
    const by =
      Number(flags.get("--amount") ?? 3) * LINE_POINTS * (/up|left/.test(way ?? "") ? -1 : 1);
    const at = points.get("--at") ?? (await this.#desk.call("pointer"));
    return this.#byHand(async () => {
      if (this.#hid) await this.#glide(at);
      const sideways = flags.get("--axis") === "h";
      await this.#post((desk) =>
        desk.call("scroll", at, sideways ? { x: by, y: 0 } : { x: 0, y: by }),
      );
      return this.#done("cgevent-pid");
    });
  }

  /** Holds the requested modifiers around `act`, and lets everything go if the user takes the pointer. */
  async #byHand(act: () => Promise<object>): Promise<object> {
    try {
      for (const key of this.#mods()) {
        this.#heldKeys.push(key);
        await this.#post((desk) => desk.call("holdKey", key, true));
      }
      return await act();
    } catch (error) {
      if (error instanceof UserMoved) return { ok: false, reason: "user-moved" };
      throw error;
    } finally {
      if (!this.#isStopped) await this.#letGo();
    }
  }

  #mods(): string[] {
    const words = this.#args.flags.get("--mods")?.split("+") ?? [];
    return words.map((word) => specKey(word, this.#begun.system === "windows"));
  }

  /** Moves the real pointer in steps, as the user sees it. */
  async #glide(to: Point, drags = true): Promise<Point> {
    const from = await this.#desk.call("pointer");
    let last = from;
    for (let step = 1; step <= GLIDE_STEPS; step++) {
      const now = await this.#desk.call("pointer");
      if (now.x !== last.x || now.y !== last.y) throw new UserMoved();
      const part = step / GLIDE_STEPS;
      last = { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
      await this.#post((desk) => desk.call("movePointer", last, drags));
      await new Promise((done) => setTimeout(done, GLIDE_PAUSE_MS));
    }
    return last;
  }

  /** Clicks, drags, moves, and pressing or releasing a button. */
  async #point(): Promise<object> {
    const { points, flags } = this.#args;
    if (flags.has("--up")) {
      this.#isButtonDown = true;
      this.#heldKeys.push(...this.#mods());
      await this.#letGo();
      return this.#done("hid");
    }
    const at =
      points.get("") ??
      points.get("--move") ??
      points.get("--down") ??
      (await this.#desk.call("pointer"));
    const from = points.get("--drag") ?? at;
    const changed = await this.#hasChanged(from);
    if (changed) return { ok: false, reason: changed };
    return this.#byHand(async () => {
      const isHover = points.has("--move") && !flags.has("--held");
      if (this.#hid) await this.#glide(from, !isHover);
      if (points.has("--move")) return this.#done("hid");
      if (flags.has("--down") || points.has("--down")) {
        await this.#press(from, 1);
        await print(`${JSON.stringify({ ...this.#done("hid"), held: true })}\n`);
        await this.#inputEnd; // the signal to release
        return this.#done("hid");
      }
      const clicks = Number(flags.get("--clicks") ?? 1);
      for (let count = 1; count <= clicks; count++) {
        await this.#press(from, count);
        if (from !== at && this.#hid) await this.#glide(at);
        else if (from !== at) await this.#post((desk) => desk.call("dragTo", at));
        await this.#post((desk) => desk.call("release", at, this.#to()));
        this.#isButtonDown = false;
      }
      return this.#done("cgevent-pid");
    });
  }

  async #press(at: Point, clicks: number): Promise<void> {
    const button = this.#args.flags.get("--button");
    const named = button === "right" || button === "middle" ? button : "left";
    this.#isButtonDown = true;
    await this.#post((desk) => desk.call("press", at, { ...this.#to(), button: named, clicks }));
  }

  /** Looks again, just before the input: the screen may have changed since the caller looked. */
  async #hasChanged(at: Point): Promise<string | null> {
    const { flags } = this.#args;
    const window = flags.get("--expect-window");
    if (window && (await windowAt(this.#desk, this.#args, at))?.id !== Number(window))
      return "window-changed";
    const item = flags.get("--expect-menu");
    if (item === undefined) return null;
    const menu = await menuItemAt(this.#desk, at);
    return menu && `${menu.role} ${menu.title}` === item ? null : "menu-changed";
  }
}

/** In a key spec "delete" erases backwards, and "cmd" is the system's own command key. */
function specKey(word: string, isWindows: boolean): string {
  if (word === "delete") return "backspace";
  const key = keyName(word);
  return isModifier(key) && key === "cmd" && isWindows ? "ctrl" : key;
}
