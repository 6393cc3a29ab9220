/**
 * NAME     premiere-reach: what every keyboard plan inside Premiere Pro begins with
 * PURPOSE  A command is pressed only as this Premiere's own menus show it, on the sequence that is open.
 */
import { isAbsolute, normalize } from "node:path/posix";
import type { MenuScene } from "#main/editing/catalog/live-menus.ts";
import {
  importCommand,
  menuCommand,
  NOT_INSTALLED_LINE,
  RECIPE_LANGS,
} from "#main/editing/catalog/premiere/index.ts";
import type { CatalogCommand } from "#main/editing/catalog/record/index.ts";
import type { MenuPath } from "#main/editing/premiere/features.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { liveCommand, reach } from "./reach.ts";
import {
  checkPlanShape,
  CTRL_RE,
  type FlowContext,
  type FlowRefusal,
  type FlowStep,
  labelOf,
  MAX_DIR,
  refuse,
} from "./steps.ts";

export const PREMIERE_PRE: readonly string[] = [
  "frontmost-premiere",
  "project-in-timeline",
  "no-sheet",
  "input-idle",
];
const PACKAGE = /\.(?:app|bundle|fcpbundle|prproj|photoslibrary|imovielibrary)(?:\/|$)/i;
const PROGRAM = /^Program: (?!\(no sequences\))(.+)$/;

export const plainLabel = (text: unknown): string =>
  (typeof text === "string" ? text : "").normalize("NFC").replace(/\s+/g, " ").trim();

export const premiereCatalog = ({ catalog }: FlowContext): UnknownRecord =>
  isRecord(catalog) ? catalog : {};

function installOf(catalog: unknown) {
  const { installed, bundle } = isRecord(catalog) ? catalog : {};
  return { installed: installed === true, bundle: typeof bundle === "string" ? bundle : null };
}

function menuScene(scene: unknown): MenuScene | null {
  const { app, menus } = isRecord(scene) ? scene : {};
  if (typeof app !== "string" || !Array.isArray(menus)) return null;
  return {
    app,
    menus: menus.filter(isRecord).map(({ path, shortcut, enabled }) => ({
      path: typeof path === "string" ? path : "",
      shortcut: typeof shortcut === "string" ? shortcut : "",
      enabled: enabled !== false,
    })),
  };
}

/** File > Import, as the menus show it now. */
export const liveImport = ({ catalog, scene, now = 0 }: FlowContext): CatalogCommand | null =>
  importCommand(installOf(catalog), menuScene(scene), { now });

/** The one menu item with one of these paths. */
export const liveItem = (
  { catalog, scene, now = 0 }: FlowContext,
  paths: readonly MenuPath[],
  id: string,
): CatalogCommand | null => menuCommand(installOf(catalog), menuScene(scene), paths, { id, now });

/** Returns the refusal that every plan for Premiere Pro begins with, or null. */
export function premiereReady(ctx: FlowContext): FlowRefusal | null {
  const { editor, installed, lang, bundle } = premiereCatalog(ctx);
  if (editor !== "premiere" || installed !== true) {
    return refuse("not-installed", NOT_INSTALLED_LINE);
  }
  const menus = menusShown(ctx.scene);
  const isForeign = menus.size > 2 && !menus.has("File");
  if (typeof lang !== "string" || !RECIPE_LANGS.has(lang) || isForeign) {
    return refuse("language", "I can only run Premiere Pro's steps in English for now.");
  }
  // A menu that was not read is not one without the command. Premiere Pro shows its menus late while it starts.
  const isUp = isRecord(ctx.scene) && ctx.scene["app"] === bundle && menus.has("File");
  return isUp ? null : notInFront();
}

export const notInFront = () =>
  refuse("not-frontmost", "Premiere Pro needs to be the app in front.");

/** The titles in the menu bar. */
function menusShown(scene: unknown): ReadonlySet<string | undefined> {
  const menus = isRecord(scene) && Array.isArray(scene["menus"]) ? scene["menus"] : [];
  const paths = menus.flatMap((item) =>
    isRecord(item) && typeof item["path"] === "string" ? [item["path"]] : [],
  );
  return new Set(paths.map((path) => path.split(" > ")[0]));
}

export function premiereReach(
  command: CatalogCommand,
  ctx: FlowContext,
  { name, lands }: { name: string; lands?: string },
): ReturnType<typeof reach> {
  const live = liveCommand(command);
  if (!live) return null;
  const words = `Premiere Pro: ${name} (${live.menu.join(" > ")})`;
  return reach(live, ctx, { words, ...(lands && { lands }) });
}

/** What shows once a command has landed. */
export function premiereLabels(ctx: FlowContext): { exportMode: string; save: string; go: string } {
  return {
    exportMode: labelOf(ctx, "exportMode", "Location"),
    save: labelOf(ctx, "save", "Save As"),
    go: labelOf(ctx, "go", "Go to the folder"),
  };
}

/** Returns null for steps that the runner can take. Every chord among them was chosen by its compiler. */
export function checkPremierePlan(steps: readonly FlowStep[], wrong: string): FlowRefusal | null {
  const chords = new Set(steps.flatMap((step) => (step.verb === "press" ? [step.keys] : [])));
  const shape = checkPlanShape(steps, chords);
  return shape.ok ? null : refuse("bad-plan", `${wrong}: ${shape.why}.`);
}

/** An absolute folder, in its plain form, that is no package of another app. */
export function isOpenFolder(dir: unknown): dir is string {
  return (
    typeof dir === "string" &&
    isAbsolute(dir) &&
    dir.length <= MAX_DIR &&
    !CTRL_RE.test(dir) &&
    normalize(dir) === dir &&
    !PACKAGE.test(dir)
  );
}

export function labelsIn(scene: unknown): string[] {
  const targets = isRecord(scene) && Array.isArray(scene["targets"]) ? scene["targets"] : [];
  return targets.flatMap((target) =>
    isRecord(target) ? plainLabel(target["label"] || target["value"]) || [] : [],
  );
}

/**
 * The sequence that commands and exports work on. The Program monitor names it; the Project panel lists
 * every sequence, and so proves nothing. Null when none or more than one is named.
 */
export function openSequence(scene: unknown): string | null {
  const named = new Set(labelsIn(scene).flatMap((label) => PROGRAM.exec(label)?.[1] ?? []));
  const [name] = named;
  return name !== undefined && named.size === 1 ? name : null;
}
