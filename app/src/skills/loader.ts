/**
 * NAME     loader: reads skill folders, and ranks skills for a request
 * PURPOSE  Each skill is a folder with a SKILL.md. The first root that holds a folder name wins, so that
 *          a skill from outside never replaces a built-in one.
 * SCOPE    SkillsLoader, for the registry
 */
import { type Dirent, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { SkillRow } from "#bridge/types/skills.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { pathExists } from "#main/shared/files.ts";
import { parseSkillMarkdown, SKILL_SLUG_RE, type SkillMeta, textOf } from "./skill-markdown.ts";

export interface SkillRecord {
  /** The folder's name. */
  slug: string;
  /** Path of its SKILL.md. */
  path: string;
  meta?: SkillMeta;
  body?: string;
  /** Present instead of `meta` and `body` if the file could not be read. */
  parseError?: string;
}

const DEFAULT_ROUTES = 3;
const SHORTEST_TOKEN = 3;

export class SkillsLoader {
  roots: readonly string[];
  readonly #records = new Map<string, SkillRecord>();
  #loaded = false;

  constructor({ roots = [] }: { roots?: readonly string[] } = {}) {
    this.roots = [...roots];
  }

  /** Returns the number of skills, unreadable ones included. */
  loadAll(): number {
    this.#records.clear();
    for (const root of this.roots) {
      for (const slug of skillFolders(root)) {
        if (!this.#records.has(slug)) this.#records.set(slug, readSkill(root, slug));
      }
    }
    this.#loaded = true;
    return this.#records.size;
  }

  /** The next read loads again. */
  unload(): void {
    this.#loaded = false;
  }

  all(): SkillRecord[] {
    this.#load();
    return [...this.#records.values()];
  }

  get(slug: string): SkillRecord | undefined {
    this.#load();
    return this.#records.get(slug);
  }

  list(): Omit<SkillRow, "source">[] {
    return this.all().map((record) => ({
      slug: record.slug,
      name: nameOf(record),
      description: textOf(record.meta?.description),
      tools: record.meta?.tools_referenced ?? [],
      hasError: record.parseError !== undefined,
    }));
  }

  /** Returns the slugs whose name and description share the most words with `intent`, best first. */
  route(intent: string, { limit }: { limit?: number } = {}): string[] {
    const wanted = tokens(intent);
    if (wanted.length === 0) return [];
    const scored = this.all().map((record) => {
      const described = new Set(tokens(textOf(record.meta?.description)));
      const named = new Set(tokens(nameOf(record)));
      const score = wanted.reduce(
        (sum, token) => sum + (described.has(token) ? 2 : 0) + (named.has(token) ? 3 : 0),
        0,
      );
      return { slug: record.slug, score };
    });
    return scored
      .filter(({ score }) => score > 0)
      .toSorted((a, b) => b.score - a.score)
      .slice(0, limit || DEFAULT_ROUTES)
      .map(({ slug }) => slug);
  }

  #load(): void {
    if (!this.#loaded) this.loadAll();
  }
}

export function nameOf({ slug, meta }: SkillRecord): string {
  return textOf(meta?.name) || slug;
}

function skillFolders(root: string): string[] {
  let entries: Dirent[];
  try {
    entries = readdirSync(root, { withFileTypes: true });
  } catch {
    return [];
  }
  return entries
    .filter((entry) => entry.isDirectory() && SKILL_SLUG_RE.test(entry.name))
    .map(({ name }) => name)
    .filter((slug) => pathExists(join(root, slug, "SKILL.md")));
}

function readSkill(root: string, slug: string): SkillRecord {
  const path = join(root, slug, "SKILL.md");
  try {
    return { slug, path, ...parseSkillMarkdown(readFileSync(path, "utf8")) };
  } catch (error) {
    return { slug, path, parseError: errorMessage(error) };
  }
}

function tokens(text: string): string[] {
  const words = text.toLowerCase().split(/[^a-z0-9]+/);
  return words.filter((word) => word.length >= SHORTEST_TOKEN);
}
