/**
 * NAME     archive: the messages of a Pages archive, and the text in them
 * PURPOSE  Finds a document's words among its layout, styles and pictures.
 * SCOPE    Exports archives and storageText, for the .pages reader.
 */
import { tidyLines } from "../plain-text.ts";
import { fields, FormatError, readVarint } from "./wire-format.ts";

export interface ArchiveMessage {
  readonly type: number;
  readonly payload: Buffer;
}

/** A text box, also when a storage does not name its kind. */
const DEFAULT_KIND = 3;

/** Each archive is the length of its info message, the info message, and the payloads that it lists. */
export function* archives(stream: Buffer): Generator<ArchiveMessage> {
  let at = 0;
  while (at < stream.length) {
    const { value: length, end } = readVarint(stream, at);
    at = end;
    for (const { id, value } of fields(take(length))) {
      if (id !== 2 || typeof value === "number") continue;
      const info = new Map(Array.from(fields(value), (field) => [field.id, field.value]));
      yield { type: toNumber(info.get(1)), payload: take(toNumber(info.get(3))) };
    }
  }

  function take(length: number): Buffer {
    if (at + length > stream.length) throw new FormatError("an archive is cut off");
    at += length;
    return stream.subarray(at - length, at);
  }
}

function toNumber(value: number | Buffer | undefined): number {
  return typeof value === "number" ? value : 0;
}

export function storageText(payload: Buffer): { kind: number; text: string } {
  let kind = DEFAULT_KIND;
  const pieces: Buffer[] = [];
  for (const { id, value } of fields(payload)) {
    if (id === 1 && typeof value === "number") kind = value;
    if (id === 3 && typeof value !== "number") pieces.push(value);
  }
  return { kind, text: clean(Buffer.concat(pieces).toString("utf8")) };
}

/** U+FFFC marks an attachment. */
function clean(text: string): string {
  return tidyLines(
    text.replace(/[\u2028\u2029]/g, "\n").replace(/[^\P{Cc}\t\n\x7f-\x9f]|\ufffc/gu, ""),
  );
}
