/**
 * NAME     xml: finds elements in the XML of office documents
 * PURPOSE  Reads 64 MB of markup in time proportional to its size, also when its tags are never closed.
 * SCOPE    Exports elements and attribute, for the workbook reader.
 * NOTES    No document model: an element ends at the first closing tag of its name.
 */
export interface XmlElement {
  readonly attributes: string;
  /** What lies between the tags; null for a self-closing element. */
  readonly inner: string | null;
}

/** Yields every element with exactly this tag name, in document order. Skips one that is never closed. */
export function* elements(xml: string, name: string): Generator<XmlElement> {
  const [opening, closing] = [`<${name}`, `</${name}>`];
  let isClosed = true;
  let at = xml.indexOf(opening);
  while (at >= 0) {
    const start = at + opening.length;
    let next = start;
    if (/[\s/>]/.test(xml.charAt(start))) {
      const end = xml.indexOf(">", start);
      if (end < 0) return;
      next = end + 1;
      if (xml.charAt(end - 1) === "/") {
        yield { attributes: xml.slice(start, end - 1), inner: null };
      } else if (isClosed) {
        const close = xml.indexOf(closing, next);
        isClosed = close >= 0;
        if (isClosed) {
          yield { attributes: xml.slice(start, end), inner: xml.slice(next, close) };
          next = close + closing.length;
        }
      }
    }
    at = xml.indexOf(opening, next);
  }
}

/** Returns the value as written in the markup. */
export function attribute(attributes: string, name: string): string | undefined {
  return new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`)
    .exec(attributes)
    ?.slice(1)
    .find((value) => value !== undefined);
}
