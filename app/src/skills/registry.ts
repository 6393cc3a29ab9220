/**
 * NAME     registry: every playbook skill, whether built in, learned or added by the user
 * PURPOSE  Settings lists and changes skills here, and prompts take the active ones from here.
 * SCOPE    SkillRegistry, one per process; COMMUNITY_DIR_NAME, MAX_ADDED
 */
import { join, resolve, sep } from "node:path";
import type { Imported, SkillRow, SkillSource, SkillStats } from "#bridge/types/skills.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { inApp } from "#main/shared/paths.ts";
import { activeBlock, activeBodies, type BlockLimits } from "./active-block.ts";
import { prepareSkillImport } from "./import.ts";
import { LEARNED_DIR_NAME, listLearnedSkills } from "./learned.ts";
import { type SkillRecord, SkillsLoader } from "./loader.ts";
import { type Removed, removeFile } from "./removed.ts";
import { slugify, textOf } from "./skill-markdown.ts";

const log = createLog("skills");

export const COMMUNITY_DIR_NAME = "community-skills";
export const MAX_ADDED = 50;
const DEFAULT_MATCHES = 10;

interface Options {
  userDataPath?: string;
  bundledRoot?: string;
}

export class SkillRegistry {
  readonly #userDataPath: string;
  readonly #loader: SkillsLoader;

  constructor({ userDataPath = "", bundledRoot = inApp("src", "skills", "bundled") }: Options) {
    this.#userDataPath = userDataPath;
    const own = [LEARNED_DIR_NAME, COMMUNITY_DIR_NAME].map((name) => join(userDataPath, name));
    this.#loader = new SkillsLoader({ roots: [bundledRoot, ...(userDataPath ? own : [])] });
  }

  /** The folders that hold skill folders. */
  get roots(): readonly string[] {
    return this.#loader.roots;
  }

  /** Call after writing a skill by another way than `importSkill`. */
  reload(): void {
    this.#loader.loadAll();
  }

  list({ kind }: { kind?: string } = {}): SkillRow[] {
    return this.#loader.list().flatMap((row) => {
      const record = this.get(row.slug);
      if (!record || (kind && record.meta?.extra["kind"] !== kind)) return [];
      return { ...row, source: this.sourceOf(record) };
    });
  }

  search(query: string, { limit }: { limit?: number } = {}): string[] {
    return this.#loader.route(query, { limit: limit || DEFAULT_MATCHES });
  }

  get(slug: string): SkillRecord | undefined {
    return this.#loader.get(slug);
  }

  sourceOf({ path }: SkillRecord): SkillSource {
    const isIn = (name: string) =>
      this.#userDataPath !== "" &&
      resolve(path).startsWith(resolve(this.#userDataPath, name) + sep);
    if (isIn(COMMUNITY_DIR_NAME)) return "added";
    return isIn(LEARNED_DIR_NAME) ? "learned" : "bundled";
  }

  listLearned(): { slug: string; path: string }[] {
    return listLearnedSkills(this.#userDataPath);
  }

  /** Replaces the user's own skill of the same name. Each reason is a sentence for the user. */
  importSkill(text: unknown, { fileName }: { fileName?: string } = {}): Imported {
    const prepared = prepareSkillImport(text, { fileName });
    if (!prepared.ok) return prepared;
    if (!this.#userDataPath) return { ok: false, reason: "no userData path" };
    const { name, markdown } = prepared;
    const slug = this.#slugFor(name);
    const known = this.get(slug);
    if (known && this.sourceOf(known) !== "added") {
      return { ok: false, reason: "Moxel already has a skill with that name." };
    }
    const added = this.#loader.all().filter((record) => this.sourceOf(record) === "added");
    if (!known && added.length >= MAX_ADDED) {
      const reason = `You have ${MAX_ADDED} skills. Remove one to add another.`;
      return { ok: false, reason };
    }
    const path = resolve(this.#userDataPath, COMMUNITY_DIR_NAME, slug, "SKILL.md");
    try {
      writeFileAtomicSync(path, markdown);
    } catch (error) {
      log.warn("could not save a skill:", errorMessage(error));
      return { ok: false, reason: "Couldn’t save the skill." };
    }
    this.#loader.unload();
    return { ok: true, slug, name, path };
  }

  /** A slug has only ASCII letters, so "Почта в Gmail" and "Календарь в Gmail" need two. */
  #slugFor(name: string): string {
    const slug = slugify(name) || "unnamed";
    const known = this.get(slug);
    if (known && this.sourceOf(known) !== "added") return slug;
    const numbers = Array.from({ length: MAX_ADDED }, (_, at) => at + 2);
    const slugs = [slug, ...numbers.map((number) => `${slug.slice(0, 56)}-${number}`)];
    const nameAt = (one: string) => textOf(this.get(one)?.meta?.name);
    // A skill keeps its number, also when the one before it has been removed.
    const own = slugs.find((one) => wordsOf(nameAt(one)) === wordsOf(name));
    return own ?? slugs.find((one) => nameAt(one) === "") ?? slug;
  }

  /** Removes a skill that the user added. No other folder is ever deleted. */
  removeSkill(slug: string): Removed {
    if (!this.#userDataPath) return { ok: false, reason: "no userData path" };
    const root = resolve(this.#userDataPath, COMMUNITY_DIR_NAME);
    const folder = resolve(root, slug);
    if (!folder.startsWith(root + sep)) return { ok: false, reason: "bad-slug" };
    try {
      if (!pathExists(folder)) return { ok: false, reason: "not found" };
      return removeFile(join(folder, "SKILL.md"), folder);
    } catch (error) {
      return { ok: false, reason: `delete failed: ${errorMessage(error)}` };
    } finally {
      this.#loader.unload();
    }
  }

  activeBodies(slugs: readonly string[], limits: BlockLimits = {}): string {
    return activeBodies({ ...limits, ...this.#active(slugs) });
  }

  activeBlock(slugs: readonly string[], limits: BlockLimits = {}): string {
    return activeBlock({ ...limits, ...this.#active(slugs) });
  }

  /** Counts by what each front matter says, not by folder. */
  stats(): SkillStats {
    const records = this.#loader.all();
    const kinds = records.map(({ meta }) => {
      if (meta?.extra["source"] === "learned") return "learned";
      return meta?.extra["kind"] === "community-skill" ? "community" : "bundled";
    });
    const count = (wanted: string) => kinds.filter((kind) => kind === wanted).length;
    return {
      total: records.length,
      bundled: count("bundled"),
      learned: count("learned"),
      community: count("community"),
    };
  }

  #active(slugs: readonly string[]) {
    return {
      slugs,
      get: (slug: string) => this.get(slug),
      isAdded: (record: SkillRecord) => this.sourceOf(record) === "added",
    };
  }
}

/** In lower case, without spaces and signs. */
function wordsOf(name: string): string {
  return name
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, "");
}
