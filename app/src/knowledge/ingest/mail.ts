/**
 * NAME     mail: the words of a saved e-mail
 * PURPOSE  A mail file holds "Zürich" as "Z=C3=BCrich" or in Base64, and its attachments as pages of letters. No search
 *          finds the first, and the second crowd out other documents.
 * SCOPE    mailText, for folders and dropped documents. Pure.
 * NOTES    Attachments are left out, unless they are text.
 */
import { attempt } from "#main/shared/errors.ts";
import { stripHtml } from "./html-text.ts";
import { fromWindows1252, tidyLines } from "./plain-text.ts";

const SHOWN = ["Subject", "From", "To", "Cc", "Date"];
/** Forwarded mails are nested. */
const MAX_DEPTH = 8;
const ENCODED_WORD = /=\?([\w-]+)(?:\*[\w-]+)?\?([bq])\?([^?\n]*)\?=/gi;

/** Returns a text that is no mail as it is. */
export function mailText(file: string): string {
  const mail = file.replaceAll("\r\n", "\n");
  return /^(?:from|subject|content-type):/im.test(split(mail).head) ? readMail(mail, 0) : file;
}

function readMail(mail: string, depth: number): string {
  const { head } = split(mail);
  const shown = SHOWN.map((name) => [name, words(field(head, name))]);
  const lines = shown.flatMap(([name, value]) => (value ? `${name}: ${value}` : []));
  return tidyLines(`${lines.join("\n")}\n\n${readPart(mail, depth)}`);
}

function readPart(part: string, depth: number): string {
  if (depth > MAX_DEPTH) return "";
  const { head, body } = split(part);
  const type = field(head, "Content-Type") || "text/plain";
  if (/^message\/rfc822/i.test(type)) return readMail(body.trimStart(), depth + 1);
  const parts = partsOf(type, body);
  if (parts) {
    const texts = parts.map((one) => readPart(one, depth + 1)).filter(Boolean);
    // The same words, first plain and then as a page.
    return /^multipart\/alternative/i.test(type) ? (texts[0] ?? "") : texts.join("\n\n");
  }
  if (!/^(?:text|multipart)\//i.test(type)) return "";
  const charset = /charset="?([\w-]+)/i.exec(type)?.[1] ?? "utf-8";
  const text = decode(body, field(head, "Content-Transfer-Encoding").toLowerCase(), charset);
  return /^text\/html/i.test(type) ? stripHtml(text) : text.trim();
}

/** Returns null for a part without others in it. */
function partsOf(type: string, body: string): string[] | null {
  const [, quoted, bare = ""] = /boundary=(?:"([^"]+)"|([^\s;]+))/i.exec(type) ?? [];
  const mark = (quoted ?? bare).replace(/[^\w\s]/g, "\\$&");
  const [, ...parts] = mark ? `\n${body}`.split(new RegExp(`\\n--${mark}(?=\\s|--)`)) : [];
  if (parts.length === 0) return null;
  // The rest of the mark's line is empty. After the last part it begins with "--".
  return parts.filter((one) => !one.startsWith("--")).map((one) => one.replace(/^.*\n/, ""));
}

function split(part: string): { head: string; body: string } {
  const end = part.startsWith("\n") ? 0 : part.indexOf("\n\n");
  const head = end < 0 ? part : part.slice(0, end);
  return {
    head: head.replace(/\n[ \t]+/g, " "),
    body: end < 0 ? "" : part.slice(end + 1),
  };
}

function field(head: string, name: string): string {
  return new RegExp(`^${name}:(.*)$`, "im").exec(head)?.[1]?.trim() ?? "";
}

/** Reads "=?utf-8?q?Z=C3=BCrich?=" in a header. */
function words(value: string): string {
  return value
    .replace(/\?=\s+=\?/g, "?==?")
    .replace(ENCODED_WORD, (_all, charset: string, how: string, text: string) =>
      how.toLowerCase() === "b"
        ? decode(text, "base64", charset)
        : decode(text.replaceAll("_", " "), "quoted-printable", charset),
    );
}

function decode(text: string, encoding: string, charset: string): string {
  if (/[^\p{ASCII}]/u.test(text)) return text; // sent as it is, and read with the file
  if (encoding === "base64") return toText(Buffer.from(text, "base64"), charset);
  const bytes =
    encoding === "quoted-printable"
      ? text.replace(/=[ \t]*\n/g, "").replace(/=([\da-f]{2})/gi, toByte)
      : text;
  return toText(Buffer.from(bytes, "latin1"), charset);
}

function toByte(_all: string, hex: string): string {
  return String.fromCharCode(Number.parseInt(hex, 16));
}

function toText(bytes: Buffer, charset: string): string {
  const decoder = attempt(() => new TextDecoder(charset)) ?? new TextDecoder();
  return decoder.encoding === "windows-1252" ? fromWindows1252(bytes) : decoder.decode(bytes);
}
