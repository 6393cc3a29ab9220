/**
 * NAME     persona: reads the folder that says how Moxel speaks
 * PURPOSE  The text goes before every prompt that the user sees an answer to, so it is capped.
 * SCOPE    loadPersona
 */
import { type Dirent, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

export interface LoadedPersona {
  /** Null if no persona is set. */
  dir: string | null;
  text: string;
  files: { rel: string }[];
  bytes: number;
  /** The text was cut at MAX_PERSONA_BYTES. */
  truncated: boolean;
}

export const MAX_PERSONA_BYTES = 32 * 1024;
/** In a folder with more in it than the persona, these entries are the persona. */
const PERSONA_ENTRY = /^(00_PERSONA|30_SYSTEM_PROMPT)/i;
/** Notes for a program, which Markdown does not show. */
const COMMENT = /<!--[^]*?-->/g;

/** Throws if the folder or one of its files cannot be read. */
export function loadPersona(folder: string): LoadedPersona {
  if (!folder) return { dir: null, text: "", files: [], bytes: 0, truncated: false };
  const files = personaFiles(folder);
  const texts: string[] = [];
  let length = 0;
  for (const rel of files) {
    if (length > MAX_PERSONA_BYTES) break; // what follows would be cut anyway
    const text = withoutComments(readFileSync(join(folder, rel), "utf8")).trim();
    if (text) texts.push(text);
    length += text.length;
  }
  const whole = Buffer.from(texts.join("\n\n"));
  const truncated = whole.length > MAX_PERSONA_BYTES;
  // As a stream, the decoder leaves out a character that was cut in half.
  const text = new TextDecoder().decode(whole.subarray(0, MAX_PERSONA_BYTES), { stream: true });
  return {
    dir: folder,
    text,
    files: files.map((rel) => ({ rel })),
    bytes: Buffer.byteLength(text),
    truncated,
  };
}

/** Past the last end of a comment, the pattern would search the rest of the text again from every opening. */
function withoutComments(text: string): string {
  const rest = text.lastIndexOf("-->") + "-->".length;
  return text.slice(0, rest).replace(COMMENT, "") + text.slice(rest);
}

/** Links are left out, since they can lead anywhere. */
function personaFiles(folder: string): string[] {
  const entries = readdirSync(folder, { withFileTypes: true });
  const marked = entries.filter(({ name }) => PERSONA_ENTRY.test(name));
  const nested = marked
    .filter((entry) => entry.isDirectory())
    .flatMap(({ name }) =>
      readdirSync(join(folder, name), { withFileTypes: true })
        .filter(isMarkdown)
        .map((entry) => `${name}/${entry.name}`),
    );
  const own = [...marked.filter(isMarkdown).map(({ name }) => name), ...nested];
  return (own.length > 0 ? own : entries.filter(isMarkdown).map(({ name }) => name)).toSorted();
}

function isMarkdown(entry: Dirent): boolean {
  return entry.isFile() && /^[^.].*\.(md|markdown)$/i.test(entry.name);
}
