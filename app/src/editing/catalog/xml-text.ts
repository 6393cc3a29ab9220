/**
 * NAME     xml-text: resolves the entities in a text of an XML file
 * NOTES    Throws for an entity that XML itself doesn't define. A lone ampersand stays.
 */
const ENTITY = /&(?:#x([\da-fA-F]+)|#(\d+)|([A-Za-z]+));/g;
const NAMED: ReadonlyMap<string, string> = new Map([
  ["lt", "<"],
  ["gt", ">"],
  ["amp", "&"],
  ["quot", '"'],
  ["apos", "'"],
]);

export function decodeXmlText(text: string): string {
  return text.replace(ENTITY, (_all, hex?: string, decimal?: string, name = "") => {
    const digits = hex ?? decimal;
    if (digits !== undefined) {
      const code = parseInt(digits, hex === undefined ? 10 : 16);
      if (code > 0x10ffff) throw new SyntaxError("bad character reference");
      return String.fromCodePoint(code);
    }
    const character = NAMED.get(name);
    if (character === undefined) throw new SyntaxError(`unknown entity &${name};`);
    return character;
  });
}
