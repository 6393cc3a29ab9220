/**
 * NAME     final-cut: reads what the installed Final Cut Pro offers into one catalog
 * SCOPE    buildFinalCutCatalog. It launches nothing and writes nothing.
 * NOTES    A source that can't be read leaves a problem in the catalog, never a failed build.
 */
import { join } from "node:path";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { DTD_DIR } from "#main/editing/fcp/dtd-folder.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { catalogHash } from "../record/digest.ts";
import { sectionReader } from "../record/sections.ts";
import { CATALOG_V, type EditorCatalog } from "../record/types.ts";
import { readCommands, readShareMark } from "./commands.ts";
import { readDtds } from "./dtds.ts";
import { featuresOf } from "./features.ts";
import { readIdentity } from "./identity.ts";
import { readLoops } from "./loop-packs.ts";
import { readLuts } from "./luts.ts";
import { readAudioUnits, readFxPlug } from "./plug-ins.ts";
import { readPresets } from "./presets.ts";
import { LANG_RE, listFonts, readUiLanguage } from "./scripts.ts";
import { readTemplates, type SeenKeys } from "./templates.ts";

export interface FinalCutSources extends ToolDeps {
  /** Null for none. */
  home: string | null;
  /** The Final Cut that the user works in, if absent. */
  appPath?: string;
  /** Libraries whose own templates are read too. */
  libraries?: readonly string[];
  /**
   * Folders to search for Audio Units; the fingerprint walks them too.
   */
  auRoots?: readonly string[];
  loopRoots?: readonly string[];
}
export interface BuildOptions extends FinalCutSources {
  /**
   * The time in milliseconds, which becomes `built_at`.
   */
  now: () => number;
  /** An `.lproj` name, or "auto" for the language that Final Cut runs in. */
  lang?: string;
  /**
   * The running process's own if absent. Captions are offered only for "arm64".
   */
  arch?: string;
  auval?: boolean;
  seen?: readonly SeenKeys[];
  /**
   * Stored in the catalog as given; the build doesn't work it out.
   */
  fingerprint?: string | null;
}
export type BuiltCatalog = { ok: true; catalog: EditorCatalog } | { ok: false; reason: string };

/**
 * Shared with the fingerprint, so both give the same reason.
 */
export const NO_FINAL_CUT = "no Final Cut on this Mac";

/**
 * Finds the app, checks its identity and settles the language, then reads the sections one after
 * another. Only a missing or foreign app, or one without a readable Info.plist, ends in a refusal.
 */
export async function buildFinalCutCatalog(options: BuildOptions): Promise<BuiltCatalog> {
  const { home, libraries, now, arch = process.arch, seen, fingerprint = null } = options;
  const tools: ToolDeps = options.apps ? { apps: options.apps } : {};
  const appPath = options.appPath ?? (await findFinalCut(tools))?.appPath;
  if (!appPath) return { ok: false, reason: NO_FINAL_CUT };
  const identity = await readIdentity(appPath, tools);
  if (!identity.ok) return identity;
  const { bundle, app } = identity;
  // Final Cut is only asked for "auto"; a language named by the caller is taken without a
  // question.
  const asked =
    options.lang === "auto" ? await readUiLanguage(appPath, bundle, tools) : options.lang;
  // An answer that doesn't look like a language name falls back to "en", as does an absent one.
  const lang = asked && LANG_RE.test(asked) ? asked : "en";

  const problems: EditorCatalog["problems"] = [];
  // Only an unanswered "auto" is a problem; a caller that names no language gets English without a
  // note.
  if (options.lang === "auto" && !asked)
    problems.push({ what: "language", why: "the app's language is not known" });
  // The sections write into this same `problems` list, which goes into the catalog at the end.
  const section = sectionReader(problems);
  // The last argument is what the catalog holds if the read fails. With an empty list here,
  // featuresOf later finds no command available.
  const commands = await section("commands", () => readCommands(appPath, lang, tools), []);
  // The fallback has the same shape as a real result, so featuresOf can search its empty versions
  // and voice isolation comes out as unavailable.
  const fcpxml = await section("fcpxml", () => readDtds(appPath), {
    dtd_dir: join(appPath, DTD_DIR),
    versions: [],
    write_default: null,
    dtds: {},
  });
  // Read before the templates, which need it. Null keeps a failed read apart from an empty list of
  // fonts.
  const fonts = await section("fonts", () => listFonts(tools), null);
  const { templates, truncated } = await section(
    "templates",
    () =>
      readTemplates({
        appPath,
        home,
        fonts,
        ...(libraries && { libraries }),
        ...(seen && { seen }),
      }),
    { templates: [], truncated: false },
  );
  // The read itself succeeded here, so the section notes no problem and the cut has to be told
  // separately.
  if (truncated)
    problems.push({
      what: "templates",
      why: "more templates than one read takes; the rest were left out",
    });
  const fxplug = await section("fxplug", () => readFxPlug(tools), []);
  const audioUnits = await section("audio units", () => readAudioUnits(tools, options), []);
  const luts = await section("luts", () => readLuts({ home }), []);
  // Keeps the three lists present, since `share` goes on to map over its own.
  const noPresets = { effects: [], export: [], share: [] };
  const presets = await section("presets", () => readPresets({ home }), noPresets);
  const defaultMark = await section("share mark", () => readShareMark(appPath, lang, tools), null);
  const loops = await section("loops", () => readLoops(options), null);

  const catalog: EditorCatalog = {
    v: CATALOG_V,
    editor: "finalcut",
    bundle,
    app,
    lang,
    arch,
    built_at: new Date(now()).toISOString(),
    commands,
    fcpxml,
    templates,
    plugins: { fxplug, audio_units: audioUnits },
    luts,
    presets: { effects: presets.effects, export: presets.export },
    loops,
    share: {
      destinations: presets.share.map((name) => ({
        name,
        is_default: false,
        custom: true,
        verified: { how: "static" },
      })),
      from: "folder",
      default_mark: defaultMark,
    },
    features: featuresOf(commands, fcpxml, arch, app.version),
    problems,
    fingerprint,
    hash: "",
  };
  // The hash is taken while `hash` is still empty and only then put in, so whoever checks it has
  // to start from the same empty field.
  return { ok: true, catalog: { ...catalog, hash: catalogHash(catalog) } };
}
