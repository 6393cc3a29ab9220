/**
 * NAME     kept-catalog: keeps Final Cut's catalog in memory while that Final Cut is unchanged
 */
import { stat } from "node:fs/promises";
import type { EditorCatalog } from "../record/types.ts";
import { infoPlistOf } from "../app-info.ts";

interface Kept {
  catalog: Promise<EditorCatalog | null>;
  /** Of the app's Info.plist. Null until the catalog is there. */
  stamp: string | null;
}

/** Calls that come together share one build. A failed build is not kept. */
export function keptCatalog(
  build: () => Promise<{ ok: true; catalog: EditorCatalog } | { ok: false; reason: string }>,
): () => Promise<EditorCatalog | null> {
  let kept: Kept | null = null;
  return async () => {
    const earlier = kept;
    if (earlier) {
      const catalog = await earlier.catalog;
      if (catalog && earlier.stamp && earlier.stamp === (await stampOf(catalog))) return catalog;
      if (kept === earlier) kept = null;
    }
    kept ??= started();
    return kept.catalog;
  };

  function started(): Kept {
    const own: Kept = { stamp: null, catalog: Promise.resolve(null) };
    own.catalog = build()
      .then((built) => (built.ok ? built.catalog : null))
      .catch(() => null)
      .then(async (catalog) => {
        own.stamp = catalog && (await stampOf(catalog));
        if (!catalog && kept === own) kept = null;
        return catalog;
      });
    return own;
  }
}

async function stampOf({ app }: EditorCatalog): Promise<string | null> {
  const found = await stat(infoPlistOf(app?.path ?? "")).catch(() => null);
  return found && [found.ino, found.size, found.mtimeMs].join();
}
