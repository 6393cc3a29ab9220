/**
 * NAME     text-checks: tells text from binary data, and keeps credentials out of every prompt
 * PURPOSE  A folder of notes often holds a forgotten key file.
 * SCOPE    Exports looksSecret for file names, classifyBuffer and classifyExtracted for contents, decodeText,
 *          decodeUtf8 and decodeUtf16.
 */
import { isUtf8 } from "node:buffer";
import { fromWindows1252 } from "../ingest/plain-text.ts";

export type Classified = { readonly text: string } | { readonly refusal: "binary" | "secret" };

const SECRET_NAME =
  /^(?:id_(?:rsa|dsa|ecdsa|ed25519)|credentials?|secrets?|passwords?|passwd|htpasswd|service[-_]?account(?:[-_.].*)?|.*\.env|env)(?:\.[a-z0-9]+)?$/i;
const SECRET_ENDING = /\.(?:pem|p12|pfx|p8|ppk|jks|keystore|kdbx?|ovpn|asc|gpg|agekey)$/i;

/** Private keys, and the tokens of common services, which have fixed forms. */
const SECRET_CONTENT =
  /-----BEGIN [A-Z ]{0,20}PRIVATE KEY|\b(?:AKIA[0-9A-Z]{16}|gh[pousr]_[A-Za-z0-9]{36}|github_pat_\w{60}|sk-[A-Za-z0-9_-]{32}|xox[abprs]-[\w-]{20}|AIza[\w-]{35}|sk_live_\w{20})/;

const BINARY_SAMPLE_BYTES = 8192;
/** A few broken characters are an old encoding. More are no text. */
const MAX_BROKEN_PART = 0.1;

/** True for a file that holds credentials by its name. */
export function looksSecret(name: string): boolean {
  return SECRET_NAME.test(name) || SECRET_ENDING.test(name);
}

export function classifyBuffer(bytes: Buffer): Classified {
  const text = decodeText(bytes);
  return text === null ? { refusal: "binary" } : classifyExtracted(text);
}

/** Returns null for binary data. */
export function decodeText(bytes: Buffer): string | null {
  const wide = decodeUtf16(bytes);
  if (wide !== null) return wide;
  const sample = bytes.subarray(0, BINARY_SAMPLE_BYTES);
  if (sample.includes(0)) return null;
  const broken = sample.toString("utf8").split("\ufffd").length - 1;
  if (broken > sample.length * MAX_BROKEN_PART) return null;
  return decodeUtf8(bytes) ?? fromWindows1252(bytes);
}

/**
 * Returns null for another encoding. Excel and Notepad on Windows long wrote one in which hardly an accented letter reads
 * as UTF-8. A text in UTF-8 can be cut inside its last character.
 */
export function decodeUtf8(bytes: Buffer): string | null {
  const text = bytes.toString("utf8").replace(/^\ufeff/, "");
  return isUtf8(bytes) || isCutUtf8(text) ? text : null;
}

function isCutUtf8(text: string): boolean {
  const broken = text.match(/\ufffd/g)?.length ?? 0;
  return broken <= (text.match(/[\u0080-\ufffc]/g)?.length ?? 0);
}

export function classifyExtracted(text: string): Classified {
  return SECRET_CONTENT.test(text) ? { refusal: "secret" } : { text };
}

/** Returns null for bytes that do not begin with a UTF-16 byte-order mark. */
export function decodeUtf16(bytes: Buffer): string | null {
  const isLittle = bytes[0] === 0xff && bytes[1] === 0xfe;
  const isBig = bytes[0] === 0xfe && bytes[1] === 0xff;
  if (!isLittle && !isBig) return null;
  const units = Buffer.from(bytes.subarray(2, bytes.length - (bytes.length % 2)));
  return (isBig ? units.swap16() : units).toString("utf16le");
}
