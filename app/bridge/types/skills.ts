/**
 * NAME     skills: the user's skills, as Settings lists them
 * PURPOSE  The Skills page and the main process agree on these records.
 * SCOPE    Types only
 */
export interface Refused {
  ok: false;
  reason: string;
}
export type Done = { ok: true } | Refused;

/** Shipped with the app, written after a walkthrough, or added by the user. */
export type SkillSource = "bundled" | "learned" | "added";

export interface SkillRow {
  slug: string;
  name: string;
  description: string;
  tools: string | string[];
  /** The skill's file could not be read. */
  hasError: boolean;
  source: SkillSource;
}

export interface SkillStats {
  total: number;
  bundled: number;
  learned: number;
  community: number;
}

export type Imported = { ok: true; slug: string; name: string; path: string } | Refused;

/** A skill that is used by itself while its app or site is in front. */
export interface AppSkillRow {
  name: string;
  description: string;
  urls: string[];
  bundles: string[];
  bundlePrefixes: string[];
  source: "bundled" | "user";
  slug: string;
  /** Empty for a built-in guide. */
  body: string;
}
