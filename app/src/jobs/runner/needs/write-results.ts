/**
 * NAME     write-results: receives result files in pieces, and writes the finished ones
 * PURPOSE  Results are outside input: their kind, order and size are checked before anything is written.
 */

import { gunzipSync } from "node:zlib";
import { errorMessage } from "#main/shared/errors.ts";
import { isCount, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { MAX_RESULT_FILES, MAX_WRITE_BYTES, type WrittenFacts } from "#main/shared/video-wire.ts";
import { RESULT_KINDS, safeName, writeResultFiles } from "../../job-files.ts";
import { type Launch, queueUnmet, type WritePage } from "../context.ts";
import { recordOf } from "./scope.ts";

const MAX_ERROR = 200;
/**
 * The third request that starts at the same piece is refused.
 */
const MAX_AGAIN = 2;

interface Finished {
  i: number;
  name: string;
  role: string | null;
  text: string;
}

/**
 * Takes the pieces of one request, then writes the files they complete. The page on the launch
 * carries half-received files and the remaining byte budget from one request to the next. Bad
 * input throws, while a folder that can't be written is only told to the engine.
 */
export function writeResults(launch: Launch, need: unknown): void {
  const { id, of, pieces } = recordOf(need);
  if (typeof id !== "string" || !isCount(of) || of < 1 || of > MAX_RESULT_FILES) {
    throw new Error("the engine asked to write without saying how many files");
  }
  if (!Array.isArray(pieces) || pieces.length === 0)
    throw new Error("the engine asked to write nothing");
  let page = launch.pages.get(id);
  // A first request, or one that names another number of files, starts with a new page and a full
  // budget.
  if (page?.of !== of) {
    page = { of, open: new Map(), bytesLeft: MAX_WRITE_BYTES, seen: new Map() };
    launch.pages.set(id, page);
  }
  refuseEndless(page, recordOf(pieces[0]));

  const finished: Finished[] = [];
  let next = { i: 0, at: 0 };
  // All pieces are checked before the first write, so one bad piece keeps every file of this
  // request off the disk.
  for (const piece of pieces) next = takePiece(page, piece, finished);
  const files = write(launch, id, finished);
  // Nothing is recorded after a failed write, so next does not move past files that are not there.
  if (!files) return;
  // Files from earlier requests with the same id stay in the list. Another id starts a new one.
  const before = launch.written?.id === id ? launch.written.files : [];
  launch.written = { id, of, files: [...before, ...files], next };
}

/** Each time would leave one more copy in the user's folder. */
function refuseEndless({ seen }: WritePage, { i, at }: UnknownRecord): void {
  const first = `${String(i)}:${String(at)}`;
  const times = (seen.get(first) ?? 0) + 1;
  if (times > MAX_AGAIN) throw new Error("the engine keeps asking for the same thing");
  seen.set(first, times);
}

function takePiece(
  page: WritePage,
  given: unknown,
  finished: Finished[],
): { i: number; at: number } {
  const { i, at, size, name, role, gz } = recordOf(given);
  const safe = safeName(name);
  if (!RESULT_KINDS.test(safe))
    throw new Error("the engine asked to write a kind of file this app does not write");
  const isPlaced =
    isCount(i) &&
    i < page.of &&
    isCount(at) &&
    isCount(size) &&
    size >= 1 &&
    size <= MAX_WRITE_BYTES;
  if (!isPlaced) throw new Error("the engine sent a piece of a result this app cannot place");
  // A piece at 0 opens the file, and replaces a half-received one with the same index.
  if (at === 0) {
    const isNamed = typeof role === "string";
    page.open.set(i, { name: safe, role: isNamed ? role : null, size, parts: [], got: 0 });
  }
  const file = page.open.get(i);
  // Pieces must join without a gap: after 4 of 10 bytes, only a piece at 4 with the same size and
  // name fits.
  if (!file || file.got !== at || file.size !== size || file.name !== safe) {
    throw new Error("the engine sent a piece of a result out of order");
  }
  const bytes = Buffer.from(typeof gz === "string" ? gz : "", "base64");
  // With size 10, a piece of 3 bytes at 8 would reach 11 and is refused.
  if (bytes.length === 0 || at + bytes.length > size)
    throw new Error("a result file could not be read");
  file.parts.push(bytes);
  file.got += bytes.length;
  if (file.got < size) return { i, at: file.got };

  page.open.delete(i);
  finished.push({ i, name: file.name, role: file.role, text: unpacked(page, file.parts) });
  return { i: i + 1, at: 0 };
}

function unpacked(page: WritePage, parts: readonly Buffer[]): string {
  let whole: Buffer;
  try {
    // The extra byte lets a file fill the budget exactly and leave 0. One byte more is caught by
    // the subtraction below, and anything longer already stops here.
    whole = gunzipSync(Buffer.concat(parts), { maxOutputLength: page.bytesLeft + 1 });
  } catch (error) {
    const isLarge = isRecord(error) && error["code"] === "ERR_BUFFER_TOO_LARGE";
    throw new Error(isLarge ? "the results are too large" : "a result file could not be read", {
      cause: error,
    });
  }
  page.bytesLeft -= whole.length;
  if (page.bytesLeft < 0) throw new Error("the results are too large");
  return whole.toString("utf8");
}

/** Returns null when the folder can't be written, and tells the engine so. */
function write(
  launch: Launch,
  id: string,
  files: readonly Finished[],
): WrittenFacts["files"] | null {
  // An empty list is not a failure: the caller still records where the next piece belongs.
  if (files.length === 0) return [];
  const { record } = launch;
  try {
    const paths = writeResultFiles(record.outDir, files);
    launch.writeProblem = null;
    // The scope check for imports reads this list, so only paths that were really written are
    // added.
    record.written.push(...paths.map((path, at) => ({ path, role: files[at]?.role ?? null })));
    return files.map(({ i }, at) => ({ i, path: paths[at] ?? "" }));
  } catch (error) {
    const why = `the files could not be written: ${errorMessage(error)}`.slice(0, MAX_ERROR);
    launch.writeProblem = why;
    queueUnmet(launch, { kind: "write", id }, why);
    return null;
  }
}
