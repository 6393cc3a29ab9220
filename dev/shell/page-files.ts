/**
 * NAME     page-files: serves a page's files from disk under a reserved origin
 * PURPOSE  Pages run in a secure context with a strict content policy, and can read only their own folders.
 * SCOPE    Exports toPageUrl and toFileUrl, which convert URLs, and serveFile, which serves a file or a byte range.
 * NOTES    The URL's path is the path on disk, so relative references work as they do with file: URLs.
 */
import { open, stat } from "node:fs/promises";
import { extname, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

export const PAGE_ORIGIN = "https://app.ottervale.invalid";
/** Stands for a declared scheme where a media element reads it. */
export const MEDIA_ORIGIN = "https://media.ottervale.invalid";

/** The baseline policy. Each page must narrow it with its own, since production has no such header. */
const POLICY = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: ot-media:",
  `media-src 'self' data: blob: ot-media: ${MEDIA_ORIGIN}`,
  "font-src 'self' data:",
  "connect-src 'self' data: blob:",
  "worker-src 'self' blob:",
  "frame-src 'self' blob:",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

const TYPES = new Map([
  [".html", "text/html; charset=utf-8"],
  [".js", "text/javascript; charset=utf-8"],
  [".mjs", "text/javascript; charset=utf-8"],
  [".css", "text/css; charset=utf-8"],
  [".json", "application/json"],
  [".map", "application/json"],
  [".svg", "image/svg+xml"],
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".webp", "image/webp"],
  [".woff2", "font/woff2"],
  [".wasm", "application/wasm"],
  [".mp3", "audio/mpeg"],
  [".m4a", "audio/mp4"],
  [".wav", "audio/wav"],
  [".mp4", "video/mp4"],
  [".mov", "video/quicktime"],
  [".webm", "video/webm"],
]);
export const LONGEST_RANGE = 1 << 20;

export interface FileResponse {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array;
}

export function toPageUrl(path: string, parts: { search?: string; hash?: string } = {}): string {
  const url = new URL(pathToFileURL(path).pathname, PAGE_ORIGIN);
  url.search = parts.search ?? "";
  url.hash = parts.hash ?? "";
  return url.href;
}

/** Returns the file: URL that the page would have in production. Other URLs are returned unchanged. */
export function toFileUrl(url: string): string {
  return url.startsWith(`${PAGE_ORIGIN}/`) ? `file://${url.slice(PAGE_ORIGIN.length)}` : url;
}

export async function serveFile(
  url: string,
  range: string | undefined,
  folders: Iterable<string>,
): Promise<FileResponse> {
  const path = fileURLToPath(new URL(toFileUrl(url)));
  const allowed = [...folders].some((folder) => path.startsWith(folder + sep));
  const info = allowed ? await stat(path).catch(() => null) : null;
  if (!info?.isFile()) return { status: 404, headers: {}, body: new Uint8Array() };
  const asked = /^bytes=(\d+)-(\d*)$/.exec(range ?? "");
  const first = Number(asked?.[1] ?? 0);
  const end = asked?.[2] ? Number(asked[2]) + 1 : asked ? first + LONGEST_RANGE : info.size;
  const body = new Uint8Array(Math.max(0, Math.min(end, info.size) - first));
  const file = await open(path);
  try {
    await file.read(body, 0, body.length, first);
  } finally {
    await file.close();
  }
  const headers: Record<string, string> = {
    "Content-Type": TYPES.get(extname(path).toLowerCase()) ?? "application/octet-stream",
    "Content-Security-Policy": POLICY,
    "X-Content-Type-Options": "nosniff",
    "Accept-Ranges": "bytes",
    "Cache-Control": "no-store",
  };
  if (asked) headers["Content-Range"] = `bytes ${first}-${first + body.length - 1}/${info.size}`;
  const isPage = extname(path).toLowerCase() === ".html";
  return { status: asked ? 206 : 200, headers, body: isPage ? withMediaOrigin(body) : body };
}

/** A page's own policy that allows the scheme's media also allows the address that stands for it. */
function withMediaOrigin(page: Uint8Array): Uint8Array {
  const html = Buffer.from(page).toString();
  return Buffer.from(html.replace(/media-src [^;"]*\bot-media:/, `$& ${MEDIA_ORIGIN}`));
}
