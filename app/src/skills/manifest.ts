/**
 * NAME     manifest: describes a skill for sharing
 * PURPOSE  A skill is checked as a whole, and every problem is reported at once.
 * SCOPE    validate, buildManifest, computeChecksum, bodyWithinLimit and their constants, for sdk.ts
 */
import { isRecord, sha256, toText, type UnknownRecord } from "#main/shared/values.ts";

export const MANIFEST_VERSION = 1;
export const MAX_BODY_BYTES = 64 * 1024;
export const REQUIRED_FIELDS = ["name", "description", "author", "version"] as const;
const CHECKSUM_DIGITS = 16;

interface Matches {
  urls?: readonly string[];
  bundles?: readonly string[];
}

export interface SkillManifest {
  manifest_version: number;
  name: string;
  description: string;
  author: string;
  version: string;
  kind: string;
  tags: string[];
  matches?: Matches;
  checksum?: string;
}

interface ManifestOptions {
  name?: string;
  description?: string;
  author?: string;
  version?: string;
  kind?: string;
  tags?: readonly unknown[];
  matches?: Matches;
  body?: string;
}

export function validate(manifest: unknown): { valid: boolean; errors: string[] } {
  if (!isRecord(manifest)) return { valid: false, errors: ["manifest must be an object"] };
  const errors = REQUIRED_FIELDS.filter((field) => {
    const value = manifest[field];
    return typeof value !== "string" || value.trim() === "";
  }).map((field) => `missing or empty required field: ${field}`);
  const { version, matches, tags } = manifest;
  if (version && !/^\d+\.\d+\.\d+$/.test(toText(version))) {
    errors.push("version must be semver (x.y.z)");
  }
  if (matches) errors.push(...matchErrors(matches));
  if (tags && !Array.isArray(tags)) errors.push("tags must be an array of strings");
  return { valid: errors.length === 0, errors };
}

function matchErrors(matches: unknown): string[] {
  if (!isRecord(matches)) return ["matches must be an object with urls and/or bundles arrays"];
  const isWrong = (key: keyof UnknownRecord) => matches[key] && !Array.isArray(matches[key]);
  return ["urls", "bundles"].filter(isWrong).map((key) => `matches.${key} must be an array`);
}

/** Tells whether a body has changed. It is not a signature. */
export function computeChecksum(body: string): string {
  return sha256(body).slice(0, CHECKSUM_DIGITS);
}

export function buildManifest(options: ManifestOptions): SkillManifest {
  const { name, description, author, version, kind, tags, matches, body } = options;
  return {
    manifest_version: MANIFEST_VERSION,
    name: toText(name).trim(),
    description: toText(description).trim(),
    author: toText(author).trim(),
    version: toText(version || "1.0.0").trim(),
    kind: kind || "community-skill",
    tags: (tags ?? []).map(toText),
    ...(matches && { matches }),
    ...(body && { checksum: computeChecksum(body) }),
  };
}

export function bodyWithinLimit(body = ""): boolean {
  return Buffer.byteLength(body) <= MAX_BODY_BYTES;
}
