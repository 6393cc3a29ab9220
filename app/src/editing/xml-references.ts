/**
 * NAME     xml-references: decodes character references in XML text
 * PURPOSE  XML from cameras and editors is read without expanding entities that a document declares itself.
 * SCOPE    decodeReferences, for attribute values and character data. Any other "&…;" stays as written.
 */

const REFERENCE = /&(?:(lt|gt|amp|quot|apos)|#([0-9]+)|#x([0-9A-Fa-f]+));/g;
const LAST_CODE_POINT = 0x10ffff;

const NAMED: ReadonlyMap<string, string> = new Map([
  ["lt", "<"],
  ["gt", ">"],
  ["amp", "&"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** `invalid` takes the place of a reference to a number that is no code point. */
export function decodeReferences(text: string, invalid: string): string {
  if (!text.includes("&")) return text;
  return text.replace(REFERENCE, (_, name?: string, decimal?: string, hex?: string) => {
    if (name) return NAMED.get(name) ?? invalid;
    const code = decimal ? Number(decimal) : Number.parseInt(hex ?? "", 16);
    return code >= 1 && code <= LAST_CODE_POINT ? String.fromCodePoint(code) : invalid;
  });
}
