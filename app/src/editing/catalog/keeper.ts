/**
 * NAME     keeper: keeps one editor's catalog current
 * SCOPE    createCatalogKeeper. It reads the editor anew only when its fingerprint moved, and serves the
 *          catalog with the live menus and the proven keys laid over it.
 * NOTES    `ensure` rejects when the catalog can't be saved.
 */
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { BuiltCatalog } from "./final-cut/index.ts";
import { applyMenuOverlay, menuOverlay, type MenuOverlay } from "./final-cut/menu-overlay.ts";
import { digest } from "./record/digest.ts";
import { dayOf } from "./record/plain-text.ts";
import { VALUE_STATES } from "./record/template-forms.ts";
import type { CatalogTemplate, EditorCatalog } from "./record/types.ts";
import type { CatalogStore, ProvenKeys, Verification } from "./store.ts";

export const FRONT_CHECK_MS = 10 * 60_000;

export type Ensured =
  | { ok: true; catalog: EditorCatalog; rebuilt: boolean }
  | { ok: false; reason: string };
type Noted = { checking?: true } & ({ ok: true; matched: number } | { ok: false; reason: string });

export interface CatalogKeeper {
  ensure(options?: { force?: boolean }): Promise<Ensured>;
  /** Takes every screen read: only one of this editor with live menus counts. */
  noteFrontmost(scene: Pick<AxScene, "app" | "menus" | "menusSource">): Noted;
  digest(
    request: unknown,
  ): Promise<{ ok: true; digest: UnknownRecord } | { ok: false; reason: string }>;
  markVerified(record: Verification): { ok: true; keys: number };
  /** Null before the first successful `ensure`. */
  current(): EditorCatalog | null;
  stats(): { builds: number; lastCheck: number };
}

export interface KeeperDeps {
  store: CatalogStore;
  build: (of: { fingerprint: string; appPath: string }) => Promise<BuiltCatalog>;
  fingerprint: () => Promise<
    | { ok: true; bundle: string; build: string | null; appPath: string; fingerprint: string }
    | { ok: false; reason: string }
  >;
  now: () => number;
  frontCheckMs?: number;
}

export function createCatalogKeeper({
  store,
  build,
  fingerprint,
  now,
  frontCheckMs = FRONT_CHECK_MS,
}: KeeperDeps): CatalogKeeper {
  /** As it was built. */
  let current: EditorCatalog | null = null;
  let overlay: { of: string; menus: UnknownRecord | MenuOverlay | null } | null = null;
  let proven: ProvenKeys | null = null;
  let inFlight: Promise<Ensured> | null = null;
  let lastCheck = -Infinity;
  let builds = 0;
  /** The fingerprints of catalogs with gaps that were read a second time. */
  const readAgain = new Set<string>();

  const served = (catalog: EditorCatalog): EditorCatalog => {
    const { bundle, app } = catalog;
    const of = JSON.stringify([bundle, app?.build]);
    if (overlay?.of !== of)
      overlay = { of, menus: store.loadOverlay(bundle ?? "", app?.build ?? null) };
    proven ??= store.loadVerified();
    return applyVerified(applyMenuOverlay(catalog, overlay.menus, now()), proven);
  };

  const ensure: CatalogKeeper["ensure"] = (options) => {
    inFlight ??= check(options?.force ?? false).finally(() => {
      inFlight = null;
    });
    return inFlight;
  };

  async function check(force: boolean): Promise<Ensured> {
    lastCheck = now();
    const found = await fingerprint();
    if (!found.ok) return { ok: false, reason: found.reason || "no editor on this Mac" };
    const isCurrent = current?.bundle === found.bundle && current.app?.build === found.build;
    const known = isCurrent ? current : store.load(found.bundle, found.build);
    const kept = !force && known?.fingerprint === found.fingerprint ? known : null;
    const serveKept = (catalog: EditorCatalog): Ensured => {
      current = catalog;
      return { ok: true, catalog: served(catalog), rebuilt: false };
    };
    if (kept && (!hasGaps(kept) || readAgain.has(found.fingerprint))) return serveKept(kept);
    if (kept) readAgain.add(found.fingerprint);
    const built = await build({ fingerprint: found.fingerprint, appPath: found.appPath });
    const isWorse =
      !built.ok || built.catalog.problems.length > (kept?.problems.length ?? Infinity);
    if (kept && isWorse) return serveKept(kept);
    if (!built.ok) return { ok: false, reason: built.reason || "the catalog could not be built" };
    builds += 1;
    const catalog = { ...built.catalog, fingerprint: found.fingerprint };
    store.save(catalog);
    current = catalog;
    return { ok: true, catalog: served(catalog), rebuilt: true };
  }

  return {
    ensure,
    noteFrontmost(scene) {
      if (!current || scene.app !== current.bundle) return { ok: false, reason: "not the editor" };
      const isDue = now() - lastCheck >= frontCheckMs;
      if (isDue) ensure().catch(() => undefined); // tried again at the next check
      const checking = isDue ? { checking: true as const } : {};
      if (scene.menusSource !== "live") return { ok: false, reason: "no live menus", ...checking };
      const seen = menuOverlay(current, scene, { at: dayOf(now()) });
      if (!seen.ok) return { ...seen, ...checking };
      const { bundle, app } = current;
      overlay = { of: JSON.stringify([bundle, app?.build]), menus: seen.overlay };
      try {
        store.saveOverlay(seen.overlay);
      } catch {
        // It is kept in memory, and the next look at the menus writes it again.
      }
      return { ok: true, matched: Object.keys(seen.overlay.commands).length, ...checking };
    },
    async digest(request) {
      const answer = await ensure();
      return answer.ok ? { ok: true, digest: digest(answer.catalog, request) } : answer;
    },
    markVerified(record) {
      const answer = store.markVerified(record);
      proven = null;
      return answer;
    },
    current: () => current && served(current),
    stats: () => ({ builds, lastCheck }),
  };
}

/**
 * A busy computer can keep the editor's commands from being read once. Of the templates, only those past the
 * limit are ever left out.
 */
function hasGaps({ problems }: EditorCatalog): boolean {
  return problems.some(({ what }) => what !== "templates");
}

/**
 * The catalog of the editor in front, with the menus that it shows. Of two installed releases, the user may have
 * opened the other one since the last check.
 */
export async function catalogInFront(
  keeper: CatalogKeeper,
  scene: Parameters<CatalogKeeper["noteFrontmost"]>[0] | null,
  releases: readonly string[],
): Promise<EditorCatalog | null> {
  if (!scene) return keeper.current();
  const isOther = releases.includes(scene.app) && scene.app !== keeper.current()?.bundle;
  if (isOther) await keeper.ensure().catch(() => undefined); // the one that is known still serves
  keeper.noteFrontmost(scene);
  return keeper.current();
}

/** Raises the controls whose keys were proven to work. A state is never lowered. */
export function applyVerified(catalog: EditorCatalog, proven: ProvenKeys): EditorCatalog {
  let isMoved = false;
  const templates = catalog.templates.map((template): CatalogTemplate => {
    const proofs = proven.get(template.file_sha ?? "");
    if (!proofs) return template;
    const keys = new Map(Object.entries(proofs.keys));
    const raised = template.controls.map((control) => {
      const proof = control.verified === "candidate" ? keys.get(control.key ?? "") : undefined;
      if (!proof || !VALUE_STATES.has(proof.state)) return control;
      return { ...control, verified: proof.state, verified_at: proof.at };
    });
    if (raised.every((control, at) => control === template.controls[at])) return template;
    isMoved = true;
    return { ...template, controls: raised };
  });
  return isMoved ? { ...catalog, templates } : catalog;
}
