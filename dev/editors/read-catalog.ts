/**
 * NAME     read-catalog: prints what the app reads of Final Cut Pro, Premiere Pro and DaVinci Resolve
 * SCOPE    `node dist/dev/editors/read-catalog.js [--here] [--json]`, after a build. Without --here it reads small
 *          installs of its own making, and with it those of this Mac.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { buildFinalCutCatalog } from "#main/editing/catalog/final-cut/index.ts";
import { premiereDigest } from "#main/editing/catalog/premiere/digest.ts";
import { premiereFingerprint } from "#main/editing/catalog/premiere/fingerprint.ts";
import { buildPremiereCatalog, premiereStatus } from "#main/editing/catalog/premiere/index.ts";
import { digest, type EditorCatalog } from "#main/editing/catalog/record/index.ts";
import { digestResolve } from "#main/editing/catalog/resolve/digest.ts";
import { resolveFingerprint } from "#main/editing/catalog/resolve/fingerprint.ts";
import { buildResolveCatalog, resolveStatus } from "#main/editing/catalog/resolve/index.ts";
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { isRecord } from "#main/shared/values.ts";
import { createFinalCutFiles } from "./final-cut-files.ts";
import { createFinalCut } from "./final-cut.ts";
import { writePremiere, writePremiereTemplates } from "./installs/premiere.ts";
import { resolvePath, writeResolve, writeResolveTemplates } from "./installs/resolve.ts";

/**
 * An unknown option throws here, before the temporary folder is made, so nothing is left behind.
 */
const { values } = parseArgs({ options: { here: { type: "boolean" }, json: { type: "boolean" } } });
/**
 * Made with `--here` too, though nothing is written to it then. The `finally` below removes it in
 * both cases.
 */
const folder = mkdtempSync(join(tmpdir(), "ottervale-catalog-"));
const now = () => Date.now();

try {
  const { finalCut, folders, resolve } = values.here ? ofThisMac() : writeInstalls();

  // The editors are read one after the other, so the lines of each stay together. When Final Cut
  // Pro or Premiere Pro can't be read, the reason is printed in place of the catalog, the digest
  // is left out, and the next editor still gets its turn.
  const built = await buildFinalCutCatalog({ ...finalCut, now });
  print("Final Cut Pro", built.ok ? built.catalog : built.reason);
  if (built.ok) tell("Digest", digest(built.catalog, {}));

  const premiere = await buildPremiereCatalog({ ...folders, now });
  print(premiereStatus(premiere).line, premiere.ok ? premiere.catalog : premiere.reason);
  if (premiere.ok) tell("Digest", premiereDigest(premiere.catalog, {}, { now: now() }));
  tell("Fingerprint", await premiereFingerprint(folders));

  const { catalog } = await buildResolveCatalog({ ...folders, ...resolve, now });
  print(resolveStatus(catalog).line, catalog);
  tell("Digest", digestResolve(catalog));
  tell("Fingerprint", await resolveFingerprint({ ...folders, ...resolve }));
} finally {
  // Also runs when a catalog throws, so the made installs don't pile up in the temporary folder.
  rmSync(folder, { recursive: true, force: true });
}

/**
 * The empty objects name no folder and no app, which leaves those choices to the catalogs. Only
 * the home folder is given.
 */
function ofThisMac() {
  return { finalCut: { home: homedir() }, folders: {}, resolve: {} };
}

/**
 * The three editors share one home, the one that `createFinalCutFiles` returns, so the templates
 * of Premiere Pro and DaVinci Resolve are written there. Their apps go under a root of their own,
 * "Mac", which has to be passed on along with that home.
 */
function writeInstalls() {
  const { home, auRoots, apps } = createFinalCutFiles(folder);
  const installed = createFinalCut(folder);
  const loopRoots = [`${home}/Library/Audio/Apple Loops`];
  const root = join(folder, "Mac");
  writePremiere(root);
  writePremiereTemplates(home);
  writeResolve(root);
  writeResolveTemplates(home);
  return {
    finalCut: {
      home,
      auRoots,
      loopRoots,
      appPath: installed.appPath,
      apps: {
        tool: (name: string, ...rest) => apps.tool(name, ...rest),
        script: (lang, ...rest) => installed.apps.script(lang, ...rest),
      } satisfies ToolDeps["apps"],
    },
    folders: { root, home },
    resolve: { appPath: resolvePath(root) },
  };
}

/**
 * A string is the reason why there is no catalog. It is printed as it is, and so is the catalog
 * with `--json`. The summary below stops at 20 commands and 40 templates, while plug-ins, LUTs and
 * problems are listed in full.
 */
function print(title: string, catalog: EditorCatalog | string): void {
  console.log(`\n${title}\n${"-".repeat(title.length)}`);
  if (typeof catalog === "string" || values.json) return console.log(catalog);
  const { templates, plugins, luts = [], commands, api, problems, app, bundle } = catalog;
  console.log(bundle, app?.version ?? "", app?.path ?? "");
  for (const { id, menu, keys } of commands.slice(0, 20))
    console.log("Command:", id, menu?.join(" > ") ?? "", keys ?? "no key");
  for (const { kind, name, source, controls } of templates.slice(0, 40))
    console.log(
      "Template:",
      `${kind}, ${source}:`,
      name,
      controls.map((one) => one.name),
    );
  for (const [kind, list] of Object.entries(plugins)) console.log("Plug-ins:", kind, namesIn(list));
  console.log("LUTs:", namesIn(luts));
  for (const { name, methods } of api?.classes ?? [])
    console.log("Scripting:", name, methods.map((one) => one.name).join(", "));
  for (const problem of problems) console.log("Problem:", problem);
}

/**
 * The size is counted in bytes of UTF-8 JSON, so an "é" counts as two. A record over 400 bytes is
 * told by its size alone, while a fingerprint that is plain text is printed whole.
 */
function tell(what: string, value: unknown): void {
  const bytes = Buffer.byteLength(JSON.stringify(value));
  console.log(`${what}:`, isRecord(value) && bytes > 400 ? `${bytes} bytes` : value);
}

/**
 * Takes lists of unknown shape: what is not an array gives an empty list, and entries that are not
 * records are skipped.
 */
function namesIn(list: unknown): unknown[] {
  return (Array.isArray(list) ? list : []).filter(isRecord).map(({ name }) => name);
}
