/**
 * NAME     features: what this computer's DaVinci Resolve does for an edit after the import, and who does the rest
 * PURPOSE  The card names exactly what will run. What can't run is named as not done, never dropped.
 * SCOPE    featureStatus, resolveAsks, planFinish and finishLine. All are pure, and none throws.
 */
import { PROVEN_BY, resolveCall } from "#main/editing/gates/operator/resolve-call.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { listed } from "#page/lib/common/wording.ts";
import { ASK_HINTS, FEATURES, NO_ASK_RE, ORDER, WHY_LINES } from "./table.ts";

export { FEATURES, ORDER } from "./table.ts";

/**
 * When `ok` is false, `line` is the short reason shown after the feature's name, and `method` is
 * the scripting call that was refused, if it came to that.
 */
export type FeatureStatus =
  /** `by`: how a LUT is set. */
  | { ok: true; via: "scripting"; by?: "graph" | "item" }
  | { ok: true; via: "recipe"; recipe: string }
  | { ok: false; why: string; line: string; method?: string };

const refuse = (why: string, line: string, method?: string): FeatureStatus => ({
  ok: false,
  why,
  line,
  ...(method !== undefined && { method }),
});

/**
 * The table is asked before the catalog, so `retouch` is "not-scriptable" even where Resolve isn't
 * installed. After that come the install, the scripting calls, the other way to set a LUT, and
 * last the keyboard recipe.
 */
export function featureStatus(given: unknown, feature: unknown): FeatureStatus {
  const row = typeof feature === "string" ? FEATURES.get(feature) : undefined;
  if (!row) return refuse("unknown", "not something Resolve does here");
  if (row.why !== undefined) return refuse("not-scriptable", row.why);
  // Anything that isn't a record becomes an empty catalog, which the next check refuses as not
  // installed.
  const catalog = isRecord(given) ? given : {};
  if (catalog["installed"] !== true || catalog["editor"] !== "resolve") {
    return refuse("not-installed", lineOf("not-installed"));
  }
  const refused = firstRefused(catalog, row.calls);
  if (!refused) return { ok: true, via: "scripting", ...(row.lut && { by: "graph" }) };
  // The second way is tried only when the API lacks a call of the first. If it documents
  // `TimelineItem.SetLUT` but not the node graph, the grade passes with `by: "item"`. Other
  // refusals go on to the recipe.
  if (refused.why === "not-in-api" && row.alt && !firstRefused(catalog, row.alt)) {
    return { ok: true, via: "scripting", by: "item" };
  }
  // A recipe stands in whatever the reason for the refusal, so `render` in the free edition
  // becomes "recipe" once Quick Export has been seen with a key.
  if (row.recipe !== undefined && isQuickExportSeen(catalog)) {
    return { ok: true, via: "recipe", recipe: row.recipe };
  }
  return refuse(refused.why, lineOf(refused.why), refused.method);
}

const lineOf = (why: string): string => WHY_LINES.get(why) ?? "this Resolve can't take it";

/**
 * Stops at the first refused call, so the order of `calls` decides which reason and method are
 * reported. Null means that none was refused.
 */
function firstRefused(
  { features, edition, api }: UnknownRecord,
  calls: readonly string[],
): { why: string; method: string } | null {
  const ruling = isRecord(features) ? features["owner_ruling"] : null;
  for (const method of calls) {
    // `installed` can be fixed at true because featureStatus has already turned away a catalog
    // without Resolve.
    const answer = resolveCall({ method, ruling, installed: true, edition, api });
    if (!answer.ok) return { why: answer.why, method };
  }
  return null;
}

/**
 * The command must have been read from the menus and have a key to press. A missing `enabled`
 * passes; only an explicit false rules it out.
 */
function isQuickExportSeen({ commands }: UnknownRecord): boolean {
  return (Array.isArray(commands) ? commands : [])
    .filter(isRecord)
    .some(
      ({ id, keys, enabled, verified }) =>
        id === "QuickExport" &&
        enabled !== false &&
        isRecord(verified) &&
        verified["how"] === "ax-menu" &&
        typeof keys === "string" &&
        keys !== "",
    );
}

/** The tools of Resolve's that the words name. */
export function resolveAsks(words: unknown): string[] {
  // The patterns are in lower case with straight apostrophes, so the words are brought to that
  // form first.
  const said = (typeof words === "string" ? words : "").toLowerCase().replace(/[‘’]/g, "'");
  const isAsked = (pattern: RegExp): boolean => {
    // The first mention of a tool decides for it.
    const at = said.search(pattern);
    // Looks for a refusal in the 32 characters before the mention. In "don't use smart reframe"
    // the mention is at 10, so "don't use " is tested and cancels it. Without Math.max the start
    // would be -22, which slice counts from the end of the text.
    return at >= 0 && !NO_ASK_RE.test(said.slice(Math.max(0, at - 32), at));
  };
  return ASK_HINTS.filter(([, pattern]) => isAsked(pattern)).map(([feature]) => feature);
}

export interface FinishPlan {
  features: string[];
  /** What the grade is called on the card. */
  gradeName: string | null;
}

const GRADES: ReadonlySet<unknown> = new Set(["correct", "warm", "cool", "lut", "reference"]);
const COLOUR_REFERENCES: ReadonlySet<unknown> = new Set(["style", "colour"]);

/** What an edit asks of Resolve after its import. `options`: those of the request. */
export function planFinish(request: unknown): FinishPlan {
  const { options: given, words } = isRecord(request) ? request : {};
  const options = isRecord(given) ? given : {};
  const { grade, reference } = options;
  const isCaptionsOnly = options["captionsOnly"] === true;
  // Captions alone drop the grade and the tools named in words, but not the look, the touch-up or
  // voice isolation, which have options of their own.
  const isGraded = !isCaptionsOnly && (GRADES.has(grade) || COLOUR_REFERENCES.has(reference));
  const wanted = new Set(["render", ...(isCaptionsOnly ? [] : resolveAsks(words))]);
  if (isGraded) wanted.add("grade");
  if (options["look"]) wanted.add("look");
  if (options["retouch"]) wanted.add("retouch");
  if (options["isolate"] === true) wanted.add("voice-isolation");
  // The order comes from this list, not from the set. The two features outside ORDER are added so
  // that finishLine can name them as blocked.
  return {
    features: [...ORDER, "magic-mask", "retouch"].filter((feature) => wanted.has(feature)),
    gradeName: isGraded ? gradeNameOf(grade, reference) : null,
  };
}

/**
 * A grade of its own outranks a reference: `warm` with a `style` reference is still called the
 * colour grade.
 */
function gradeNameOf(grade: unknown, reference: unknown): string | null {
  if (grade === "reference" || (!grade && reference)) return "a video to match's colour";
  return grade === "lut" ? "your LUT" : (FEATURES.get("grade")?.name ?? null);
}

export interface FinishWords {
  /** For the plan card. */
  line: string | null;
  blocked: { kind: string; ask: string; why: string }[];
  /** Those that will run, but for the render. */
  runs: string[];
  studio: "yes" | "no" | "unknown";
  /** `maybe`: by scripting, if this turns out to be Resolve Studio. */
  renderBy: "scripting" | "recipe" | "maybe" | "you";
}

/**
 * Sorts the plan's features into those that will run, those that depend on the edition and those
 * that are blocked, then writes a sentence for each group that isn't empty. A plan or catalog of
 * the wrong shape is read as empty.
 */
export function finishLine(plan: unknown, catalog: unknown): FinishWords {
  const { features, gradeName } = isRecord(plan) ? plan : {};
  const sure: string[] = [];
  const ifStudio: string[] = [];
  const runs: string[] = [];
  const blocked: FinishWords["blocked"] = [];
  let renderBy: FinishWords["renderBy"] = "you";
  let isLutWaiting = false;
  for (const id of Array.isArray(features) ? features : []) {
    const row = FEATURES.get(id);
    if (!row) continue;
    const status = featureStatus(catalog, id);
    const isUnconfirmed = !status.ok && status.why === "edition-unconfirmed";
    // The render sets `renderBy` and skips the lists. When it can't be done it falls to "you" and
    // isn't reported as blocked.
    if (id === "render") {
      renderBy = status.ok ? status.via : isUnconfirmed ? "maybe" : "you";
      continue;
    }
    const name = id === "grade" && typeof gradeName === "string" ? gradeName : row.name;
    if (status.ok) {
      sure.push(name);
      runs.push(id);
    } else if (isUnconfirmed) {
      ifStudio.push(name);
      isLutWaiting ||= row.lut === true;
    } else {
      const why = `${status.line}${row.lut ? "; its LUT is in the edit's folder" : ""}`;
      blocked.push({ kind: `resolve-${id}`, ask: name, why });
    }
  }
  // Added after the loop so that the render closes its list.
  if (renderBy === "scripting") sure.push("the render");
  if (renderBy === "maybe") ifStudio.push("the render");
  // With a LUT and the render both unconfirmed, this gives " (else the LUT waits in the folder;
  // you render)".
  const otherwise = [
    isLutWaiting && "the LUT waits in the folder",
    renderBy === "maybe" && "you render",
  ].filter((part) => part !== false);
  const tail = otherwise.length > 0 ? ` (else ${otherwise.join("; ")})` : "";
  const sentences = [
    sure.length > 0 && `Then Resolve Studio does: ${listed(sure)}.`,
    ifStudio.length > 0 && `If it's Resolve Studio, it then does: ${listed(ifStudio)}${tail}.`,
    renderBy === "recipe" && "Quick Export steps you approve render it.",
  ].filter((sentence) => sentence !== false);
  return {
    line: sentences.join(" ") || null,
    blocked,
    runs,
    studio: studioOf(catalog),
    renderBy,
  };
}

/**
 * The edition counts only if its source is the one the gate accepts as proof; a value of "studio"
 * from elsewhere stays "unknown".
 */
function studioOf(catalog: unknown): FinishWords["studio"] {
  const edition = isRecord(catalog) ? catalog["edition"] : null;
  const { value, source } = isRecord(edition) ? edition : {};
  if (source !== PROVEN_BY) return "unknown";
  return value === "studio" ? "yes" : value === "free" ? "no" : "unknown";
}
