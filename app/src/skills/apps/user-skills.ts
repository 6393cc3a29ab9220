/**
 * NAME     user-skills: writes and deletes the user's own app skills
 * PURPOSE  Each is one Markdown file that can also be edited by hand.
 * SCOPE    writeUserAppSkill and removeUserAppSkill, for index.ts
 */
import { join } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { toText, type UnknownRecord } from "#main/shared/values.ts";
import { type Removed, removeFile } from "../removed.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/** A file's name has at most 255 bytes, and a character up to four. */
const MAX_SLUG = 60;

export type Saved = { ok: true; slug: string } | { ok: false; reason: string };

export function writeUserAppSkill(folder: string, input: UnknownRecord): Saved {
  const name = toText(input["name"]).trim();
  const body = toText(input["body"]).trim();
  const urls = texts(input["urls"]);
  const bundles = texts(input["bundles"]);
  if (!name) return refused("the skill needs a name");
  if (!body) return refused("the skill needs teaching notes");
  if (urls.length + bundles.length === 0) {
    return refused("match at least one app or site, or it can never attach");
  }
  const slug = appSlug(name);
  if (!slug) return refused("the name needs at least one letter or digit");

  const description = toText(input["description"]).trim();
  const markdown = [
    "---",
    `name: ${quoted(`app-${slug}`)}`,
    "kind: app-skill",
    "matches:",
    ...list("urls", urls),
    ...list("bundles", bundles),
    ...(description ? [`description: ${quoted(description)}`] : []),
    "---",
    "",
    body,
    "",
  ].join("\n");
  try {
    writeFileAtomicSync(join(folder, `${slug}.md`), markdown);
    return { ok: true, slug };
  } catch (error) {
    return refused(`could not write the skill: ${errorMessage(error)}`);
  }
}

export function removeUserAppSkill(folder: string, given: unknown): Removed {
  const slug = toText(given);
  // Some disks return a name in another Unicode form than it was given.
  if (!slug || appSlug(slug) !== slug.normalize("NFC")) return refused("not a user skill");
  try {
    return removeFile(join(folder, `${slug}.md`));
  } catch {
    return refused("no such user skill");
  }
}

/**
 * The name of the skill's file. Letters of every script count, or "Почта 1" and "Карта 1" would be one file. A slug's
 * slug is itself.
 */
function appSlug(name: string): string {
  const words =
    name
      .normalize("NFC")
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return cutText(words.join("-"), MAX_SLUG).replace(/-$/, "");
}

function texts(value: unknown): string[] {
  const items: unknown[] = Array.isArray(value) ? value : [];
  return items.map((item) => toText(item).trim()).filter(Boolean);
}

function list(key: string, items: readonly string[]): string[] {
  return items.length === 0 ? [] : [`  ${key}:`, ...items.map((item) => `    - ${quoted(item)}`)];
}

/** Nothing in a value can end the front matter or start another key. */
function quoted(value: string): string {
  return `"${value.replace(/["\r\n]/g, " ").trim()}"`;
}

function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}
