/**
 * NAME     media: lets the Edit Studio's page play an edit's files without knowing their paths
 * PURPOSE  The main process makes one random address for each file. Nothing else can be read through the scheme.
 * SCOPE    createStudioMedia. `handle` answers the scheme in the Studio's own browsing session.
 * NOTES    A file that was replaced after its address was made is not served. Paths and addresses are never logged.
 */
import { randomBytes } from "node:crypto";
import type { BigIntStats } from "node:fs";
import { constants } from "node:fs";
import { type FileHandle, lstat, open, realpath } from "node:fs/promises";
import { extname, isAbsolute } from "node:path";
import { Readable } from "node:stream";

export const SCHEME = "ot-media";
const HOST = "m";
const MEDIA_URL = /^ot-media:\/\/m\/([0-9a-f]{32})$/;
export const MAX_TOKENS = 64;

/** A page can show a frame from this scheme, but never read its pixels. */
export const PRIVILEGES = {
  standard: true,
  secure: true,
  stream: true,
  bypassCSP: false,
  supportFetchAPI: false,
  corsEnabled: false,
};

/** No other file plays. */
const TYPES: ReadonlyMap<string, string> = new Map([
  [".mov", "video/quicktime"],
  [".mp4", "video/mp4"],
  [".m4v", "video/x-m4v"],
  [".m4a", "audio/mp4"],
  [".wav", "audio/wav"],
  [".aif", "audio/aiff"],
  [".aiff", "audio/aiff"],
  [".mp3", "audio/mpeg"],
]);

interface Playing {
  path: string;
  dev: bigint;
  ino: bigint;
  type: string;
}

export interface StudioMedia {
  /** Returns the file's address, or null when it can't be played. */
  mint(file: string): Promise<string | null>;
  /** Returns false for an address that isn't in use. */
  drop(address: string): boolean;
  clear(): void;
  size(): number;
  handle(request: Pick<Request, "method" | "url" | "headers">): Promise<Response>;
}

export const isMediaAddress = (address: unknown): address is string =>
  typeof address === "string" && MEDIA_URL.test(address);

export function createStudioMedia({ max = MAX_TOKENS }: { max?: number } = {}): StudioMedia {
  const playing = new Map<string, Playing>();

  async function mint(file: string): Promise<string | null> {
    const type = isAbsolute(file) ? TYPES.get(extname(file).toLowerCase()) : undefined;
    if (!type) return null;
    const facts = await factsOf(file);
    if (!facts) return null;
    for (const [token, known] of playing) if (isSame(known, facts)) return addressOf(token);
    if (playing.size >= max) return null;
    const token = randomBytes(16).toString("hex");
    playing.set(token, { ...facts, type });
    return addressOf(token);
  }

  async function handle({ method, url, headers }: Parameters<StudioMedia["handle"]>[0]) {
    const verb = method.toUpperCase();
    if (verb !== "GET" && verb !== "HEAD") return refusal(405, { Allow: "GET, HEAD" });
    const [, token = ""] = MEDIA_URL.exec(url) ?? [];
    const known = playing.get(token);
    if (!known) return refusal(404);
    let file: FileHandle | null = null;
    try {
      file = await open(known.path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
      const facts = await file.stat({ bigint: true });
      if (!facts.isFile() || facts.dev !== known.dev || facts.ino !== known.ino)
        return refusal(404);
      const size = Number(facts.size);
      const range = rangeOf(headers.get("range"), size);
      if (range === "bad") return refusal(416, { "Content-Range": `bytes */${size}` });
      const init = { status: range ? 206 : 200, headers: headersOf(known.type, size, range) };
      if (verb === "HEAD" || size === 0) return new Response(null, init);
      // The stream reads the file that was examined, and closes it.
      const body = file.createReadStream(range ?? {});
      file = null;
      return new Response(Readable.toWeb(body) as ReadableStream, init);
    } catch {
      return refusal(404);
    } finally {
      await file?.close().catch(() => undefined);
    }
  }

  return {
    mint,
    drop: (address) => playing.delete(MEDIA_URL.exec(address)?.[1] ?? ""),
    clear: () => playing.clear(),
    size: () => playing.size,
    handle,
  };
}

const addressOf = (token: string): string => `${SCHEME}://${HOST}/${token}`;

async function factsOf(file: string): Promise<Omit<Playing, "type"> | null> {
  try {
    const path = await realpath(file);
    const facts: BigIntStats = await lstat(path, { bigint: true });
    return facts.isFile() ? { path, dev: facts.dev, ino: facts.ino } : null;
  } catch {
    return null;
  }
}

function isSame(a: Omit<Playing, "type">, b: Omit<Playing, "type">): boolean {
  return a.path === b.path && a.dev === b.dev && a.ino === b.ino;
}

function refusal(status: number, headers: Record<string, string> = {}): Response {
  return new Response(null, { status, headers: { "Cache-Control": "no-store", ...headers } });
}

interface ByteRange {
  start: number;
  /** Inclusive. */
  end: number;
}

function headersOf(type: string, size: number, range: ByteRange | null): Record<string, string> {
  return {
    "Content-Type": type,
    "X-Content-Type-Options": "nosniff",
    "Accept-Ranges": "bytes",
    "Cache-Control": "no-store",
    "Content-Length": String(range ? range.end - range.start + 1 : size),
    ...(range && { "Content-Range": `bytes ${range.start}-${range.end}/${size}` }),
  };
}

/** Returns null when the whole file is asked for. Several ranges at once are refused. */
export function rangeOf(header: string | null, size: number): ByteRange | "bad" | null {
  if (header === null) return null;
  const [, from = "", to = ""] = /^bytes=(\d*)-(\d*)$/.exec(header.trim()) ?? [];
  const last = size - 1;
  if (!from) {
    const length = Number(to);
    const isRange = to !== "" && Number.isSafeInteger(length) && length > 0 && size > 0;
    return isRange ? { start: Math.max(0, size - length), end: last } : "bad";
  }
  const start = Number(from);
  const asked = to ? Number(to) : last;
  const end = Math.min(asked, last);
  const isRange =
    Number.isSafeInteger(start) && Number.isSafeInteger(asked) && start < size && end >= start;
  return isRange ? { start, end } : "bad";
}
