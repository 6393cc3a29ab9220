/**
 * NAME     resolve-import: brings an edit into the DaVinci Resolve project that is open, as a new timeline
 * PURPOSE  The card names what Resolve Studio then does by itself, so that its one tap agrees to exactly that.
 * SCOPE    compileResolveImport; the render by Quick Export is a second run, on a card of its own
 * NOTES    Resolve takes no timeline whose name its project has. One that is on the screen is refused here already.
 */
import { dirname } from "node:path/posix";
import { FEATURES, featureStatus } from "#main/editing/resolve/features/index.ts";
import { nameTakenLine, timelineName } from "#main/editing/resolve/names.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { listed } from "#page/lib/common/wording.ts";
import { GO_TO_KEYS, keyPressable } from "./helper-keys.ts";
import { isPlainPath } from "./job-file.ts";
import { commandIn, liveCommand } from "./reach.ts";
import {
  areLabelsSeen,
  comparedName,
  type Compiled,
  type FlowContext,
  type FlowRefusal,
  type FlowRun,
  isSameFile,
  labelOf,
  MAX_STEPS,
  press,
  refuse,
  type,
  wait,
} from "./steps.ts";

/** What comes up after each step, in English. */
export const RESOLVE_LABELS = {
  panel: "Cancel",
  go: "Go to the folder",
  load: "Automatically import source clips",
} as const;
export const QUICK_LABELS = { quick: "H.264 Master", save: "Save As" } as const;
/** In Quick Export's dialog while the preset last used is that of a video site, where Return could publish the movie. */
const UPLOAD_LABEL = "Upload";

/** For a file panel to select the file, or to open the folder. */
const GO_SETTLE_MS = 1000;
const TIMELINE_FILE_RE = /\.(?:fcpxml|xml)$/i;
/** Folders that an app keeps as one file. */
const PACKAGE_RE = /\.(?:fcpbundle|fcpxmld|drp|dra|prproj|imovielibrary|photoslibrary|app)$/i;
const QUICK_MOVIE_EXT = [".mov", ".mp4"] as const;
const PRECONDITIONS = ["frontmost-resolve", "project-open", "no-sheet", "input-idle"];

export function compileResolveImport(args: UnknownRecord, ctx: FlowContext): Compiled {
  const file = comparedName(args["file"]);
  if (!isPlainPath(file) || !TIMELINE_FILE_RE.test(file)) return refuse("bad-file");
  if (
    dirname(file)
      .split("/")
      .some((part) => PACKAGE_RE.test(part))
  )
    return refuse("inside-package");
  const timeline = timelineName(args["timeline"]);
  if (timeline === null) return refuse("bad-timeline");
  const isShown = textsIn(ctx.scene).some((name) => comparedName(name) === timeline);
  if (ctx.isLater && !isShown) return refuse("timeline-not-open");
  const isTaken = (ctx.existing ?? []).some((name) => comparedName(name) === timeline);
  if (isTaken || (isShown && !ctx.isLater)) return refuse("name-taken", nameTakenLine(timeline));
  const given = isRecord(ctx.command) ? ctx.command : commandIn(ctx, "ImportTimeline");
  const command = liveCommand(given);
  const isForeign = isRecord(ctx.catalog) && ctx.catalog["lang"] === "other";
  if (!command) return refuse(isForeign ? "language" : "command-unverified");
  const { keys, menu } = command;
  if (!keys) return refuse("no-key");
  if (!keyPressable(keys, ctx.caps)) return refuse("key-unpressable");
  const label = (name: keyof typeof RESOLVE_LABELS) => labelOf(ctx, name, RESOLVE_LABELS[name]);
  const steps = [
    press(keys, `Choose ${menu.join(" > ")}`, label("panel")),
    press(GO_TO_KEYS, "Go to a folder", label("go")),
    type(file, "The edit's file in its folder"),
    press("return", "Go to that file"),
    wait(GO_SETTLE_MS, "Let the panel select it"),
    press("return", "Open it", label("load")),
    press("return", "Bring it in as a new timeline"),
  ];
  if (steps.length > MAX_STEPS) return refuse("too-long");

  const features = scriptedFeatures(args["then"], ctx);
  const render = args["render"] === "auto" ? renderPlan(file, timeline, ctx) : null;
  const finish = [...features, ...(render?.renderBy === "scripting" ? ["render"] : [])];
  const names = finish.map((feature) => FEATURES.get(feature)?.name ?? feature);
  const then = names.length > 0 ? `, then Resolve Studio does: ${listed(names)}` : "";
  const task = `Bring "${timeline}" into DaVinci Resolve as a new timeline${then}`;
  const { quickExport, ...renderFields } = render ?? {};
  return {
    ok: true,
    recipe: "resolve.import-timeline",
    route: "own-key",
    task,
    steps,
    ...(quickExport && { runs: [{ task, steps }, quickExport] }),
    ...renderFields,
    post: "renderVerified",
    expect: { file, timeline, ...(finish.length > 0 && { finish }) },
    labels: areLabelsSeen(ctx),
    preconditions: PRECONDITIONS,
  };
}

/** All that the screen says of Resolve's project. */
function textsIn(scene: unknown): unknown[] {
  const targets = isRecord(scene) ? scene["targets"] : null;
  return (Array.isArray(targets) ? targets : [])
    .filter(isRecord)
    .flatMap(({ label, value }) => [label, value]);
}

/** Of the features that were asked for, those that Resolve's scripting may run here. */
function scriptedFeatures(then: unknown, { catalog }: FlowContext): string[] {
  const asked = (Array.isArray(then) ? then : []).filter((one) => typeof one === "string");
  return [...new Set(asked)].filter((feature) => {
    const status = feature === "render" ? null : featureStatus(catalog, feature);
    return status?.ok === true && status.via === "scripting";
  });
}

interface RenderPlan {
  renderBy: "scripting" | "quick-export" | null;
  renderWhy?: string;
  quickExport?: FlowRun;
}

function renderPlan(file: string, timeline: string, ctx: FlowContext): RenderPlan {
  const status = featureStatus(ctx.catalog, "render");
  if (status.ok && status.via === "scripting") return { renderBy: "scripting" };
  const quick = quickExportRun(file, timeline, ctx);
  return quick.ok
    ? { renderBy: "quick-export", quickExport: quick.run }
    : { renderBy: null, renderWhy: quick.why };
}

/** Renders the timeline that is in front, under the name that the save panel proposes. */
export function quickExportRun(
  file: string,
  timeline: string,
  ctx: FlowContext,
): { ok: true; run: FlowRun } | FlowRefusal {
  const command = liveCommand(commandIn(ctx, "QuickExport"));
  if (!command?.keys) return refuse("no-quick-export-key");
  const { keys, menu } = command;
  if (!keyPressable(keys, ctx.caps)) return refuse("key-unpressable");
  // The panel would ask whether to replace it, and a Return would say yes.
  const isThere = (ctx.existing ?? []).some((entry) =>
    QUICK_MOVIE_EXT.some((extension) => isSameFile(entry, `${timeline}${extension}`)),
  );
  if (isThere) return refuse("movie-there");
  const steps = [
    press(keys, `Choose ${menu.join(" > ")}`, labelOf(ctx, "quick", QUICK_LABELS.quick)),
    {
      ...press(
        "return",
        "Export with the preset last used",
        labelOf(ctx, "save", QUICK_LABELS.save),
      ),
      unless: UPLOAD_LABEL,
    },
    press(GO_TO_KEYS, "Go to a folder", labelOf(ctx, "go", RESOLVE_LABELS.go)),
    type(dirname(file), "The edit's folder"),
    press("return", "Go to that folder"),
    wait(GO_SETTLE_MS, "Let the panel open it"),
    press("return", "Save the movie there under the timeline's name"),
  ];
  if (steps.length > MAX_STEPS) return refuse("too-long");
  const task = `Render "${timeline}" by Quick Export into the edit's folder`;
  return { ok: true, run: { task, steps, optional: true } };
}
