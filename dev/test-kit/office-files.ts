/**
 * NAME     office-files: builds small zip, workbook, Word and Pages files
 * PURPOSE  A test shows in its own text what a document contains.
 * SCOPE    zipFile, xlsxFile, docxFile and pagesFile
 */
import { crc32, deflateRawSync } from "node:zlib";

/**
 * Builds office documents in memory: each format's builder writes its XML or binary parts and
 * hands them to the zip writer, which returns the whole archive as one Buffer. Sheets and
 * paragraphs become short XML strings, with their text escaped on the way. Pages storages take a
 * longer path: each becomes protobuf fields behind a length-prefixed header, then all are joined
 * into one stream and framed as a Snappy block. No state outlives a call.
 */
type Content = string | Uint8Array;

/** `sizes` overrides what the directory declares for an entry. */
export function zipFile(
  entries: Record<string, Content>,
  { sizes = {} }: { sizes?: Record<string, number> } = {},
): Buffer {
  const files: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [name, content] of Object.entries(entries)) {
    const bytes = Buffer.from(content);
    const packed = deflateRawSync(bytes);
    // These 26 bytes have the same layout in an entry's local header and in its directory record,
    // so they are filled once and used in both. An overridden size therefore shows up in both
    // places, while the packed length stays true.
    const shared = Buffer.alloc(26);
    shared.writeUInt16LE(20, 0);
    shared.writeUInt16LE(8, 4);
    shared.writeUInt32LE(crc32(bytes), 10);
    shared.writeUInt32LE(packed.length, 14);
    shared.writeUInt32LE(sizes[name] ?? bytes.length, 18);
    // Counts UTF-8 bytes, since a name with non-ASCII characters has more bytes than characters.
    shared.writeUInt16LE(Buffer.byteLength(name), 22);
    const position = Buffer.alloc(14);
    position.writeUInt32LE(offset, 10);
    directory.push(Buffer.from("PK\u0001\u0002\u0014\0"), shared, position, Buffer.from(name));
    const file = Buffer.concat([Buffer.from("PK\u0003\u0004"), shared, Buffer.from(name), packed]);
    files.push(file);
    // Covers header, name and data, so it gives the next entry's position and, after the loop,
    // where the directory starts.
    offset += file.length;
  }
  const listed = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write("PK\u0005\u0006");
  end.writeUInt16LE(files.length, 8);
  end.writeUInt16LE(files.length, 10);
  end.writeUInt32LE(listed.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...files, listed, end]);
}

/** One sheet for each list of rows. */
export function xlsxFile(
  sheets: Record<string, readonly (readonly (string | number)[])[]>,
): Buffer {
  // Keys and values of an object come in the same order, so the name at index 0 belongs to
  // sheet1.xml.
  const names = Object.keys(sheets);
  const cell = (value: string | number): string =>
    typeof value === "number"
      ? `<c><v>${value}</v></c>`
      : `<c t="inlineStr"><is><t>${escapeXml(value)}</t></is></c>`;
  const row = (cells: readonly (string | number)[]): string =>
    `<row r="1">${cells.map(cell).join("")}</row>`;
  return zipFile({
    "xl/workbook.xml": names.map((name) => `<sheet name="${escapeXml(name)}"/>`).join(""),
    ...Object.fromEntries(
      Object.values(sheets).map((rows, i) => [
        `xl/worksheets/sheet${i + 1}.xml`,
        rows.map(row).join(""),
      ]),
    ),
  });
}

export function docxFile(...paragraphs: readonly string[]): Buffer {
  const body = paragraphs.map((text) => `<w:p><w:r><w:t>${escapeXml(text)}</w:t></w:r></w:p>`);
  return zipFile({ "word/document.xml": body.join("") });
}

function escapeXml(text: string): string {
  // The ampersand goes first; otherwise "<" would become "&lt;" and then "&amp;lt;".
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");
}

/** `kind` 0 is the body, 2 a footnote; none leaves the field out. */
export function pagesFile(...storages: readonly { kind?: number; text: string }[]): Buffer {
  return zipFile({ "Index/Document.iwa": pagesArchive(storages) });
}

export function pagesArchive(storages: readonly { kind?: number; text: string }[]): Buffer {
  const archives = storages.flatMap(({ kind, text }) => {
    // The kind is written as a single byte, so it must stay below 128.
    const payload = Buffer.concat([
      kind === undefined ? Buffer.alloc(0) : Buffer.from([8, kind]),
      lengthDelimited(3, Buffer.from(text)),
    ]);
    const info = Buffer.concat([
      Buffer.from([8]),
      varint(2001),
      Buffer.from([24]),
      varint(payload.length),
    ]);
    const listed = lengthDelimited(2, info);
    // The prefix tells a reader where the header ends, and the header holds the payload's length.
    // Kind 0 with "Hi" gives a payload of 6 bytes behind a header of 7.
    return [varint(listed.length), listed, payload];
  });
  return iwaFile(Buffer.concat(archives));
}

/** One chunk that holds `stream` as a single literal. */
function iwaFile(stream: Buffer): Buffer {
  const length = Buffer.alloc(4);
  // Snappy stores a literal's length minus one, here in the four bytes that the tag 63 << 2
  // announces. An empty stream throws, because -1 is out of range.
  length.writeUInt32LE(stream.length - 1);
  return iwaChunk(Buffer.concat([varint(stream.length), Buffer.from([63 << 2]), length, stream]));
}

export function iwaChunk(block: Uint8Array): Buffer {
  const header = Buffer.alloc(4);
  // Byte 0 stays zero and the length takes three bytes, little-endian; a block of 16 MiB or more
  // throws.
  header.writeUIntLE(block.length, 1, 3);
  return Buffer.concat([header, block]);
}

function lengthDelimited(field: number, bytes: Buffer): Buffer {
  // The key is one byte, which holds for field numbers up to 15: field 3 gives 26.
  return Buffer.concat([Buffer.from([field * 8 + 2]), varint(bytes.length), bytes]);
}

function varint(value: number): Buffer {
  const bytes: number[] = [];
  // Emits seven bits at a time, lowest first, with the high bit set on all but the last byte: 300
  // becomes 172, 2. The shift works on signed 32-bit numbers, so values must be from 0 to below
  // 2^31.
  for (let left = value; ; left >>= 7) {
    if (left < 0x80) return Buffer.from([...bytes, left]);
    bytes.push((left & 0x7f) | 0x80);
  }
}
