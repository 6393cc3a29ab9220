/**
 * NAME     digest: a catalog cut to what the video engine needs for one request
 * PURPOSE  The engine takes 64 KB, and a catalog can hold thousands of templates.
 * NOTES    Paths on the user's disk stay out of it. The least wanted templates are left out first.
 */
import { isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import { plain } from "./plain-text.ts";
import { priorityOf, requestOf, templateFull, templateSummary } from "./template-forms.ts";
import type { EditorCatalog } from "./types.ts";

export const DIGEST_MAX_BYTES = 64 * 1024;
/** Stands in for the count of what is left out while a digest is measured, and is as wide as any. */
export const OMITTED_WIDTH = 99_999_999;
/** Left for the templates' count and punctuation. */
const SPARE_BYTES = 256;
const MAX_LUTS = 100;
/** From here on a template was asked for, or has controls that can be set. */
const FULL_PRIORITY = 100;

export function digest(catalog: EditorCatalog, asked: unknown): UnknownRecord {
  const request = requestOf(asked);
  const { v, editor, hash, app, lang, features, fcpxml, share, luts = [] } = catalog;
  const head = {
    v,
    editor,
    hash,
    app: app && { version: app.version, build: app.build },
    ...(lang ? { lang } : {}),
    ...(fcpxml
      ? { fcpxml: { versions: fcpxml.versions, write_default: fcpxml.write_default } }
      : {}),
    ...(features ? { features } : {}),
    commands: catalog.commands
      .filter(({ id }) => request.commands.has(id))
      .map(({ id, keys, enabled, verified }) => ({ id, keys, enabled, verified })),
    luts: luts.slice(0, MAX_LUTS).map(({ name, source, input }) => ({
      name: plain(name, 80),
      source,
      ...(input ? { input: input.encoding } : {}),
    })),
    ...(share ? { share: share.destinations.slice(0, 64).map(({ name }) => plain(name, 80)) } : {}),
  };

  let left = DIGEST_MAX_BYTES - SPARE_BYTES - bytesOf(head);
  const templates: UnknownRecord[] = [];
  const ranked = catalog.templates
    .map((template) => ({ template, priority: priorityOf(template, request) }))
    .toSorted((a, b) => b.priority - a.priority);
  for (const { template, priority } of ranked) {
    const forms = [...(priority >= FULL_PRIORITY ? [templateFull] : []), templateSummary];
    const told = forms.map((form) => form(template)).find((one) => bytesOf(one) < left);
    if (!told) break;
    templates.push(told);
    left -= bytesOf(told) + 1;
  }
  return { ...head, templates, templates_total: catalog.templates.length };
}

export function bytesOf(value: unknown): number {
  return Buffer.byteLength(JSON.stringify(value));
}

/** The names of the first `max` entries of a list. */
export function plainNames(list: unknown, max: number): string[] {
  const named = (Array.isArray(list) ? list : []).filter(isRecord);
  return named.flatMap(({ name }) => plain(name, 80) || []).slice(0, max);
}

/** The same for two builds that read the same. */
export function catalogHash(catalog: EditorCatalog): string {
  return hashOf({ ...catalog, hash: null, built_at: null });
}

/**
 * Replaces some fields, and gives the result a hash of its own. It is made from the catalog's hash: reading thousands of
 * templates again for each look at the menus would hold up the app for a second.
 */
export function changedCatalog(
  catalog: EditorCatalog,
  changes: Partial<EditorCatalog>,
): EditorCatalog {
  return { ...catalog, ...changes, hash: hashOf([catalog.hash, changes]) };
}

function hashOf(content: unknown): string {
  return `sha256:${sha256(JSON.stringify(content))}`;
}
