/**
 * NAME     decode: reads recordings in the export page, one job a read
 * PURPOSE  The editing lane gets the same results as on macOS, and a malformed file can only crash
 *          a hidden page.
 * SCOPE    createDecode, the area's `decode`
 * NOTES    A job's standard input stays open: ending it would cancel the job.
 */
import { type FileHandle, open, rm, writeFile } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isCount, isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { readLines } from "../../lines.ts";
import {
  DECODE_KINDS,
  type Decoded,
  type DecodeInput,
  type DecodeKind,
  type RunOptions,
  type VideoArea,
} from "../../types.ts";
import type { EngineProcess } from "./engine-process.ts";

/**
 * Also replaces a timeout that is not a finite number.
 */
const JOB_MS = 600_000;
/**
 * Applies to songs as well, since they are read through a probe.
 */
const PROBE_MS = 60_000;
/** Maximum length of a probe's result, in UTF-16 units. */
const MAX_ANSWER = 256 * 1024;
/** Maximum size of one still or frame. */
const MAX_PART = 64 * 1024 * 1024;
/**
 * Limits both the length of an answer and the numbers in file names, which therefore run from 0 to
 * 999.
 */
const MAX_PICTURES = 1000;
const MAX_MESSAGE = 120;
const UNREADABLE = "it can't be read";

type Limits = Pick<RunOptions, "timeout" | "signal">;
interface Failed {
  ok: false;
  code: string;
  message: string;
}
/**
 * `done` is the page's whole final line, with its values still unchecked.
 */
type Ended = { ok: true; done: UnknownRecord } | Failed;

interface Deps {
  /** Null on a computer that cannot run the export page. */
  start: () => EngineProcess | null;
  clock: Pick<Clock, "after">;
}

/**
 * The returned function checks the kind and path, then a helper for that kind builds a job and
 * passes it to `runJob`. Each read has its own process, and failures of a job come back as a
 * refusal instead of a rejection.
 */
export function createDecode({ start, clock }: Deps): VideoArea["decode"] {
  /** `words`: the error message to use when the page gives none. */
  async function runJob(job: object, words: string, limits: Limits): Promise<Ended> {
    const { timeout = JOB_MS, signal } = limits;
    const engine = start();
    if (!engine) return { ok: false, code: "unsupported", message: "not here" };
    const lines: UnknownRecord[] = [];
    // A line that can't be parsed becomes an empty record. It has no type, so the searches below
    // pass over it.
    readLines(engine.stdout, (line) => lines.push(parseRecord(line) ?? {}));
    // Node throws when an "error" event has no listener, so this one must exist even though it
    // does nothing.
    engine.on("error", () => undefined); // an exit event follows
    const stop = (): void => void engine.kill();
    const cancelTimer = clock.after(Number.isFinite(timeout) ? timeout : JOB_MS, stop);
    signal?.addEventListener("abort", stop);
    // Subscribed before the first possible kill, so the close event can't be missed.
    const closed = new Promise<number | null>((done) => engine.once("close", done));
    // A signal that was aborted earlier won't fire its event again, so it needs this check. The
    // job line written next is then ignored, because the process has already ended.
    if (signal?.aborted) stop();
    engine.stdin.write(`${JSON.stringify(job)}\n`);
    const exitCode = await closed;
    cancelTimer();
    signal?.removeEventListener("abort", stop);

    const done = lines.find(({ type }) => type === "done");
    // Both are required: a done line followed by a nonzero exit still counts as a failure.
    if (exitCode === 0 && done) return { ok: true, done };
    const error = lines.find(({ type }) => type === "error");
    const said = error?.["message"];
    const message = typeof said === "string" && said ? said : words;
    // Has to come before the exit code is examined: an abort kills the process as well, and its
    // null code would read as a timeout.
    if (signal?.aborted) return { ok: false, code: "aborted", message };
    if (error) return { ok: false, code: textOr(error["code"], "render_failed"), message };
    return { ok: false, code: exitCode === null ? "timeout" : "render_failed", message };
  }

  // Shared by probes and songs. It accepts only a record whose JSON fits MAX_ANSWER, and returns
  // both the record and its text so that a probe need not serialize it again.
  async function probeFile(
    file: string,
    { timeout = PROBE_MS, ...limits }: Limits,
  ): Promise<{ ok: true; facts: UnknownRecord; text: string } | Extract<Decoded, { ok: false }>> {
    const job = { op: "probe", media: [{ id: "m0", file }] };
    const ended = await runJob(job, UNREADABLE, {
      ...limits,
      timeout: Number.isFinite(timeout) ? timeout : PROBE_MS,
    });
    const facts = ended.ok ? ended.done["answer"] : null;
    const text = isRecord(facts) ? JSON.stringify(facts) : "";
    if (isRecord(facts) && text.length <= MAX_ANSWER) return { ok: true, facts, text };
    // A job can succeed and still bring an unusable answer, such as a list; that is turned into a
    // failure here.
    const failed = ended.ok ? { code: "render_failed", message: UNREADABLE } : ended;
    const message = cutText(failed.message, MAX_MESSAGE);
    // Overrides the code that `refusal` puts in `detail`: for probes and songs the caller finds
    // the shortened message there.
    return { ...refusal({ ...failed, message }), detail: message };
  }

  async function song(file: string, limits: Limits): Promise<Decoded> {
    const read = await probeFile(file, limits);
    if (!read.ok) return read;
    const { protected: isProtected, audioTracks, duration } = read.facts;
    const tracks = typeof audioTracks === "number" ? audioTracks : 0;
    const facts = {
      protected: isProtected === true,
      playable: tracks > 0 && isProtected !== true,
      duration_s: seconds(duration),
      audioTracks: tracks,
    };
    return { ok: true, stdout: JSON.stringify(facts) };
  }

  async function soundToWav({ file, outFile, req }: DecodeInput, limits: Limits): Promise<Decoded> {
    if (!isFullPath(outFile)) {
      const message = "the sound and its file need full paths";
      return refusal({ code: "spec_invalid", message });
    }
    // Without a usable `req`, `rate` is undefined and JSON leaves it out, whereas `channels` is
    // sent as an explicit null.
    const { rate, channels = null } = isRecord(req) ? req : {};
    const media = [{ id: "sound", file }];
    const job = { op: "sound", media, output: { file: outFile }, rate, channels };
    const ended = await runJob(job, "the sound could not be read", limits);
    // The sound itself is in `outFile`, so there is no text to return.
    return ended.ok ? { ok: true, stdout: "" } : refusal(ended);
  }

  async function framesOf(kind: DecodeKind, input: DecodeInput, limits: Limits): Promise<Decoded> {
    const { file, outFile } = input;
    if (!isFullPath(outFile)) return { ok: false, reason: "failed", detail: "not-a-full-path" };
    // For these two kinds `outFile` is a folder. The job writes one payload inside it, which
    // `savePictures` cuts into files and then removes.
    const isManyFiles = kind === "stills" || kind === "skin";
    const output = isManyFiles ? join(outFile, ".frames-payload") : outFile;
    const { media, req } = kind === "sheet" ? byId(input) : { media: [file], req: input.req };
    const job = {
      op: "frames",
      kind,
      media: media.map((one, i) => ({ id: `m${i}`, file: one })),
      output: { file: output },
      req,
    };
    const ended = await runJob(job, "the pictures could not be read", limits);
    if (!ended.ok) return refusal(ended);
    const { answer, parts } = ended.done;
    if (isManyFiles) return savePictures({ kind, folder: outFile, payload: output, answer, parts });
    // A sheet is a single picture, so its one entry is unwrapped. The null fallback matters
    // because JSON.stringify(undefined) gives no string.
    const fields: unknown = kind === "sheet" && Array.isArray(answer) ? answer[0] : answer;
    return { ok: true, stdout: JSON.stringify(fields ?? null) };
  }

  return async (kind, input, opts) => {
    const limits = opts ?? {};
    if (!DECODE_KINDS.includes(kind))
      return { ok: false, reason: "failed", detail: "unknown-kind" };
    if (!isFullPath(input.file)) return { ok: false, reason: "failed", detail: "not-a-full-path" };
    if (kind === "song") return song(input.file, limits);
    if (kind === "sound") return soundToWav(input, limits);
    if (kind !== "probe") return framesOf(kind, input, limits);
    const read = await probeFile(input.file, limits);
    return read.ok ? { ok: true, stdout: read.text } : read;
  };
}

/** A contact sheet's tiles name their recordings by path; the page receives ids instead. */
function byId({ file, req }: DecodeInput): { media: string[]; req: unknown } {
  // The input's own file is always m0, even if no tile names it. Positions in this list must match
  // the ids that `framesOf` assigns by index.
  const media = [file];
  const tiles = isRecord(req) ? req["tiles"] : null;
  if (!isRecord(req) || !Array.isArray(tiles)) return { media, req };
  const named = tiles.map((tile: unknown) => {
    if (!isRecord(tile) || typeof tile["file"] !== "string") return tile;
    const { file: own, ...rest } = tile;
    // No recording in the job has the id "none", so the tile stays in place without giving access
    // to a file.
    if (!isFullPath(own)) return { ...rest, media: "none" };
    // Repeated paths share an id: tiles for a, b and a become m0, m1 and m0 when a is the input
    // file.
    if (!media.includes(own)) media.push(own);
    return { ...rest, media: `m${media.indexOf(own)}` };
  });
  return { media, req: { ...req, tiles: named } };
}

interface Pictures {
  kind: "stills" | "skin";
  folder: string;
  /** The file that holds all the pictures, concatenated. */
  payload: string;
  /**
   * One entry per picture; its `part`, if present, is an index into `parts`.
   */
  answer: unknown;
  /**
   * Pairs of offset and length, in bytes of the payload.
   */
  parts: unknown;
}

/**
 * The page decodes untrusted files, so validate its result: names are only small numbers, and each
 * picture lies within the payload.
 */
async function savePictures({ kind, folder, payload, answer, parts }: Pictures): Promise<Decoded> {
  let file: FileHandle | undefined;
  try {
    // Opened inside the try, so a missing payload becomes a refusal too.
    file = await open(payload, "r");
    if (!Array.isArray(answer) || answer.length > MAX_PICTURES) throw malformed();
    const list: object[] = [];
    for (const entry of answer) {
      const { part, ...fields } = isRecord(entry) ? entry : {};
      const { i } = fields;
      // Must precede the join: once this passes, the only variable piece of the file name is a
      // number.
      if (!isCount(i) || i >= MAX_PICTURES) throw malformed();
      const path = join(folder, kind === "skin" ? `frame-${i}.rgba` : `still-${i}.jpg`);
      // The "wx" flag fails on an existing file, so two entries with the same number end in a
      // refusal rather than one overwriting the other.
      if (part !== undefined)
        await writeFile(path, await readPart(file, parts, part), { flag: "wx" });
      // Callers get a path for skin frames only; `part` is left out for both kinds.
      list.push(part !== undefined && kind === "skin" ? { ...fields, file: path } : fields);
    }
    return { ok: true, stdout: JSON.stringify(list) };
  } catch (error) {
    const message = errorMessage(error) || "the pictures could not be saved";
    return refusal({ code: "out_unwritable", message });
  } finally {
    await file?.close();
    // Runs on success and failure alike. An error while removing is swallowed so that it can't
    // replace the result.
    await rm(payload, { force: true }).catch(() => undefined);
  }
}

async function readPart(file: FileHandle, parts: unknown, part: unknown): Promise<Uint8Array> {
  const span: unknown = Array.isArray(parts) && isCount(part) ? parts[part] : null;
  const [offset, length]: unknown[] = Array.isArray(span) ? span : [];
  const { size } = await file.stat();
  // Checked before the buffer is allocated. With a 5-byte payload, [2, 3] ends at 5 and passes,
  // while [3, 3] ends at 6 and is refused.
  if (!isCount(offset) || !isCount(length) || length > MAX_PART || offset + length > size)
    throw malformed();
  const { buffer, bytesRead } = await file.read(new Uint8Array(length), 0, length, offset);
  // A read may deliver fewer bytes than requested, which would leave zeros at the end of the
  // picture.
  if (bytesRead !== length) throw malformed();
  return buffer;
}

const malformed = (): Error => new Error("the pictures came back malformed");

/**
 * Three codes are reasons in their own right. Another code, such as "media_unreadable", gives the
 * reason "failed" and is kept in `detail`. `killed` is true for a timeout but not for an abort.
 */
function refusal({ code, message }: Omit<Failed, "ok">): Extract<Decoded, { ok: false }> {
  const known = (["unsupported", "timeout", "aborted"] as const).find((one) => one === code);
  const error = { message, killed: code === "timeout", signal: null, name: "Error" };
  return { ok: false, reason: known ?? "failed", detail: code, error };
}

/** Converts a decimal value and its units per second to seconds. */
function seconds(duration: unknown): number | null {
  const [value, timescale]: unknown[] = Array.isArray(duration) ? duration : [];
  const length = Number(value) / Number(timescale);
  // 900 over 600 gives 1.5. A zero or negative timescale, or a missing value, gives null.
  return Number(timescale) > 0 && Number.isFinite(length) ? length : null;
}

const isFullPath = (path: unknown): path is string => typeof path === "string" && isAbsolute(path);
const textOr = (value: unknown, other: string): string =>
  typeof value === "string" && value ? value : other;
