/**
 * NAME     front-matter: parses the front matter of an app skill
 * PURPOSE  It says which apps and sites the skill is about. Users may edit it by hand, so odd lines are skipped.
 * SCOPE    parseFrontMatter
 */
export interface AppSkillMatches {
  /** Sites: "github.com" also matches "gist.github.com". */
  urls: string[];
  /** Whole app identifiers. */
  bundles: string[];
  bundlePrefixes: string[];
}

export interface AppSkillMeta {
  /** Absent without a front matter. */
  matches?: AppSkillMatches;
  name?: string;
  description?: string;
  kind?: string;
  /** The only system that the skill is about: "darwin" or "win32". */
  system?: string;
  /** Replaces the description while video editing is off. */
  descriptionParked?: string;
}

const FENCE = /^---\r?\n([^]*?)\r?\n---(?:\r?\n)?/;
const SCALARS = ["name", "description", "kind", "system", "descriptionParked"] as const;

export function parseFrontMatter(text: string): { meta: AppSkillMeta; body: string } {
  const fence = FENCE.exec(text);
  if (!fence) return { meta: {}, body: text };

  const scalars = new Map<string, string>();
  const matches: AppSkillMatches = { urls: [], bundles: [], bundlePrefixes: [] };
  let currentKey = "";
  let currentList: string[] | null = null;
  for (const line of (fence[1] ?? "").split(/\r?\n/)) {
    const [, key, value = ""] = /^([A-Za-z_][\w-]*):(.*)$/.exec(line) ?? [];
    if (key) {
      currentKey = key;
      currentList = null;
      const scalar = scalarOf(value);
      if (scalar) scalars.set(key, scalar);
      continue;
    }
    if (currentKey !== "matches") continue;
    const [, list, inline = ""] = /^\s{2,}([A-Za-z_][\w-]*):(.*)$/.exec(line) ?? [];
    if (list) {
      currentList = listNamed(matches, list);
      currentList?.push(...inlineItems(inline));
      continue;
    }
    const item = scalarOf(/^\s{2,}-(.*)$/.exec(line)?.[1] ?? "");
    if (item) currentList?.push(item);
  }

  const meta: AppSkillMeta = { matches };
  for (const key of SCALARS) {
    const value = scalars.get(key);
    if (value) meta[key] = value;
  }
  return { meta, body: text.slice(fence[0].length) };
}

function listNamed(matches: AppSkillMatches, name: string): string[] | null {
  return name === "urls" || name === "bundles" || name === "bundlePrefixes" ? matches[name] : null;
}

/** `[a, "b"]`, or one bare item. */
function inlineItems(text: string): string[] {
  const items = text.trim().replace(/^\[(.*)\]$/, "$1");
  return items.split(",").map(scalarOf).filter(Boolean);
}

function scalarOf(value: string): string {
  const text = value.trim();
  const quoted = text.length > 1 && /^(["']).*\1$/.test(text);
  return quoted ? text.slice(1, -1).trim() : text;
}
