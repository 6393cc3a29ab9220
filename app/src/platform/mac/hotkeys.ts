/**
 * NAME     hotkeys: the held chords, shortcuts and clicks of macOS, from the native input helper
 * PURPOSE  The helper sees every key in the system; it runs only when its file is the one that was
 *          shipped.
 * SCOPE    createHotkeys; configLines and lineEvent implement the helper's protocol, CHORD_KEYS
 *          lists its chords
 * NOTES    The tap never restarts itself; the caller decides.
 */
import { accessSync, constants } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { nativeBinPath } from "#main/shared/paths.ts";
import { helperDeadline, type PlatformIo } from "../io.ts";
import { readLines } from "../lines.ts";
import { tapEmitter, WATCH_ACK_MS } from "../tap-events.ts";
import type {
  Chord,
  HelperChild,
  HotkeysArea,
  PlatformEnvelope,
  Tap,
  TapEvent,
  TapRequest,
} from "../types.ts";
import { acceleratorToNative } from "./key-codes.ts";
import { READ_LAYOUT } from "./keyboard-layout.ts";

const HELPER = "ottervale-input";
export const CHORD_KEYS: Readonly<Record<Chord, readonly string[]>> = {
  talk: ["fn", "ctrl"],
  dictation: ["fn", "alt"],
  mark: ["fn", "shift"],
};

type Io = Pick<PlatformIo, "spawn" | "runSync" | "verifyHash" | "clock" | "appRoot">;

export function createHotkeys(io: Io): HotkeysArea {
  let open: Tap | null = null;
  const tapBinaryPath = () => nativeBinPath(join(io.appRoot, "src"), HELPER);
  const tapReady = () => {
    try {
      accessSync(tapBinaryPath(), constants.X_OK);
    } catch {
      return { ok: false, reason: "binary-missing" } as const;
    }
    if (io.verifyHash(tapBinaryPath()) !== true) return { ok: false, reason: "integrity" } as const;
    return { ok: true } as const;
  };
  return {
    tapBinaryPath,
    tapReady,
    chordKeys: () => ({
      talk: [...CHORD_KEYS.talk],
      dictation: [...CHORD_KEYS.dictation],
      mark: [...CHORD_KEYS.mark],
    }),
    openTap(request) {
      open?.stop();
      open = null;
      const ready = tapReady();
      if (!ready.ok) return ready;
      try {
        const layoutId = attempt(() => io.runSync(...READ_LAYOUT).toString()) ?? "";
        const child = io.spawn(tapBinaryPath(), [], { stdio: "pipe" });
        open = Object.freeze(createTap(child, request, layoutId, io.clock));
        return { ok: true, tap: open };
      } catch {
        return { ok: false, reason: "spawn-failed" };
      }
    },
  };
}

// ---- the protocol ----

/** The helper's configuration: one line for each shortcut with a known key code. */
export function configLines(shortcuts: TapRequest["shortcuts"], layoutId = ""): string[] {
  return shortcuts.flatMap(({ action, accel }) => {
    const keys = action ? acceleratorToNative(accel, layoutId) : null;
    return keys ? [`${action}:${keys.keyCode}:${keys.flags}`] : [];
  });
}

/**
 * Parses one line from the helper. Null for a malformed line or a run-stop watch acknowledgement.
 */
export function lineEvent(line: string): TapEvent | null {
  if (line === "user:input") return { type: "user-input" };
  if (!line || /^(caps:hold|hold:(on|off))$/.test(line)) return null;
  if (line.startsWith("compose:")) return { type: "compose", line };
  if (line.startsWith("click:")) {
    const [, x, y] = /^click:(-?\d+),(-?\d+)$/.exec(line) ?? [];
    return x === undefined ? null : { type: "click", x: Number(x), y: Number(y) };
  }
  for (const chord of ["talk", "dictation", "mark"] as const) {
    if (!line.startsWith(`${chord}:`)) continue;
    if (line === `${chord}:hold`) return { type: "chord", chord, phase: "hold" };
    const ms = /^\w+:release:(\d+)$/.exec(line)?.[1];
    return ms === undefined ? null : { type: "chord", chord, phase: "release", ms: Number(ms) };
  }
  return { type: "shortcut", action: line };
}

// ---- one running helper ---------------------------------------------------------------------------------------------

function createTap(
  child: HelperChild,
  { shortcuts, onEvent }: TapRequest,
  layoutId: string,
  clock: PlatformIo["clock"],
): Tap {
  const config = configLines(shortcuts, layoutId);
  const actions = new Set(shortcuts.map(({ action }) => action));
  let alive = true;
  let ready = false;
  let refused = false;
  let offered = false;
  let watching = false;
  /** Waits for the helper to say that the watch is on. */
  let turningOn: ((answer: PlatformEnvelope) => void) | null = null;
  /** An "off" is awaiting its reply. Until then, an "on" is the reply to an earlier call. */
  let turningOff = false;

  const emit = tapEmitter(onEvent);
  const settle = (answer: PlatformEnvelope) => {
    const waiting = turningOn;
    turningOn = null;
    waiting?.(answer);
  };
  const turnOff = () => {
    watching = false;
    turningOff = true;
    child.kill("SIGUSR2");
  };
  const loseWatch = () => {
    watching = false;
    settle({ ok: false, reason: "aborted" });
    emit({ type: "watch-lost" });
  };
  const end = () => {
    if (!alive) return;
    alive = false;
    if (!ready) emit({ type: "error", reason: refused ? "not-permitted" : "failed" });
    if (offered) loseWatch();
    emit({ type: "gone" });
  };

  const onLine = (line: string) => {
    if (!alive) return;
    if (line === "caps:hold") offered = true;
    else if (line === "hold:on") {
      if (turningOff || !turningOn) return;
      watching = true;
      settle({ ok: true });
    } else if (line === "hold:off") {
      if (turningOff) turningOff = false;
      else if (watching || turningOn) loseWatch();
    } else {
      const event = lineEvent(line);
      if (!event || (event.type === "user-input" && !watching)) return;
      const known = event.type !== "shortcut" || actions.has(event.action);
      emit(known ? event : { type: "diagnostic", text: `unknown line: ${line.slice(0, 200)}` });
    }
  };
  const logged = (text: string) => {
    if (!alive) return;
    if (text === "READY") ready = true;
    if (/not permitted|accessibility/i.test(text)) refused = true;
    emit({ type: "diagnostic", text });
  };

  if (child.stdout) readLines(child.stdout, onLine);
  if (child.stderr) readLines(child.stderr, logged);
  child.on("error", end);
  child.on("close", end);
  // The helper may exit before reading its shortcuts. The exit is handled above.
  child.stdin?.on("error", () => undefined);
  for (const line of config) child.stdin?.write(`${line}\n`);

  return {
    shortcuts: config.length,
    tellsClicks: true,
    alive: () => alive,
    canWatch: () => alive && offered,
    watch(on) {
      if (on !== true) {
        if (alive && (watching || turningOn)) turnOff();
        settle({ ok: false, reason: "aborted" });
        return Promise.resolve({ ok: true });
      }
      if (!alive || !offered) return Promise.resolve({ ok: false, reason: "unsupported" });
      settle({ ok: false, reason: "aborted" });
      return new Promise((resolve) => {
        const cancel = clock.after(helperDeadline(WATCH_ACK_MS), () => {
          turnOff(); // a late "on" must not stay on
          settle({ ok: false, reason: "timeout" });
        });
        turningOn = (answer) => {
          cancel();
          resolve(answer);
        };
        child.kill("SIGUSR1");
      });
    },
    stop() {
      if (!alive) return;
      alive = false;
      if (offered) loseWatch();
      child.kill();
    },
  };
}
