/**
 * NAME     catalogs: what the installed editors offer, as their menus show it now
 * NOTES    Final Cut's catalog is read when it is first asked for, and kept on disk.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { buildFinalCutCatalog } from "#main/editing/catalog/final-cut/index.ts";
import { catalogFingerprint } from "#main/editing/catalog/final-cut/fingerprint.ts";
import { keptCatalog } from "#main/editing/catalog/final-cut/kept-catalog.ts";
import {
  catalogInFront,
  type CatalogKeeper,
  createCatalogKeeper,
} from "#main/editing/catalog/keeper.ts";
import type { EditorCatalog } from "#main/editing/catalog/record/index.ts";
import { type CatalogStore, createCatalogStore } from "#main/editing/catalog/store.ts";
import { createEditorApps, type EditorApps } from "#main/editing/editor-apps.ts";
import { KNOWN_IDS } from "#main/jobs/editor-app.ts";
import { platform } from "#main/platform/index.ts";
import { runProgram } from "#main/platform/io.ts";
import { createLog } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("catalogs");

export interface Catalogs {
  /** Null without a Final Cut Pro. */
  finalCut: () => Promise<EditorCatalog | null>;
  /** Looks first whether a LUT, a template or a plug-in came or went. That can take seconds. */
  checkedFinalCut: () => Promise<EditorCatalog | null>;
  /** With the menus of the Final Cut in front laid over it. */
  liveFinalCut: () => Promise<EditorCatalog | null>;
  /** Premiere Pro's and DaVinci Resolve's. */
  others: EditorApps;
  markVerified: CatalogKeeper["markVerified"];
  provenKeys: CatalogStore["loadVerified"];
}

export function createCatalogs({ clock, dataFolder, screen }: Core): Catalogs {
  const now = () => clock.now();
  const home = homedir();
  const store = createCatalogStore({ dir: join(dataFolder, "editing", "catalogs"), now });
  const keeper = createCatalogKeeper({
    store: { ...store, save },
    now,
    fingerprint: () => catalogFingerprint({ home }),
    build: (of) => buildFinalCutCatalog({ home, now, lang: "auto", ...of }),
  });
  /** On a full disk the catalog still serves until the app quits. Without it, Final Cut would seem not to be there. */
  function save(catalog: EditorCatalog): void {
    try {
      store.save(catalog);
    } catch (error) {
      log.warn("Final Cut's catalog could not be kept", error);
    }
  }
  const kept = keptCatalog(() => keeper.ensure());
  const isThere = async () => platform().id === "mac" && (await kept()) !== null;
  return {
    /** From the keeper, which may have read the editor anew since. */
    finalCut: async () => ((await isThere()) ? keeper.current() : null),
    async checkedFinalCut() {
      if (platform().id !== "mac") return null;
      await keeper.ensure().catch(() => undefined); // the one that is known still serves
      return keeper.current();
    },
    async liveFinalCut() {
      if (!(await isThere())) return null;
      const scene = await screen.sceneReads.read({ force: true, options: { menus: true } });
      return catalogInFront(keeper, scene, KNOWN_IDS.finalcut);
    },
    others: createEditorApps({
      run: runProgram,
      readScene: (options) => screen.sceneReads.read({ force: true, options }),
      now,
    }),
    markVerified: (record) => keeper.markVerified(record),
    provenKeys: () => store.loadVerified(),
  };
}
