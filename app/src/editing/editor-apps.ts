/**
 * NAME     editor-apps: what the Operator needs to know of Premiere Pro and DaVinci Resolve
 * PURPOSE  A catalog is read once for each install, and shows the menus and the edition of the app in front.
 * SCOPE    createEditorApps. It launches no app. Final Cut Pro's catalog has a keeper of its own.
 * NOTES    Nothing here rejects: what fails is not known, and is asked again the next time.
 */
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { editorOfBundle } from "#main/jobs/video-options/editors.ts";
import type { Runner } from "#main/platform/types.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import type { MenuScene } from "./catalog/live-menus.ts";
import { buildPremiereCatalog, findPremiere } from "./catalog/premiere/index.ts";
import { dayOf, type EditorCatalog } from "./catalog/record/index.ts";
import {
  applyLiveMenus,
  buildResolveCatalog,
  findResolve,
  lookupResolve,
  withEdition,
} from "./catalog/resolve/index.ts";
import { type FinishResult, runFinish } from "./resolve/finish/index.ts";

export const EDITORS = ["resolve", "premiere"] as const;
export type OtherEditor = (typeof EDITORS)[number];
type FinishRequest = Omit<Parameters<typeof runFinish>[0], "catalog">;

export interface EditorAppsDeps {
  tools?: ToolDeps;
  /** Runs the Python that Resolve's scripting needs. */
  run: Runner;
  /** The app in front. Null when the screen can't be read. */
  readScene: (options: { menus: boolean }) => Promise<MenuScene | null>;
  now: () => number;
  /** Where the system's and the user's folders are. */
  folders?: { root?: string; home?: string | null };
  /** Stand-ins for tests. */
  build?: Record<OtherEditor, (bundle?: string) => Promise<EditorCatalog | null>>;
  edition?: typeof withEdition;
  finish?: typeof runFinish;
}

export interface EditorApps {
  /** May say that the editor is not installed. */
  catalog(editor: EditorId): Promise<EditorCatalog | null>;
  /** Null when it isn't known. */
  isInstalled(editor: OtherEditor): Promise<boolean | null>;
  /** Of the Premiere Pro in use, as it is now: the catalog is kept while the app is updated. */
  premiereVersion(): Promise<string | null>;
  /** The app to bring to the front. */
  app(editor: EditorId): Promise<{ bundleId: string } | null>;
  /** The ids that a read of the screen counts as that editor's. */
  bundlesOf(editor: EditorId, scene: Pick<AxScene, "app"> | null): string[];
  /** Runs what Resolve Studio does by itself after an import. */
  resolveFinish(request: FinishRequest): Promise<FinishResult>;
}

export function createEditorApps(deps: EditorAppsDeps): EditorApps {
  const { tools = {}, run, now, folders = {} } = deps;
  const { edition = withEdition, finish = runFinish } = deps;
  const build = deps.build ?? {
    resolve: async () => (await buildResolveCatalog({ ...folders, tools, now })).catalog,
    async premiere(bundle?: string) {
      const built = await buildPremiereCatalog({
        ...folders,
        tools,
        now,
        ...(bundle && { bundle }),
      });
      return built.ok ? built.catalog : null;
    },
  };
  const catalogs = new Map<string, Promise<EditorCatalog | null>>();
  /** The release of Premiere Pro that was last seen in front. */
  let premiereInFront: string | null = null;
  let proven: { of: string; catalog: EditorCatalog } | null = null;

  const readScene = (menus: boolean) => deps.readScene({ menus }).catch(() => null);

  async function builtCatalog(editor: OtherEditor, bundle?: string): Promise<EditorCatalog | null> {
    const key = bundle ? `${editor}|${bundle}` : editor;
    const building = catalogs.get(key) ?? build[editor](bundle).catch(() => null);
    catalogs.set(key, building);
    const catalog = await building;
    if (!catalog?.installed && catalogs.get(key) === building) catalogs.delete(key);
    return catalog;
  }

  async function premiereCatalog(): Promise<EditorCatalog | null> {
    const scene = await readScene(false);
    if (scene && editorOfBundle(scene.app) === "premiere") premiereInFront = scene.app;
    if (premiereInFront) {
      const catalog = await builtCatalog("premiere", premiereInFront);
      if (catalog?.installed && catalog.bundle === premiereInFront) return catalog;
    }
    return builtCatalog("premiere");
  }

  async function resolveCatalog(): Promise<EditorCatalog | null> {
    const base = await builtCatalog("resolve");
    if (!base?.installed) return base;
    const scene = await readScene(true);
    const catalog = await editionOf(base, scene?.app === base.bundle);
    const live = applyLiveMenus(catalog, scene, { at: dayOf(now()) });
    return live.ok ? live.catalog : catalog;
  }

  async function editionOf(base: EditorCatalog, running: boolean): Promise<EditorCatalog> {
    if (proven?.of === base.hash) return proven.catalog;
    const catalog = await edition(base, { ...folders, running, run, now }).catch(() => base);
    if (catalog.edition?.source === "product-name") proven = { of: base.hash, catalog };
    return catalog;
  }

  const catalogOf = async (editor: EditorId): Promise<EditorCatalog | null> => {
    if (editor === "resolve") return resolveCatalog();
    return editor === "premiere" ? premiereCatalog() : null;
  };

  return {
    catalog: catalogOf,
    async isInstalled(editor) {
      if (editor === "resolve") {
        const found = await lookupResolve(tools);
        return found.found || (found.why === "not-found" ? false : null);
      }
      const { installs, unreadable } = await findPremiere({ ...folders, tools });
      return installs.length > 0 || (unreadable.length > 0 ? null : false);
    },
    async premiereVersion() {
      const catalog = await premiereCatalog();
      const { installs } = await findPremiere({ ...folders, tools });
      return installs.find(({ bundle }) => bundle === catalog?.bundle)?.app.version ?? null;
    },
    async app(editor) {
      if (editor === "resolve") return findResolve(tools);
      const catalog = await catalogOf(editor);
      return catalog?.installed && catalog.bundle ? { bundleId: catalog.bundle } : null;
    },
    bundlesOf: (editor, scene) =>
      scene && editorOfBundle(scene.app) === editor ? [scene.app] : [],
    async resolveFinish(request) {
      const catalog = await resolveCatalog();
      if (!catalog?.installed)
        return { ran: false, why: "not-installed", outcome: {}, render: false };
      return finish({ ...request, catalog }, { ...folders, run });
    },
  };
}
