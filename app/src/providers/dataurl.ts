/**
 * NAME     dataurl: pictures as data URLs, and the text of content blocks
 * PURPOSE  A provider receives only supported images, without any data URL parameters.
 * SCOPE    parseDataUrl, imageBlockDataUrl, contentBlocksText for the providers
 */
import { isRecord } from "#main/shared/values.ts";

const ACCEPTED_IMAGE_TYPES = new Set([
  "image/png",
  "image/jpeg",
  "image/jpg",
  "image/webp",
  "image/gif",
]);
const BASE64_MARK = ";base64";

/**
 * Returns the bare lower-case type and the data, or null. For example,
 * "data:image/PNG;name=a;base64,AAAA" gives "image/png" and "AAAA".
 */
export function parseDataUrl(input: unknown): { mime: string; data: string } | null {
  if (typeof input !== "string" || !input.startsWith("data:")) return null;
  const comma = input.indexOf(",");
  const header = input.slice("data:".length, comma);
  const data = input.slice(comma + 1);
  // Without a comma, indexOf gives -1 and `data` is the whole input, so the emptiness check alone
  // would not catch it.
  if (comma < 0 || !header.endsWith(BASE64_MARK) || !data) return null;
  const [type = ""] = header.slice(0, -BASE64_MARK.length).split(";");
  const mime = type.trim().toLowerCase();
  return ACCEPTED_IMAGE_TYPES.has(mime) ? { mime, data } : null;
}

/**
 * The media type is passed on unchecked, and a missing or empty one becomes image/png. The list of
 * accepted types applies only in parseDataUrl.
 */
export function imageBlockDataUrl(block: unknown): string | null {
  if (!isRecord(block) || block["type"] !== "image") return null;
  const source = block["source"];
  if (!isRecord(source) || source["type"] !== "base64") return null;
  const { media_type: type, data } = source;
  if (typeof data !== "string" || !data) return null;
  return `data:${typeof type === "string" && type ? type : "image/png"};base64,${data}`;
}

/**
 * Other blocks are dropped before the join, so they leave no blank lines. Content that is a plain
 * string gives "".
 */
export function contentBlocksText(content: unknown): string {
  if (!Array.isArray(content)) return "";
  return content
    .flatMap((block) =>
      isRecord(block) && block["type"] === "text" && typeof block["text"] === "string"
        ? [block["text"]]
        : [],
    )
    .join("\n");
}
