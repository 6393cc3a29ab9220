/**
 * NAME     sound: macOS's own voice and the state of its sound output
 * PURPOSE  The text is passed on standard input, since arguments are visible to every account on
 *          the computer.
 * SCOPE    createSound
 */
import { helperDeadline, failedRun, type PlatformIo } from "../io.ts";
import type { SoundArea, SystemVoiceOptions } from "../types.ts";
import { audioAddon } from "./addons.ts";

/** A read this slow must not hold back speech. */
export const VOLUME_TIMEOUT_MS = 800;
const USUAL_RATE = 190;
const USUAL_FORMAT = "LEI16@22050";

export function createSound(io: PlatformIo): SoundArea {
  return {
    spawnSystemVoice(opts) {
      try {
        const child = io.spawn("say", voiceArgs(opts ?? {}), { stdio: opts?.stdio ?? "pipe" });
        return { child, why: null };
      } catch (error) {
        return { child: null, why: "spawn-failed", error };
      }
    },
    async systemVoicesRaw(opts) {
      const run = opts?.run ?? io.run;
      try {
        const limits = { timeout: 3000, maxBuffer: 1024 * 1024 };
        return { ok: true, text: (await run("say", ["-v", "?"], limits)).stdout };
      } catch (error) {
        return { ok: false, reason: failedRun(error).reason };
      }
    },
    outputVolumeRaw: () =>
      new Promise((resolve) => {
        try {
          const child = io.spawn("osascript", ["-e", "get volume settings"], {
            stdio: ["ignore", "pipe", "ignore"],
          });
          const cancel = io.clock.after(helperDeadline(VOLUME_TIMEOUT_MS), () => {
            child.kill();
            resolve({ ok: false, reason: "timeout" });
          });
          let text = "";
          child.stdout?.setEncoding("utf8").on("data", (part: string) => (text += part));
          child.on("error", () => {
            cancel();
            resolve({ ok: false, reason: "failed" });
          });
          child.on("close", () => {
            cancel();
            resolve({ ok: true, text });
          });
        } catch {
          resolve({ ok: false, reason: "spawn-failed" });
        }
      }),
    /** Resolves once the script has run, so that the volume can be read again. */
    unmuteOutput: () =>
      new Promise((resolve) => {
        try {
          const script = ["-e", "set volume output muted false"];
          const child = io.spawn("osascript", script, { stdio: "ignore" });
          child.on("error", () => resolve({ ok: false, reason: "failed" }));
          child.on("close", (code) =>
            resolve(code === 0 ? { ok: true } : { ok: false, reason: "failed" }),
          );
        } catch {
          resolve({ ok: false, reason: "spawn-failed" });
        }
      }),
    // The notch helper knows who has the microphone.
    micUsers: () => Promise.resolve({ ok: false, reason: "unsupported" }),
    onMicUsers: (_cb) => null,
    captureVia: () => "native",
    hasSystemVoice: () => true,
    nativeCapture: () => audioAddon(io),
  };
}

function voiceArgs({ voice, rate = 0, toFile, format }: SystemVoiceOptions): string[] {
  const words = Number.isFinite(rate) && rate > 0 ? Math.round(rate) : USUAL_RATE;
  return [
    ...(voice ? ["-v", voice] : []),
    "-r",
    String(words),
    ...(toFile ? ["-o", toFile, `--data-format=${format || USUAL_FORMAT}`] : []),
    "-f",
    "-",
  ];
}
