/**
 * NAME     sdk: helps people write and share skills
 * PURPOSE  A new skill starts from a file that already loads, and a shared one is complete.
 * SCOPE    scaffoldSkill, lintSkill, packageSkill, for the skill channels
 */
import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import type { Refused } from "#bridge/types/skills.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { toText } from "#main/shared/values.ts";
import { bodyWithinLimit, buildManifest, type SkillManifest, validate } from "./manifest.ts";
import { parseSkillMarkdown, slugify, textOf } from "./skill-markdown.ts";

const refused = (reason: string): Refused => ({ ok: false, reason });

/** Writes a new skill into `folder`. Never replaces one. */
export function scaffoldSkill(
  folder: string,
  given: { name: string; description?: unknown; author?: unknown },
): { ok: true; slug: string; path: string } | Refused {
  const slug = slugify(given.name);
  if (!slug) return refused("no-name");
  const path = join(folder, slug, "SKILL.md");
  const description = toText(given.description) || "Say in one line when to use this skill.";
  const markdown = [
    "---",
    `name: ${quoted(given.name)}`,
    `description: ${quoted(description)}`,
    `author: ${quoted(toText(given.author) || "you")}`,
    'version: "1.0.0"',
    "kind: community-skill",
    "---",
    "",
    `# ${given.name.replace(/\s+/g, " ")}`,
    "",
    "## When to use it",
    "",
    "## Steps",
    "",
    "1. ",
    "",
  ].join("\n");
  try {
    if (pathExists(join(folder, slug))) return refused("exists");
    writeFileAtomicSync(path, markdown);
    return { ok: true, slug, path };
  } catch (error) {
    return refused(errorMessage(error));
  }
}

/** `errors` is empty for a skill that is ready to share. */
export function lintSkill(text: string): { ok: true; errors: string[]; manifest: SkillManifest } {
  const { meta, body } = parseSkillMarkdown(text);
  const manifest = buildManifest({
    name: textOf(meta.name),
    description: textOf(meta.description),
    author: textOf(meta.extra["author"]),
    version: textOf(meta.extra["version"]),
    kind: textOf(meta.extra["kind"]),
    body,
  });
  const { errors } = validate(manifest);
  if (!body.trim()) errors.push("the skill has no text");
  if (!bodyWithinLimit(body)) errors.push("the skill is longer than 64 KB");
  return { ok: true, errors, manifest };
}

/** A package is the skill's Markdown file, which others add in Settings, with its description. */
export function packageSkill(
  folder: string,
): { ok: true; fileName: string; markdown: string; manifest: SkillManifest } | Refused {
  try {
    const markdown = readFileSync(join(folder, "SKILL.md"), "utf8");
    const { errors, manifest } = lintSkill(markdown);
    if (errors.length > 0) return refused(errors.join("; "));
    return { ok: true, fileName: `${basename(folder)}.md`, markdown, manifest };
  } catch (error) {
    return refused(errorMessage(error));
  }
}

function quoted(value: string): string {
  return `"${value.replace(/["\\]/g, "'").replace(/\s+/g, " ").trim()}"`;
}
