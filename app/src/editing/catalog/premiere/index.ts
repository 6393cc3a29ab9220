/**
 * NAME     premiere: reads what an installed Premiere Pro offers into one catalog
 * SCOPE    buildPremiereCatalog. It launches nothing and writes nothing.
 * NOTES    Its commands and their keys come only from the live menus. A source that can't be read leaves a
 *          problem, never a failed build.
 */
import { catalogHash } from "../record/digest.ts";
import { CATALOG_V, type EditorCatalog, type PanelList } from "../record/types.ts";
import { findPremiere } from "./installs.ts";
import type { PremiereSources } from "./places.ts";
import { readPlugIns } from "./plug-ins.ts";
import { type BuiltPremiere, NOT_INSTALLED_LINE, UNREADABLE_LINE } from "./status.ts";
import { LOCALE_RE } from "./template-definition.ts";
import { readTemplates } from "./templates.ts";

export { findPremiere } from "./installs.ts";
export { importCommand, menuCommand } from "./live-commands.ts";
export { NOT_INSTALLED_LINE, premiereStatus } from "./status.ts";

/** The catalog languages whose menus the keyboard plans know. */
export const RECIPE_LANGS: ReadonlySet<string> = new Set(["en"]);
/** A panel of our own inside Premiere Pro could place what the catalog lists. There is none yet. */
const UXP_PANEL = {
  state: "not-built",
  will: ["list effects and transitions", "place templates", "set a template's controls"],
} as const;

export async function buildPremiereCatalog({
  now,
  bundle,
  lang,
  fingerprint = null,
  ...sources
}: PremiereSources & {
  now: () => number;
  /** The install to read. The newest release, if absent. */
  bundle?: string;
  lang?: string;
  fingerprint?: string | null;
}): Promise<BuiltPremiere> {
  const { installs, unreadable } = await findPremiere(sources);
  const install = installs.find((one) => one.bundle === bundle) ?? installs[0];
  if (!install)
    return unreadable.length > 0
      ? { ok: false, installed: null, reason: "unreadable", line: UNREADABLE_LINE }
      : { ok: false, installed: false, reason: "not-installed", line: NOT_INSTALLED_LINE };

  const { app } = install;
  const language = lang && LOCALE_RE.test(lang) ? (lang.split(/[_-]/)[0] ?? "en") : "en";
  const read = { appPath: app.path, lang: language.toLowerCase() };
  const { home } = sources;
  const templates = await readTemplates({ ...read, ...(home !== undefined && { home }) });
  const plugIns = await readPlugIns(sources);
  const needsPanel = (): PanelList => ({ from: "panel", state: "needs-panel", items: [] });

  const catalog: EditorCatalog = {
    v: CATALOG_V,
    editor: "premiere",
    installed: true,
    bundle: install.bundle,
    app,
    lang: read.lang,
    installs: installs.map((one) => ({
      bundle: one.bundle,
      path: one.app.path,
      version: one.app.version,
      beta: one.app.beta,
    })),
    built_at: new Date(now()).toISOString(),
    commands: [],
    templates: templates.templates,
    plugins: { mediacore: plugIns.plugIns },
    effects: needsPanel(),
    transitions: needsPanel(),
    panel: { state: UXP_PANEL.state, will: [...UXP_PANEL.will] },
    delivery: {
      project: app.declared_types.includes("otio") ? ["xmeml", "otio"] : ["xmeml"],
      captions: ["srt"],
      via: "operator-import",
      new_sequence_only: true,
    },
    problems: [
      ...templates.problems,
      ...(templates.truncated ? [leftOut("templates")] : []),
      ...plugIns.problems,
      ...(plugIns.truncated ? [leftOut("plug-ins")] : []),
    ],
    fingerprint,
    hash: "",
  };
  return { ok: true, catalog: { ...catalog, hash: catalogHash(catalog) } };
}

function leftOut(what: "templates" | "plug-ins"): EditorCatalog["problems"][number] {
  return { what, why: `more ${what} than one read takes; the rest were left out` };
}
