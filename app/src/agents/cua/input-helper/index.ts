/**
 * NAME     input-helper: clicks, types and presses keys in other apps
 * PURPOSE  The only way for the agent to put input into another app. A build that cannot do exactly what is asked refuses.
 * SCOPE    Exports createInputHelper, made once by the agent's wire. Its quit and its kill switch call `releaseHeld`.
 * NOTES    Each verb checks, in this order: the arm, that this system has a helper, its arguments, the build's
 *          capabilities. The helper's file is verified before every start.
 */
import type { PlatformIo } from "#main/platform/io.ts";
import type { Platform } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { isNumber, isPositiveCount, type UnknownRecord } from "#main/shared/values.ts";
import { gateSpec } from "../key-parser.ts";
import { MOD_NAMES } from "../key-table.ts";
import {
  clickArgv,
  downArgv,
  dragArgv,
  isMenuItem,
  modArgs,
  moveArgv,
  pidArgs,
  pointArgs,
  scrollArgv,
  skipArgs,
} from "./argv.ts";
import { BASE_CAPS, createCapsCache, type HelperCap } from "./caps.ts";
import { isWhole, listWindows, normalizeProbe } from "./clean-answer.ts";
import { createHeldPress } from "./held-press.ts";
import { createHelperRuns, refusalOf, type HelperEnd, type RunRequest } from "./run-helper.ts";
import { createTyping, type TypingDeps } from "./typing.ts";
import type { InputHelper, Posted, Skips, VerbReason, VerbRefusal, VerbResult } from "./types.ts";

export { BASE_CAPS, HELPER_CAPS, type HelperCap } from "./caps.ts";
export type * from "./types.ts";

const log = createLog("input-helper");

/** Set to "1" in the main process's environment exactly while Agent Mode lets the agent act. */
export const ARM_ENV = "QRX_CUA_ENABLED";
export const isArmed = (): boolean => process.env[ARM_ENV] === "1";

const DEADLINE_MS = 3000;
const MODIFIERS = ["cmd", "ctrl", "alt", "shift", "fn"];
const BUTTONS = ["left", "right", "middle"];

export interface InputHelperDeps extends Pick<TypingDeps, "textInput" | "readFocusedField"> {
  system: Platform["id"];
  io: Pick<PlatformIo, "spawn" | "verifyHash" | "clock">;
  /** Null on a system that has no input helper. */
  binaryPath: (() => string | null) | null;
  /** Whether Agent Mode has armed the helper. Read at the start of every verb. */
  isArmed: () => boolean;
  /** The app's own windows that input must look through. */
  ownWindows: () => readonly number[];
  /** Windows of the system that hide nothing, and that input must look through. A list of windows still holds them. */
  systemWindows: () => readonly number[];
}

export function createInputHelper(deps: InputHelperDeps): InputHelper {
  const { system, io, binaryPath, isArmed } = deps;
  const startRun = createHelperRuns({ system, io, binaryPath: binaryPath ?? (() => null) });
  const readCaps = createCapsCache(() => read(["--caps"]));
  const capSet = async (): Promise<ReadonlySet<string>> => new Set(await readCaps());

  async function run(request: RunRequest): Promise<HelperEnd | VerbRefusal> {
    const started = startRun(request);
    return "reason" in started ? started : started.ended;
  }

  // ---- what every verb checks -----------------------------------------------------------------------------------------

  function closed(): VerbRefusal | null {
    if (!isArmed()) return refuse("cua-disabled");
    return binaryPath ? null : refuse("not-darwin");
  }

  /** Returns the first refusal. The capabilities are read only for arguments that are in order. */
  async function check(
    problems: readonly (VerbRefusal | null | false)[],
    needs: readonly (HelperCap | false | undefined)[],
  ): Promise<VerbRefusal | ReadonlySet<string>> {
    const problem = closed() ?? problems.find(Boolean);
    if (problem) return problem;
    const caps = await capSet();
    const missing = needs.find((cap) => cap && !caps.has(cap));
    return missing ? refuse("unsupported", missing) : caps;
  }

  const withOwnWindows = <Args extends Skips>(args: Args): Args => ({
    ...args,
    skipWindows: [...deps.ownWindows(), ...(args.skipWindows ?? [])],
  });
  const lookingThrough = <Args extends Skips>(args: Args): Args =>
    withOwnWindows({
      ...args,
      skipWindows: [...deps.systemWindows(), ...(args.skipWindows ?? [])],
    });

  // ---- runs that post input -------------------------------------------------------------------------------------------

  /** `holds` lists the modifiers that the run holds on the real keyboard, and is null for background input. */
  async function post(
    request: Omit<RunRequest, "deadlineMs">,
    holds: readonly string[] | null = null,
  ): Promise<VerbResult<Posted>> {
    const end = await run({ ...request, deadlineMs: DEADLINE_MS });
    if ("reason" in end) return end;
    const isLost = typeof end.answer?.["ok"] !== "boolean" && end.code !== 0;
    if (holds && isLost) await releaseLost(holds);
    return readPosted(end, "cgevent-pid");
  }

  /**
   * Called after the helper died, perhaps with the button or a modifier down. Works without the arm, as it only removes
   * input.
   */
  async function releaseLost(modifiers: readonly string[] = []): Promise<void> {
    log.warn("the helper ended without an answer; releasing the button and the keys");
    const args = ["--up", "--hid", ...modArgs(modifiers)];
    await run({ args, deadlineMs: DEADLINE_MS, isPointer: true });
  }

  // ---- runs that only read --------------------------------------------------------------------------------------------

  async function read(
    args: readonly string[],
    more: Pick<RunRequest, "signal" | "isPointer"> = {},
  ): Promise<VerbResult<UnknownRecord & { raw: string }>> {
    const end = await run({ args, ...more, deadlineMs: DEADLINE_MS });
    if ("reason" in end) return end;
    const { answer, raw } = end;
    return answer?.["ok"] === true ? { ...answer, ok: true, raw } : refusalOf(end);
  }

  // ---- the held button ------------------------------------------------------------------------------------------------

  const typeText = createTyping({ ...deps, caps: capSet, run, readPosted });
  const held = createHeldPress({ clock: io.clock, readPosted: posted, releaseLost });

  return {
    async click(args) {
      const { clicks = 1, hid, expectMenu, signal } = args;
      const caps = await check(
        [
          badPoint(args),
          !BUTTONS.includes(args.button ?? "left") && refuse("bad-button"),
          badModifier(args.modifiers),
          ![1, 2, 3].includes(clicks) && refuse("bad-clicks"),
          expectMenu !== undefined && !(hid && isMenuItem(expectMenu)) && refuse("bad-menu"),
        ],
        [clicks > 1 && "clicks", hid && "hid"],
      );
      if ("reason" in caps) return caps;
      const argv = clickArgv(lookingThrough(args), caps);
      return post({ args: argv, signal, isPointer: true }, heldBy(args));
    },

    async drag(args) {
      const { from, to, hid, signal } = args;
      const caps = await check(
        [badPoint(from), badPoint(to), badModifier(args.modifiers)],
        ["drag", hid && "hid"],
      );
      if ("reason" in caps) return caps;
      const argv = dragArgv(lookingThrough(args), caps);
      return post({ args: argv, signal, isPointer: true }, heldBy(args));
    },

    async scroll(args = {}) {
      const { x, y, axis, hid, signal, modifiers = [] } = args;
      const hasPoint = x !== undefined || y !== undefined;
      const caps = await check(
        [(hasPoint || hid === true) && badPoint({ x, y }), badModifier(modifiers)],
        [hasPoint && "scroll-at", axis === "h" && "scroll-h", hid && "hid"],
      );
      if ("reason" in caps) return caps;
      const base: ReadonlySet<string> = new Set(BASE_CAPS);
      if (modifiers.length > 0 && [...caps].every((cap) => base.has(cap)))
        return refuse("unsupported", "scroll-mods");
      const argv = scrollArgv(lookingThrough(args), caps);
      return post({ args: argv, signal, isPointer: true }, heldBy(args));
    },

    async press({ keys, pid, hid, signal }) {
      // The same reading as the gates': what they judged is what is pressed.
      const spec = gateSpec(keys, "mac");
      const isChord = spec !== null && !MOD_NAMES.has(spec.split("+").at(-1) ?? "");
      const caps = await check(
        [!isChord && refuse("bad-keyspec"), hid === true && badPid(pid)],
        [hid && "hid-keys"],
      );
      if ("reason" in caps) return caps;
      const args = ["--key", spec ?? "", ...(hid ? ["--hid"] : []), ...pidArgs(pid)];
      const modifiers = args[1]?.split("+").slice(0, -1);
      return post({ args, signal }, heldBy({ hid, modifiers }));
    },

    async type(args) {
      return closed() ?? typeText(args);
    },

    async move(args) {
      const caps = await check([badPoint(args), badPid(args.pid)], ["move"]);
      if ("reason" in caps) return caps;
      const argv = moveArgv(lookingThrough(args), caps);
      return post({ args: argv, signal: args.signal, isPointer: true });
    },

    async down(args) {
      const { x, y, pid, signal } = args;
      const hasPoint = x !== undefined || y !== undefined;
      const caps = await check([hasPoint && badPoint({ x, y }), badPid(pid)], ["button"]);
      if ("reason" in caps) return caps;
      const argv = downArgv(lookingThrough(args), caps);
      return held.hold(() => startRun({ args: argv, deadlineMs: null, signal, isPointer: true }));
    },

    async up({ pid } = {}) {
      if (await held.release()) return { ok: true, tier: "hid", released: true };
      const caps = await check([badPid(pid)], ["button"]);
      if ("reason" in caps) return caps;
      return post({ args: ["--up", "--hid", ...pidArgs(pid)], isPointer: true });
    },

    releaseHeld: held.release,

    async probe(args) {
      const caps = await check([badPoint(args)], ["probe"]);
      if ("reason" in caps) return caps;
      const skips = skipArgs(lookingThrough(args), caps);
      const answer = await read(["--probe", ...pointArgs(args), ...skips]);
      return answer.ok ? { ok: true, ...normalizeProbe(answer) } : answer;
    },

    async windows(args = {}) {
      const caps = await check([], ["windows"]);
      if ("reason" in caps) return caps;
      const answer = await read(["--windows", ...skipArgs(withOwnWindows(args), caps)]);
      if (!answer.ok) return answer;
      const { windows } = answer;
      return Array.isArray(windows) ? { ok: true, windows: listWindows(windows) } : refuse("exit");
    },

    async pointer() {
      const caps = await check([], ["pointer"]);
      if ("reason" in caps) return caps;
      const answer = await read(["--pointer"]);
      if (!answer.ok) return answer;
      const { x, y } = answer;
      return isNumber(x) && isNumber(y) ? { ok: true, x, y } : refuse("bad-reply");
    },

    async home(args) {
      const caps = await check([badPoint(args)], ["home"]);
      if ("reason" in caps) return caps;
      return read(["--home", ...pointArgs(args)], { signal: args.signal, isPointer: true });
    },

    async pasteboardCount() {
      const caps = await check([], ["pasteboard-count"]);
      if ("reason" in caps) return caps;
      const answer = await read(["--pasteboard-count"]);
      if (!answer.ok) return answer;
      const { count } = answer;
      return isWhole(count) ? { ok: true, count } : refuse("exit");
    },

    async secureInput() {
      const caps = await check([], ["secure-input"]);
      if ("reason" in caps) return caps;
      const answer = await read(["--secure-input"]);
      if (!answer.ok) return answer;
      const { secure } = answer;
      return typeof secure === "boolean" ? { ok: true, secure } : refuse("exit");
    },

    async caps() {
      return isArmed() ? { ok: true, caps: await readCaps() } : refuse("cua-disabled");
    },
  };
}

function refuse(reason: VerbReason, detail?: string): VerbRefusal {
  return { ok: false, reason, ...(detail !== undefined && { detail }) };
}

function heldBy({
  hid,
  modifiers = [],
}: {
  hid?: boolean | undefined;
  modifiers?: readonly string[] | undefined;
}): readonly string[] | null {
  return hid ? modifiers : null;
}

function badPoint({ x, y }: { x?: unknown; y?: unknown }): VerbRefusal | null {
  return isNumber(x) && isNumber(y) ? null : refuse("bad-coords");
}

function badModifier(modifiers: readonly unknown[] = []): VerbRefusal | null {
  const isKnown = (mod: unknown) =>
    typeof mod === "string" && MODIFIERS.includes(mod.toLowerCase());
  const at = modifiers.findIndex((mod) => !isKnown(mod));
  return at < 0 ? null : refuse("bad-modifier", String(modifiers[at]));
}

function badPid(pid: unknown): VerbRefusal | null {
  return isPositiveCount(pid) ? null : refuse("no-target-pid");
}

function posted(answer: UnknownRecord, tier: string): { ok: true } & Posted {
  const { pid } = answer;
  const named = answer["tier"];
  return {
    ok: true,
    tier: typeof named === "string" && named ? named : tier,
    ...(isWhole(pid) && { pid }),
  };
}

/** Output that is no JSON counts as done if the helper exited with 0. */
function readPosted(end: HelperEnd, tier: string): VerbResult<Posted> {
  const { answer, code, stopped } = end;
  if (answer?.["ok"] === true) return posted(answer, tier);
  return answer === null && code === 0 && !stopped ? { ok: true } : refusalOf(end);
}
