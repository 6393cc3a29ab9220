/**
 * NAME     learned: writes a finished walkthrough down as a skill
 * PURPOSE  What Moxel once showed the user can be switched on later, and edited by hand.
 * SCOPE    saveLearnedSkill, listLearnedSkills; LEARNED_DIR_NAME for the registry
 */
import { mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { slugify } from "./skill-markdown.ts";

export interface Walkthrough {
  goal: string;
  stepsCompleted: readonly { title?: string | undefined }[];
  createdAt?: number;
  lastObservation?: { app?: string } | null;
}

export const LEARNED_DIR_NAME = "learned-skills";
export const MAX_SAVED_SKILLS = 200;
const FEWEST_STEPS = 2;

/** Returns the path of the skill, or null if there is nothing to learn or it could not be saved. */
export function saveLearnedSkill(
  walkthrough: Walkthrough | null,
  userDataFolder: string,
  now = Date.now(),
): string | null {
  if (!walkthrough?.goal || walkthrough.stepsCompleted.length < FEWEST_STEPS) return null;
  const root = join(userDataFolder, LEARNED_DIR_NAME);
  const slug = `${slugify(walkthrough.goal) || "unnamed"}-${now.toString(36)}`;
  const path = join(root, slug, "SKILL.md");
  const saved = attempt(() => {
    mkdirSync(join(root, slug), { recursive: true });
    writeFileAtomicSync(path, learnedMarkdown(walkthrough, now));
    return path;
  });
  if (!saved) return null;
  attempt(() => prune(root));
  return saved;
}

export function listLearnedSkills(userDataFolder: string): { slug: string; path: string }[] {
  const root = join(userDataFolder, LEARNED_DIR_NAME);
  if (!pathExists(root)) return [];
  const skills = attempt(() =>
    folders(root)
      .map((slug) => ({ slug, path: join(root, slug, "SKILL.md") }))
      .filter(({ path }) => pathExists(path)),
  );
  return skills ?? [];
}

function learnedMarkdown(walkthrough: Walkthrough, now: number): string {
  const { goal, stepsCompleted: steps, createdAt, lastObservation } = walkthrough;
  return [
    "---",
    `name: ${quoted(goal)}`,
    `description: ${quoted(`Learned walkthrough: ${goal}`)}`,
    "source: learned",
    `app: ${quoted(lastObservation?.app ?? "")}`,
    `step_count: ${steps.length}`,
    `duration_s: ${createdAt ? Math.round((now - createdAt) / 1000) : 0}`,
    `learned_at: ${new Date(now).toISOString()}`,
    "---",
    "",
    `# ${goal}`,
    "",
    "## Steps",
    "",
    ...steps.map(({ title }, at) => `${at + 1}. ${title || "Untitled step"}`),
    "",
  ].join("\n");
}

/** A line break would end the value, and could start another key. */
function quoted(value: string): string {
  return `"${value.replace(/[\r\n]+/g, " ").replaceAll('"', '\\"')}"`;
}

function prune(root: string): void {
  const kept = folders(root);
  if (kept.length <= MAX_SAVED_SKILLS) return;
  const savedAt = (slug: string) =>
    statSync(join(root, slug, "SKILL.md"), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  const oldestFirst = kept
    .map((slug) => ({ slug, at: savedAt(slug) }))
    .toSorted((a, b) => a.at - b.at);
  for (const { slug } of oldestFirst.slice(0, kept.length - MAX_SAVED_SKILLS)) {
    attempt(() => rmSync(join(root, slug), { recursive: true, force: true }));
  }
}

function folders(root: string): string[] {
  const entries = readdirSync(root, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}
