/**
 * NAME     xml-references: decodes character references in XML text
 * PURPOSE  XML from cameras, editors and documents is read without expanding entities that a document declares itself.
 * SCOPE    decodeReferences, for attribute values and character data. Any other "&…;" stays as written. ENTITIES is for
 *          readers that refuse those.
 */

const REFERENCE = /&(?:(lt|gt|amp|quot|apos)|#([0-9]+)|#x([0-9A-Fa-f]+));/g;
const LAST_CODE_POINT = 0x10ffff;

/** Those that XML itself defines, by name. */
export const ENTITIES: ReadonlyMap<string, string> = new Map([
  ["lt", "<"],
  ["gt", ">"],
  ["amp", "&"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** `invalid` takes the place of a reference to a number that is no code point. Without it, such a one stays as written. */
export function decodeReferences(text: string, invalid?: string): string {
  if (!text.includes("&")) return text;
  return text.replace(REFERENCE, (written, name?: string, decimal?: string, hex?: string) => {
    if (name) return ENTITIES.get(name) ?? written;
    const code = decimal ? Number(decimal) : Number.parseInt(hex ?? "", 16);
    const isCharacter = code >= 1 && code <= LAST_CODE_POINT;
    return isCharacter ? String.fromCodePoint(code) : (invalid ?? written);
  });
}
