/**
 * NAME     capture: the sound of a meeting while notes are taken
 * PURPOSE  Sends the microphone, and where the main process cannot capture it the call's sound, as frames. It goes on
 *          while the window is hidden.
 * SCOPE    createCapture, once per page; hold-mic.ts has the microphone of a held key
 */
import type { MainSurfaces } from "#page/bridges.ts";
import type { AudioDevice, ReliabilitySettings } from "#page/lib/capture/mic-fallback.ts";
import { createLog } from "#page/lib/common/log.ts";
import { createFarSide } from "./far-side.ts";
import { onDevicesChanged, openLoopback, openMicrophone } from "./graph.ts";
import type { Report } from "./lines.ts";
import { createNotesMic } from "./mic-follow.ts";

/** The main process reports the far side's level several times a second. */
const THEM_LEVEL_TTL_MS = 500;

const log = createLog("capture");

export interface CaptureStarted {
  /** A source is open, or the main process hears the call. */
  active: boolean;
  /** Why the microphone did not open. Absent if this call opened nothing, because another start or stop was running. */
  micError?: string | null;
  sysError?: string | null;
  farSide?: "loopback" | "native";
  ownAudioLeftOut?: boolean;
}

export interface Capture {
  start(): Promise<CaptureStarted>;
  stop(): Promise<{ active: boolean }>;
  isActive(): boolean;
  /** The user's own microphone, or the other side of the call. Returns 0 to 1. */
  getLevel(channel: "you" | "them"): number;
}

export interface CaptureDeps {
  ov: Pick<
    MainSurfaces["ov"],
    "on" | "audioFarSide" | "audioFarSideArm" | "micFrame" | "systemFrame"
  >;
  settings: () => ReliabilitySettings | null;
  reportStatus: Report;
  /** Replaced in tests. */
  sources?: {
    openMicrophone: typeof openMicrophone;
    openLoopback: typeof openLoopback;
    onDevicesChanged: typeof onDevicesChanged;
    listDevices: () => Promise<readonly AudioDevice[]>;
  };
}

const PAGE_SOURCES: NonNullable<CaptureDeps["sources"]> = {
  openMicrophone,
  openLoopback,
  onDevicesChanged,
  listDevices: async () => navigator.mediaDevices.enumerateDevices(),
};

export function createCapture(deps: CaptureDeps): Capture {
  const { ov, sources = PAGE_SOURCES } = deps;
  const mic = createNotesMic({ ...deps, ...sources });
  const farSide = createFarSide({ ...deps, ...sources });
  /** Set while notes are being captured. Aborting it drops everything that is still opening. */
  let running: AbortController | null = null;
  let busy = false;
  let stopWatching = () => {};
  let themLevel = { level: 0, at: -Infinity };
  ov.on("audio:them-level", (level) => (themLevel = { level, at: performance.now() }));

  const state = () => ({ active: running !== null });

  /** A start and a stop never overlap. The one that comes second does nothing. */
  async function alone<Answer extends { active: boolean }>(
    task: () => Promise<Answer>,
  ): Promise<Answer | { active: boolean }> {
    if (busy) return state();
    busy = true;
    try {
      return await task();
    } finally {
      busy = false;
    }
  }

  /** A blocked or busy microphone is another matter: the user can mend that. */
  async function isWithoutMicrophone(): Promise<boolean> {
    const devices = await sources.listDevices().catch(() => null);
    return devices?.every(({ kind }) => kind !== "audioinput") ?? false;
  }

  async function open(): Promise<CaptureStarted> {
    const opening = new AbortController();
    const { signal } = opening;
    const micError = await failureOf(mic.open(signal));
    const side = await ov.audioFarSide().catch(() => "native" as const);
    let ownAudioLeftOut = false;
    const sysError =
      side === "loopback"
        ? await failureOf(farSide.open(signal).then((it) => (ownAudioLeftOut = it.ownAudioLeftOut)))
        : null;
    const hearsCall = side === "loopback" ? sysError === null : await isWithoutMicrophone();
    if (micError === null || hearsCall) {
      running = opening;
      stopWatching = sources.onDevicesChanged(() => {
        farSide.follow(signal);
        void mic.follow(signal);
      });
    } else opening.abort();
    return { ...state(), micError, sysError, farSide: side, ownAudioLeftOut };
  }

  return {
    start: () => (running ? Promise.resolve(state()) : alone(open)),
    stop: () =>
      alone(async () => {
        stopWatching();
        running?.abort();
        running = null;
        mic.close();
        farSide.close();
        themLevel = { level: 0, at: -Infinity };
        return { active: false };
      }),
    isActive: () => running !== null,
    getLevel(channel) {
      if (channel === "you") return mic.level();
      const isFresh = performance.now() - themLevel.at < THEM_LEVEL_TTL_MS;
      return farSide.level() ?? (running && isFresh ? themLevel.level : 0);
    },
  };
}

async function failureOf(opening: Promise<unknown>): Promise<string | null> {
  try {
    await opening;
    return null;
  } catch (error) {
    log.warn("a source did not open:", error);
    return error instanceof Error ? error.message : String(error);
  }
}
