/**
 * NAME     skill-markdown: parses SKILL.md files
 * PURPOSE  A skill is Markdown text with an optional front matter. It is only read, never run.
 * SCOPE    parseSkillMarkdown, parseSimpleYaml, textOf; slugify and SKILL_SLUG_RE for the names of skill folders
 * NOTES    The front matter is a small subset of YAML: texts, and lists of texts one level deep.
 */
export type FrontMatterValue = string | string[];

export interface SkillMeta {
  name?: FrontMatterValue;
  description?: FrontMatterValue;
  tools_referenced?: FrontMatterValue;
  key_rules?: FrontMatterValue;
  /** Every other key of the front matter. */
  extra: Readonly<Record<string, FrontMatterValue>>;
}

/** Keeps "..", hidden folders and names with spaces out. */
export const SKILL_SLUG_RE = /^[A-Za-z0-9][A-Za-z0-9._-]*$/;
const MAX_SLUG = 60;

/** A copied text may have space around the first line. */
const FRONT_MATTER = /^\s*---[ \t]*\r?\n([^]*?)\r?\n---(?:\r?\n)?/;
const LIST_ITEM = /^\s+-\s(.+)$/;
const KEY = /^(\w+)\s*:(.*)$/;
const OWN_FIELDS = ["name", "description", "tools_referenced", "key_rules"] as const;

export function parseSkillMarkdown(text: string): { meta: SkillMeta; body: string } {
  const fence = FRONT_MATTER.exec(text);
  if (!fence) return { meta: { extra: {} }, body: text };
  return { meta: parseSimpleYaml(fence[1] ?? ""), body: text.slice(fence[0].length) };
}

export function parseSimpleYaml(text: string): SkillMeta {
  const fields = new Map<string, FrontMatterValue>();
  let openList: string[] | null = null;
  for (const raw of text.split(/\r?\n/)) {
    const line = raw.trimEnd();
    if (/^\s*(#|$)/.test(line)) continue;
    const item = LIST_ITEM.exec(line);
    if (item) {
      openList?.push(unquote(item[1] ?? ""));
      continue;
    }
    const [, key, given = ""] = KEY.exec(line) ?? [];
    if (!key) continue;
    openList = given.trim() === "" ? [] : null;
    fields.set(key, openList ?? unquote(given));
  }
  const meta: SkillMeta = { extra: {} };
  for (const key of OWN_FIELDS) {
    const value = fields.get(key);
    if (value !== undefined) meta[key] = value;
    fields.delete(key);
  }
  return { ...meta, extra: Object.fromEntries(fields) };
}

/** Returns "" for a list, which is what a key without a value becomes. */
export function textOf(value: FrontMatterValue | undefined): string {
  return typeof value === "string" ? value : "";
}

/** Returns "" for a text without ASCII letters or digits. */
export function slugify(text: string): string {
  const words = text.toLowerCase().replace(/[^a-z0-9]+/g, "-");
  return words.replace(/^-|-$/g, "").slice(0, MAX_SLUG);
}

function unquote(value: string): string {
  const text = value.trim();
  const quoted = text.length > 1 && /^(["']).*\1$/s.test(text);
  return quoted ? text.slice(1, -1) : text;
}
