/**
 * NAME     distinct-names: tells documents of the same name apart
 * PURPOSE  A search would treat two documents with the same name, such as "invoice.pdf", as one.
 * SCOPE    distinctNames, for projects and attached documents. Pure.
 */
import { parse } from "node:path";

export function distinctNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name) => {
    const { name: stem, ext } = parse(name);
    let own = name;
    for (let copy = 2; taken.has(own); copy++) own = `${stem} (${copy})${ext}`;
    taken.add(own);
    return own;
  });
}
