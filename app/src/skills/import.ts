/**
 * NAME     import: checks a skill that the user pasted or chose as a file
 * PURPOSE  Only its name, description and text are kept, under a front matter written here, so that a
 *          skill from outside cannot claim to be something else.
 * SCOPE    prepareSkillImport. The registry stores the result.
 * NOTES    Each reason is shown to the user as it stands.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { bodyWithinLimit } from "./manifest.ts";
import { parseSkillMarkdown, textOf } from "./skill-markdown.ts";

export type PreparedSkill =
  | { ok: true; name: string; description: string; markdown: string }
  | { ok: false; reason: string };

const MAX_NAME = 60;
const MAX_DESCRIPTION = 200;
const TEXT_FILE = /\.(md|markdown|txt)$/i;
// oxlint-disable-next-line no-control-regex -- finds binary files
const BINARY = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/;
const HEADING = /^\s{0,3}#{1,6}\s+(\S.*)$/;
/** Blocks that do not begin with words: headings, code, rules, tables and HTML. */
const NOT_PROSE = /^(#|```|---|\||<)/;

export function prepareSkillImport(
  text: unknown,
  { fileName }: { fileName?: unknown } = {},
): PreparedSkill {
  if (typeof text !== "string") return refused("That skill is empty.");
  if (!bodyWithinLimit(text)) return refused("That skill is too long. Keep it under 64 KB.");
  const file = typeof fileName === "string" ? (fileName.split(/[\\/]/).at(-1) ?? "") : "";
  if (file && !TEXT_FILE.test(file)) return refused("Choose a .md or .txt file.");
  const plain = text.replace(/^\uFEFF/, "");
  if (BINARY.test(plain)) return refused("That file isn’t text.");

  const { meta, body: whole } = parseSkillMarkdown(plain);
  const body = whole.trim();
  if (!body) return refused("That skill is empty.");
  const name =
    plainLine(textOf(meta.name), MAX_NAME) ||
    plainLine(firstHeading(body), MAX_NAME) ||
    plainLine(file.replace(TEXT_FILE, "").replace(/[-_]+/g, " "), MAX_NAME);
  if (!/[\p{L}\p{N}]/u.test(name)) {
    return refused("Give the skill a name: start it with a title line, like # My skill.");
  }
  const description =
    plainLine(textOf(meta.description), MAX_DESCRIPTION) ||
    plainLine(firstParagraph(body), MAX_DESCRIPTION) ||
    "Added by you.";
  const markdown = [
    "---",
    `name: ${quoted(name)}`,
    `description: ${quoted(description)}`,
    'author: "you"',
    'version: "1.0.0"',
    "kind: community-skill",
    "---",
    "",
    body,
    "",
  ].join("\n");
  return { ok: true, name, description, markdown };
}

function refused(reason: string): PreparedSkill {
  return { ok: false, reason };
}

/** One line of plain words, without Markdown's marks at its ends. A lone ">" or "|" says that lines follow. */
function plainLine(text: string, max: number): string {
  const line = text
    // oxlint-disable-next-line no-control-regex -- removes them
    .replace(/[\0-\x1f\x7f]/g, " ")
    .replace(/^[#>|*_`\-\s]+/, "")
    .replace(/\s+/g, " ")
    .trim();
  return cutText(withoutTrailingMarks(line), max).trim();
}

/** A pattern anchored at the end would be tried at every mark in the text. */
function withoutTrailingMarks(line: string): string {
  let end = line.length;
  while (end > 0 && "*_` ".includes(line.charAt(end - 1))) end -= 1;
  return line.slice(0, end);
}

function firstHeading(body: string): string {
  for (const line of body.split(/\r?\n/)) {
    const heading = HEADING.exec(line)?.[1];
    if (heading) return heading;
  }
  return "";
}

function firstParagraph(body: string): string {
  const blocks = body.split(/\r?\n[^\S\n]*\r?\n/).map((block) => block.trim());
  return blocks.find((block) => block && !NOT_PROSE.test(block)) ?? "";
}

function quoted(value: string): string {
  return `"${value.replace(/["\\]/g, "'").replace(/[\r\n]+/g, " ")}"`;
}
