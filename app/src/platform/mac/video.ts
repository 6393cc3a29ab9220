/**
 * NAME     video: the export helper and the media reads of macOS
 * PURPOSE  The exporter starts only if it passes the integrity check. Media reads always resolve,
 *          even on failure.
 * SCOPE    createVideo
 * NOTES    Callers supply the seven scripts that read pictures and metadata. Only audio is read
 *          here.
 */
import { dirname, isAbsolute, join } from "node:path";
import { helperPath } from "#main/shared/paths.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import {
  type AppsArea,
  DECODE_KINDS,
  type Decoded,
  type DecodeError,
  type DecodeInput,
  type Runner,
  type RunOptions,
  type VideoArea,
} from "../types.ts";

type Tools = Pick<AppsArea, "script" | "tool">;

export function createVideo(io: PlatformIo, apps: Tools): VideoArea {
  // A null path, a hash that does not match and a check that throws all give false. The type guard
  // then lets `spawnRender` use the path as a string.
  const renderTrusted = (bin: string | null): bin is string => {
    try {
      return !!bin && io.verifyHash(bin) === true;
    } catch {
      return false;
    }
  };
  return {
    renderBinaryPath: () => helperPath("ottervale-render", io),
    renderTrusted,
    spawnRender(bin, args, opts) {
      // The hash is checked again at each start, whatever an earlier `renderTrusted` call
      // answered.
      if (!renderTrusted(bin)) throw new Error("the exporter failed its check");
      return io.spawn(bin, args, opts);
    },
    outsideEditors: () => ["finalcut", "resolve", "premiere"],
    fontStandIns: () => new Map(),
    async decode(kind, input, opts) {
      const { script, ...options } = opts ?? {};
      if (!DECODE_KINDS.includes(kind)) return refusal("unknown-kind");
      try {
        // The `await` matters: without it, a rejection from `soundToWav` would bypass the catch
        // below and `decode` itself would reject.
        if (kind === "sound") return await soundToWav(apps, input, options);
        if (!script) return refusal("no-script");
        const { file, outFile, req } = input;
        const request = req === undefined ? [] : [JSON.stringify(req)];
        // Absent parts leave no gap: with no `outFile` and a `req` of {"n":1}, the script gets the
        // file and then {"n":1} as its second argument.
        const args = [file, ...(outFile ? [outFile] : []), ...request];
        return { ok: true, stdout: (await apps.script("jxa", script, args, options)).stdout };
      } catch (error) {
        return refused(error);
      }
    },
  };
}

async function soundToWav(
  { tool }: Tools,
  { file, outFile = "", req }: DecodeInput,
  options: RunOptions & { run?: Runner },
): Promise<Decoded> {
  // A missing `outFile` defaults to an empty string, which is not absolute, so it is refused here
  // too.
  if (!isAbsolute(file) || !isAbsolute(outFile)) return refusal("no-file");
  // Without a `req` the rate is 0, and a `req` without a rate gives NaN. The next line refuses
  // both before any tool runs.
  const rate = typeof req === "object" && req !== null ? Number(Reflect.get(req, "rate")) : 0;
  if (!Number.isInteger(rate) || rate <= 0) return refusal("no-rate");

  const converts = async (source: string) => {
    // Two channels are tried first, then one. Both attempts write to the same `outFile`.
    for (const channels of ["2", "1"]) {
      const args = ["-f", "WAVE", "-d", `LEI16@${rate}`, "-c", channels, source, outFile];
      // Turning a rejection into false keeps the loop going, so a failed stereo attempt leads to
      // the mono one instead of ending the decode.
      if (
        await tool("afconvert", args, options).then(
          () => true,
          () => false,
        )
      )
        return true;
    }
    return false;
  };
  if (await converts(file)) return { ok: true, stdout: "" };
  // Many cameras record bare PCM into an MP4, which only the media framework opens.
  const m4a = join(dirname(outFile), "sound.m4a");
  const preset = ["--preset", "PresetAppleM4A"];
  // The audio is first exported to an m4a beside `outFile`, then converted like any other source.
  // `--replace` lets a file left by an earlier run be overwritten. If this step rejects, the catch
  // in `decode` reports it.
  await tool("avconvert", ["--source", file, ...preset, "--output", m4a, "--replace"], options);
  if (!(await converts(m4a))) throw new Error("the sound could not be read");
  return { ok: true, stdout: "" };
}

function refusal(detail: string): Decoded {
  return { ok: false, reason: "failed", detail };
}

/**
 * Folds `spawn-failed` into `failed` and cuts the detail to 200 characters, while `error` keeps
 * the whole message.
 */
function refused(error: unknown): Decoded {
  const { reason, message } = runFailure(error);
  return {
    ok: false,
    reason: reason === "spawn-failed" ? "failed" : reason,
    detail: message.slice(0, 200) || "failed",
    error: plainError(error),
  };
}

/** Extracts the failing step's own message, for the caller to show. */
function plainError(error: unknown): DecodeError {
  // A thrown value that is not an object yields undefined for each name, so the defaults below
  // apply.
  const read = (name: string): unknown =>
    typeof error === "object" && error !== null ? Reflect.get(error, name) : undefined;
  const [message, stderr, code, signal, name] = ["message", "stderr", "code", "signal", "name"].map(
    read,
  );
  return {
    message: typeof message === "string" ? message : "",
    ...(typeof stderr === "string" ? { stderr } : {}),
    code: typeof code === "string" || typeof code === "number" ? code : null,
    killed: read("killed") === true,
    signal: typeof signal === "string" ? signal : null,
    name: typeof name === "string" ? name : "Error",
  };
}
