/**
 * NAME     xml-text: resolves the entities in a text of an XML file
 * NOTES    Throws for an entity that XML itself doesn't define. A lone ampersand stays.
 */
import { ENTITIES } from "#main/shared/xml-references.ts";

const ENTITY = /&(?:#x([\da-fA-F]+)|#(\d+)|([A-Za-z]+));/g;

export function decodeXmlText(text: string): string {
  return text.replace(ENTITY, (_all, hex?: string, decimal?: string, name = "") => {
    const digits = hex ?? decimal;
    if (digits !== undefined) {
      const code = parseInt(digits, hex === undefined ? 10 : 16);
      if (code > 0x10ffff) throw new SyntaxError("bad character reference");
      return String.fromCodePoint(code);
    }
    const character = ENTITIES.get(name);
    if (character === undefined) throw new SyntaxError(`unknown entity &${name};`);
    return character;
  });
}
