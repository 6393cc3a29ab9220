/**
 * NAME     apps: notes about one app or site, used by themselves while it is in front
 * PURPOSE  Moxel knows where an app's controls are without the user switching anything on.
 * SCOPE    createAppSkills, one per process. The built-in guides are the .md files in this folder.
 * NOTES    Files are listed at every read, so an edited or new one applies to the next pick.
 */
import { readdirSync, readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { AppSkillRow } from "#bridge/types/skills.ts";
import { attempt } from "#main/shared/errors.ts";
import { inApp } from "#main/shared/paths.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { type AppSkillMeta, parseFrontMatter } from "./front-matter.ts";
import type { Removed } from "../removed.ts";
import { APP_SCORE, type AppContext, isSiteSkill, SITE_SCORE, scoreSkill } from "./score.ts";
import { removeUserAppSkill, type Saved, writeUserAppSkill } from "./user-skills.ts";

export type { AppContext } from "./score.ts";

type Source = AppSkillRow["source"];

interface Parsed {
  meta: AppSkillMeta;
  body: string;
}
interface AppSkillRecord extends Parsed {
  source: Source;
  /** The file's name. */
  file: string;
}

export interface PickedAppSkill {
  name: string;
  description: string;
  body: string;
  score: number;
  source: Source;
}
export type UserAppSkill = Pick<PickedAppSkill, "name" | "body" | "score">;

export interface AppSkills {
  /** Returns the best skill for what is in front. */
  pickAppSkill(context: AppContext): PickedAppSkill | null;
  /** The same among the user's own skills. */
  userAppSkillFor(context: AppContext): UserAppSkill | null;
  listAppSkills(): AppSkillRow[];
  saveUserAppSkill(input: UnknownRecord): Saved;
  deleteUserAppSkill(slug: unknown): Removed;
}

interface Deps {
  userFolder: string;
  /** Guides about another system are neither listed nor picked. */
  system: () => string;
  /** Whether this build edits no videos. */
  videoEditingParked: () => boolean;
  bundledFolder?: string;
}

/** A built-in guide's passage about Ottervale's own video edits. */
const VIDEO_PASSAGE = /<!-- video -->\n?([^]*?)<!-- \/video -->\n?/g;

export function createAppSkills(deps: Deps): AppSkills {
  const { userFolder, bundledFolder = inApp("src", "skills", "apps") } = deps;
  const cache = new Map<string, Parsed & { mtimeMs: number }>();

  function load(): AppSkillRecord[] {
    const parked = deps.videoEditingParked();
    const bundled = scan(bundledFolder, "bundled").map((guide) => withVideoState(guide, parked));
    return [...bundled, ...scan(userFolder, "user")];
  }

  function scan(folder: string, source: Source): AppSkillRecord[] {
    const names = pathsIn(folder);
    return names.flatMap((path) => {
      const parsed = attempt(() => read(path));
      return parsed ? { ...parsed, source, file: basename(path) } : [];
    });
  }

  function read(path: string): Parsed {
    const { mtimeMs } = statSync(path);
    const known = cache.get(path);
    if (known?.mtimeMs === mtimeMs) return known;
    const parsed = { ...parseFrontMatter(readFileSync(path, "utf8")), mtimeMs };
    cache.set(path, parsed);
    return parsed;
  }

  const isForThisSystem = ({ source, meta }: AppSkillRecord): boolean =>
    source === "user" || !meta.system || meta.system === deps.system();

  /** A file saved twice within a clock tick keeps its time, so the time alone would not show the change. */
  const forget = (path: string) => void cache.delete(path);

  return {
    pickAppSkill(context) {
      const best = bestOf(load().filter(isForThisSystem), context);
      if (!best) return null;
      const { record, score } = best;
      const { description = "" } = record.meta;
      return { name: nameOf(record), description, body: record.body, score, source: record.source };
    },
    userAppSkillFor(context) {
      const best = bestOf(scan(userFolder, "user"), context);
      return best && { name: nameOf(best.record), body: best.record.body, score: best.score };
    },
    listAppSkills() {
      return load()
        .filter(isForThisSystem)
        .map((record) => ({
          name: nameOf(record),
          description: record.meta.description ?? "",
          urls: record.meta.matches?.urls ?? [],
          bundles: record.meta.matches?.bundles ?? [],
          bundlePrefixes: record.meta.matches?.bundlePrefixes ?? [],
          source: record.source,
          slug: record.file.slice(0, -".md".length),
          body: record.source === "user" ? record.body : "",
        }));
    },
    saveUserAppSkill(input) {
      const saved = writeUserAppSkill(userFolder, input);
      if (saved.ok) forget(join(userFolder, `${saved.slug}.md`));
      return saved;
    },
    deleteUserAppSkill(slug) {
      const removed = removeUserAppSkill(userFolder, slug);
      if (removed.ok) forget(removed.path);
      return removed;
    },
  };
}

interface Candidate {
  record: AppSkillRecord;
  score: number;
}

/** On equal scores the user's skill wins over a built-in one, and otherwise the earlier one. */
function bestOf(records: readonly AppSkillRecord[], context: AppContext): Candidate | null {
  const isUsers = ({ record }: Candidate) => record.source === "user";
  return records
    .map((record) => ({ record, score: scoreSkill(record.meta, context) }))
    .filter(({ record, score }) => score >= (isSiteSkill(record.meta) ? SITE_SCORE : APP_SCORE))
    .reduce<Candidate | null>((best, next) => {
      if (!best || next.score > best.score) return next;
      return next.score === best.score && isUsers(next) && !isUsers(best) ? next : best;
    }, null);
}

function withVideoState(guide: AppSkillRecord, parked: boolean): AppSkillRecord {
  const { meta } = guide;
  const body = guide.body.replace(VIDEO_PASSAGE, parked ? "" : "$1");
  const description = parked ? meta.descriptionParked : undefined;
  return { ...guide, body, meta: description ? { ...meta, description } : meta };
}

function pathsIn(folder: string): string[] {
  try {
    const names = readdirSync(folder).filter((name) => name.endsWith(".md"));
    return names.toSorted().map((name) => join(folder, name));
  } catch {
    return []; // the user has no app skills yet
  }
}

function nameOf({ meta }: AppSkillRecord): string {
  return meta.name ?? "(unnamed)";
}
