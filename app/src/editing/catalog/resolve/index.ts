/**
 * NAME     resolve: reads what the installed DaVinci Resolve offers into one catalog
 * SCOPE    buildResolveCatalog. It launches nothing, and returns a catalog even when there is no Resolve.
 * NOTES    A section that can't be read leaves a problem, never a failed build.
 */
import { basename, join, relative, sep } from "node:path";
import { systemRoot } from "#main/platform/io.ts";
import type { PlistIo } from "../plist.ts";
import { catalogHash } from "../record/digest.ts";
import { plain } from "../record/plain-text.ts";
import { sectionReader } from "../record/sections.ts";
import { CATALOG_V, type CatalogLut, type EditorCatalog } from "../record/types.ts";
import { walk } from "../walk.ts";
import { readApi } from "./api.ts";
import { staticCommands } from "./commands.ts";
import { probeEdition, type ProbeOptions } from "./edition.ts";
import { featuresOf, unknownEdition } from "./features.ts";
import { readTemplates } from "./fusion-templates.ts";
import { readIdentity } from "./identity.ts";
import { isAppPath, lookupResolve } from "./lookup.ts";
import {
  LUT_DIR,
  OFX_BUNDLES,
  ofxFolder,
  OWNER_RULING,
  type ResolveFolders,
  type Ruling,
  scriptingFolder,
  supportFolders,
} from "./places.ts";

export { applyLiveMenus, menuKeys } from "./commands.ts";
export { withEdition } from "./edition.ts";
export { findResolve, lookupResolve } from "./lookup.ts";
export { resolveStatus } from "./status.ts";

/** What Resolve's import takes. */
const INTERCHANGE = {
  timeline: ["fcpxml", "xmeml", "otio", "aaf", "edl"],
  captions: ["srt"],
  luts: ["cube"],
} as const;
/**
 * Matches either case, and serves twice: it picks the files to list and is then cut from their
 * names, so "Rec709 Warm.cube" is listed as "Rec709 Warm".
 */
const LUT_EXT = /\.(?:cube|3dl|dat|ilut|olut)$/i;
/**
 * One limit for both support folders together, not for each.
 */
const MAX_LUTS = 4000;

export interface ResolveSources extends ResolveFolders {
  /** Look up the app and convert binary property lists. */
  tools?: PlistIo;
  /** The app that the system names, if absent. */
  appPath?: string;
}
/**
 * The probe's own root and home are left out so that those of ResolveFolders are the ones that
 * count for each section.
 */
export interface ResolveBuildOptions extends ResolveSources, Omit<ProbeOptions, "root" | "home"> {
  arch?: string;
  ruling?: Ruling;
  fingerprint?: string | null;
}

/**
 * Finds the app, proves its identity, then reads one section after the other. Each early exit
 * still returns ok with a catalog, whose "why" carries the reason, so callers must look at
 * "installed" and not at "ok".
 */
export async function buildResolveCatalog(
  options: ResolveBuildOptions,
): Promise<{ ok: true; catalog: EditorCatalog }> {
  const { tools = {}, now, arch = process.arch, ruling = OWNER_RULING } = options;
  const none = (why: string) => ({
    ok: true as const,
    catalog: notInstalled(why, now, ruling, arch),
  });
  // A path given by the caller skips the look-up; one that is absent is asked of the system.
  let { appPath } = options;
  if (appPath === undefined) {
    const found = await lookupResolve(tools ?? {});
    if (!found.found) return none(found.why);
    ({ appPath } = found);
  }
  // A caller's path has not been through the look-up's checks. One that is relative, not
  // normalized or without an .app ending counts as not found, before anything is read from it.
  if (!isAppPath(appPath)) return none("not-found");
  const identity = await readIdentity(appPath, tools);
  if (!identity.ok) return none(identity.why);
  const { bundle, app } = identity;

  // The section reader and the catalog share this array, so the catalog is put together only after
  // the last section has been awaited.
  const problems: EditorCatalog["problems"] = [];
  const section = sectionReader(problems);
  const scripting = scriptingFolder(options.root ?? systemRoot());
  const api = await section("api", () => readApi(scripting), null);
  const { templates, packs, truncated } = await section("templates", () => readTemplates(options), {
    templates: [],
    packs: [],
    truncated: false,
  });
  // The templates that were read stay in the catalog; the problem tells that the list is not
  // whole.
  if (truncated)
    problems.push({
      what: "templates",
      why: "more templates than one read takes; the rest were left out",
    });
  const ofx = await section("ofx", () => readOfx(options), []);
  const luts = await section("luts", () => readLuts(options), []);
  // The spread comes first: options may hold no ruling and no appPath, and the values settled
  // above must win over those gaps.
  const probed = await probeEdition({ ...options, ruling, installed: true, appPath });
  // Without an answer from the probe the edition is the unknown one, and the features below are
  // derived from that same value.
  const edition = probed.edition ?? unknownEdition();

  return {
    ok: true,
    catalog: hashed({
      v: CATALOG_V,
      editor: "resolve",
      installed: true,
      why: null,
      bundle,
      app,
      edition,
      probe: { ran: probed.ran, why: probed.why },
      arch,
      built_at: new Date(now()).toISOString(),
      interchange: INTERCHANGE,
      commands: staticCommands(),
      api,
      templates,
      template_packs: packs,
      plugins: { ofx },
      luts,
      features: featuresOf(edition, app.version, ruling),
      problems,
      fingerprint: options.fingerprint ?? null,
      hash: "",
    }),
  };
}

/**
 * Has the same fields as a full catalog, with empty lists and nulls, so readers need no second
 * shape. The fingerprint is null even when the caller gave one.
 */
function notInstalled(why: string, now: () => number, ruling: Ruling, arch: string): EditorCatalog {
  const edition = unknownEdition();
  return hashed({
    v: CATALOG_V,
    editor: "resolve",
    installed: false,
    why,
    bundle: null,
    app: null,
    edition,
    probe: { ran: false, why: "not-installed" },
    arch,
    built_at: new Date(now()).toISOString(),
    interchange: INTERCHANGE,
    commands: [],
    api: null,
    templates: [],
    template_packs: [],
    plugins: { ofx: [] },
    luts: [],
    features: featuresOf(edition, null, ruling),
    problems: [],
    fingerprint: null,
    hash: "",
  });
}

/**
 * Goes last, around the finished record, since the hash is taken from the fields as they are then.
 * It returns a copy and leaves its argument alone.
 */
const hashed = (catalog: EditorCatalog): EditorCatalog => ({
  ...catalog,
  hash: catalogHash(catalog),
});

/**
 * Looks below the system's root only; the user's home is not read for plug-ins. "Grain.ofx.bundle"
 * becomes "Grain".
 */
async function readOfx(folders: ResolveFolders): Promise<{ name: string }[]> {
  const { entries } = await walk(ofxFolder(folders), { ...OFX_BUNDLES, match: null });
  return entries.map(({ path }) => ({ name: plain(basename(path, ".ofx.bundle"), 120) }));
}

async function readLuts(folders: ResolveFolders): Promise<CatalogLut[]> {
  const luts: CatalogLut[] = [];
  for (const { dir, source } of supportFolders(folders)) {
    const root = join(dir, LUT_DIR);
    const { entries } = await walk(root, { match: LUT_EXT, maxDepth: 4 });
    // Takes only what is left of the limit. With 3,990 system LUTs, ten of the user's still fit;
    // at 4,000 the slice is empty.
    for (const { path, depth } of entries.slice(0, MAX_LUTS - luts.length)) {
      // The pack is the topmost folder below LUT: "Film Looks/Rec709 Warm.cube" gives "Film
      // Looks". A file directly in LUT has depth 0 and gets null.
      const [folder = ""] = depth > 0 ? relative(root, path).split(sep) : [];
      luts.push({
        name: plain(basename(path).replace(LUT_EXT, ""), 120),
        pack: plain(folder, 80) || null,
        source,
      });
    }
  }
  return luts;
}
