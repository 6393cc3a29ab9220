/**
 * NAME     verified-download: fetches one file from the model hub and installs it only if it is the pinned one
 * PURPOSE  Every hop is held to HTTPS and the hub's hosts; the size is capped; the digest is checked before the move.
 * SCOPE    Exports downloadVerified, for model-manager.ts, and its address rules.
 * NOTES    The hub's domains come from OTTERVALE_MODEL_HUB. A packaged build allows none.
 */
import { createHash } from "node:crypto";
import { mkdir, open, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { isModelDownloadHostAllowed, parseUrl } from "#main/services/security/egress.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { replaceFile } from "#main/shared/files.ts";

/** To receive the headers, and the longest stall of the body. */
const REQUEST_TIMEOUT_MS = 30_000;
const SIZE_SLACK_BYTES = 1_000_000;
const MAX_HOPS = 5;

export interface PinnedFile {
  url: string;
  sha256: string;
  bytes: number;
  minBytes: number;
}

export interface DownloadOptions {
  signal?: AbortSignal;
  onProgress?: (received: number, total: number) => void;
  clock?: Pick<Clock, "after">;
  /** Sends one GET without following redirects. */
  get?: (url: URL, signal: AbortSignal) => Promise<Response>;
}

export function assertAllowedUrl(address: string): URL {
  const url = parseUrl(address);
  if (!url) throw new Error(`Invalid download URL: ${address}`);
  if (url.protocol !== "https:")
    throw new Error(`Refusing non-https download URL (${url.protocol}//${url.host})`);
  if (!isModelDownloadHostAllowed(url.hostname)) {
    throw new Error(`Refusing download from non-allow-listed host: ${url.hostname}`);
  }
  return url;
}

/** Returns the first response that is no redirect, whatever its status. */
async function followRedirects(
  address: string,
  get: (url: URL) => Promise<Response>,
  maxHops = MAX_HOPS,
): Promise<Response> {
  if (maxHops <= 0) throw new Error("Too many redirects");
  const url = assertAllowedUrl(address);
  const response = await get(url);
  const location = response.headers.get("location");
  if (response.status < 300 || response.status > 399 || !location) return response;
  await response.body?.cancel();
  const next = parseUrl(location, url);
  if (!next) throw new Error("Invalid redirect location");
  return followRedirects(next.href, get, maxHops - 1);
}

/** `failure` opens the message for a status other than 200. */
export async function downloadVerified(
  file: PinnedFile,
  path: string,
  failure: string,
  { signal, onProgress, clock = systemClock, get = fetchOnce }: DownloadOptions,
): Promise<string> {
  const partial = `${path}.download`;
  const abort = new AbortController();
  const onAbort = () => abort.abort(new Error("Download aborted"));
  let cancelTimer: (() => void) | undefined;
  const failAfterSilence = (message: string) => {
    cancelTimer?.();
    cancelTimer = clock.after(REQUEST_TIMEOUT_MS, () => abort.abort(new Error(message)));
  };
  if (signal?.aborted) onAbort();
  signal?.addEventListener("abort", onAbort);
  try {
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    abort.signal.throwIfAborted();
    const response = await followRedirects(file.url, (url) => {
      failAfterSilence(`Download connection timed out after ${REQUEST_TIMEOUT_MS} ms`);
      return get(url, abort.signal);
    });
    if (response.status !== 200 || !response.body)
      throw new Error(`${failure}: HTTP ${response.status}`);
    const total = Number(response.headers.get("content-length")) || file.bytes;
    failAfterSilence("Download stalled");
    await streamToFileVerified(response.body, file, partial, (received) => {
      failAfterSilence("Download stalled");
      onProgress?.(received, total);
    });
    await replaceFile(partial, path);
    return path;
  } catch (error) {
    throw abort.signal.aborted ? abort.signal.reason : error;
  } finally {
    cancelTimer?.();
    signal?.removeEventListener("abort", onAbort);
    // Closes a response that was not read to its end.
    abort.abort();
    await rm(partial, { force: true });
  }
}

async function streamToFileVerified(
  body: AsyncIterable<Uint8Array>,
  { sha256, bytes, minBytes }: PinnedFile,
  path: string,
  onChunk: (received: number) => void,
): Promise<void> {
  const cap = bytes + SIZE_SLACK_BYTES;
  const hash = createHash("sha256");
  let received = 0;
  const handle = await open(path, "w", 0o600);
  try {
    for await (const chunk of body) {
      received += chunk.length;
      if (received > cap)
        throw new Error(`Download exceeded size cap (${received} > ${cap} bytes) — aborting`);
      hash.update(chunk);
      await handle.appendFile(chunk);
      onChunk(received);
    }
  } finally {
    await handle.close();
  }
  if (received < minBytes)
    throw new Error(`Download too small (${received} bytes) — likely corrupted`);
  if (hash.digest("hex") !== sha256.toLowerCase()) {
    throw new Error("Integrity check failed: SHA-256 mismatch — refusing to install model");
  }
}

function fetchOnce(url: URL, signal: AbortSignal): Promise<Response> {
  return fetch(url, { redirect: "manual", signal });
}
