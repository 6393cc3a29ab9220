/**
 * NAME     identifiers: finds report numbers, codes and file names in a text
 * PURPOSE  These name one document exactly, where other words only resemble it.
 * SCOPE    Exports identifierCounts, extractIdentifiers, normId and nameKeys, for the catalogue.
 */
export interface IdentifierCount {
  count: number;
  /** The identifier as first written. */
  readonly display: string;
}

const MIN_CHARS = 4;
const MAX_CHARS = 48;
const MAX_IDS_PER_DOC = 200;

/** Each begins with a capital letter, since lower-case words would match everywhere. */
const ID_PATTERNS = [
  /\b[A-Z][A-Z0-9]{0,9}(?:-[A-Z0-9]{1,10}){1,4}\b/g,
  /\b[A-Z]{1,8}\d{2,8}[A-Z]?\b/g,
  /\b[A-Z][A-Za-z0-9]{0,40}(?:_[A-Za-z0-9]{1,40}){1,6}(?:\.[A-Za-z0-9]{1,8})?\b/g,
  /\b[A-Z][\w-]{2,40}\.(?:md|txt|pdf|docx?|xlsx?|pages|rtf|csv|json|ya?ml|py|js|ts|sh|sql|ps1|bat)\b/g,
];

const ID_STOP = new Set(
  "UTF-8 UTF-16 SHA-1 SHA-256 ISO-8601 ISO-8859-1 COVID-19 E-MAIL X-RAY T-SHIRT TO-DO BASE64".split(
    " ",
  ),
);

export function normId(identifier: string): string {
  return identifier.trim().toUpperCase();
}

/** A bare number is a figure, not a name. */
export function isKey(key: string): boolean {
  return key.length >= MIN_CHARS && key.length <= MAX_CHARS && /[A-Z]/.test(key);
}

/** Pauses after each pattern, so that a caller can let the event loop run. */
export function* identifierCounts(text: string): Generator<void, Map<string, IdentifierCount>> {
  const counts = new Map<string, IdentifierCount>();
  for (const pattern of ID_PATTERNS) {
    yield;
    for (const found of text.match(pattern) ?? []) {
      const key = normId(found);
      if (!isKey(key) || ID_STOP.has(key)) continue;
      const known = counts.get(key);
      if (known) known.count += 1;
      else if (counts.size < MAX_IDS_PER_DOC) counts.set(key, { count: 1, display: found.trim() });
    }
  }
  return counts;
}

export function extractIdentifiers(text: string): string[] {
  const run = identifierCounts(text);
  for (;;) {
    const step = run.next();
    if (step.done) return [...step.value.keys()];
  }
}

/** A document answers to its file name, with and without the extension. */
export function nameKeys(rel: string): string[] {
  const name = normId(rel.split("/").at(-1) ?? "");
  return [...new Set([name, name.replace(/\.[A-Z0-9]{1,8}$/, "")])].filter(isKey);
}
