/**
 * NAME     compile: the keyboard plan that runs one of Final Cut's own features
 * PURPOSE  It presses, types and waits. What needs a click is the user's, and the card says so.
 */
import {
  type FlowContext,
  type FlowRefusal,
  type FlowStep,
  type OperatorPlan,
} from "#main/editing/operator-flows/index.ts";
import { reach } from "#main/editing/operator-flows/reach.ts";
import { CTRL_RE, labelOf, MAX_STEPS, press, refuse } from "#main/editing/operator-flows/steps.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { commandOf, commandRoute, refusal, type Refused } from "./offerable.ts";
import { type NativeRecipe, RECIPES } from "./table.ts";

/** The plan selects what it works on itself. */
const OPERATOR_PRECONDITIONS = [
  "frontmost-final-cut",
  "project-in-timeline",
  "no-sheet",
  "input-idle",
] as const;
const MAX_PROJECT = 120;

/**
 * forOperator reads selection to decide whether a select-all step must still be added, and appends
 * user to the task as the part left to a person.
 */
export interface NativePlan extends OperatorPlan {
  effect: string;
  selection: NativeRecipe["selection"];
  user: string | null;
  disclosure: UnknownRecord;
}

/**
 * Turns a recipe into steps, or returns the first reason why it can't. The steps run in a fixed
 * order: select all if the recipe works on the timeline, then the route to the command, then
 * Return if the recipe asks for confirmation. For other selections nothing is selected here, and
 * the plan states the needed selection as a precondition instead.
 */
export function compile(
  recipe: string,
  args: { lang?: string | null; project?: unknown },
  ctx: FlowContext & { now: number },
): NativePlan | FlowRefusal {
  const row = RECIPES.get(recipe);
  const why = refusal(recipe, ctx.catalog, {
    caps: ctx.caps,
    now: ctx.now,
    lang: args.lang ?? null,
  });
  if (!row || why) return refuse(why ?? "unknown-recipe");
  const { name, command, selection, user, effect, what } = row;
  // The route is needed beyond the steps: its menu path goes into the wording and the disclosure,
  // and its keys are disclosed only when the command has a shortcut of its own.
  const route = commandRoute(commandOf(ctx.catalog, command), { caps: ctx.caps, now: ctx.now });
  if (!route.ok) return refuse(route.why);
  const where = route.menu.join(" > ");
  const lands = labelOf(ctx, recipe, row.lands ?? "");
  const reached = reach({ menu: route.menu, search: route.search ?? "", keys: route.keys }, ctx, {
    words: `Final Cut: ${name} (${where})`,
    ...(lands && { lands }),
  });
  if (!reached) return refuse("no-route");
  const steps = [...reached.steps, ...(row.confirm ? [press("return", `Start ${name}`)] : [])];
  if (selection === "timeline") {
    const first = selectAll(ctx);
    if (!first) return refuse("select-all-unverified");
    // Goes to the front, because the command would otherwise run on whatever happened to be
    // selected.
    steps.unshift(first);
  }
  // Checked after the optional steps are in, so that select-all and Return count towards the
  // limit.
  if (steps.length > MAX_STEPS) return refuse("too-long");
  const project = projectOf(args.project);
  const whole = project ? `the whole of "${project}"` : "the whole timeline";
  return {
    ok: true,
    recipe,
    route: reached.route,
    task: `Run Final Cut's own ${name} on ${selection === "timeline" ? whole : "the selected clip"}`,
    steps,
    post: "readbackDiff",
    expect: {},
    effect,
    selection,
    user,
    disclosure: {
      native: true,
      editor: "Final Cut Pro",
      name,
      command,
      what,
      menu: where,
      keys: route.route === "own-key" ? route.keys : null,
      user,
    },
    preconditions: [
      "frontmost-final-cut",
      "no-sheet",
      "input-idle",
      selection === "timeline" ? "timeline-focused" : `selection:${selection}`,
    ],
  };
}

/** The screen read tells no selection, so the Operator's plan makes one. */
export function forOperator(
  recipe: string,
  args: { lang?: string | null; project?: unknown },
  ctx: FlowContext & { now: number },
): NativePlan | FlowRefusal {
  // A refusal is passed on unchanged. A successful plan for the timeline already starts with
  // select-all, so the step is added below only for the other selections and does not appear
  // twice.
  const plan = compile(recipe, args, ctx);
  if (!plan.ok) return plan;
  // Copies the steps, so that the compiled plan keeps its own list.
  const steps = [...plan.steps];
  if (plan.selection !== "timeline") {
    const first = selectAll(ctx);
    if (!first) return refuse("select-all-unverified");
    steps.unshift(first);
  }
  // The limit is tested again because of the added step: a plan with exactly MAX_STEPS passes
  // compile and is refused here if it grew by one.
  if (steps.length > MAX_STEPS) return refuse("too-long");
  return {
    ...plan,
    steps,
    task: plan.user ? `${plan.task}. Then you: ${plan.user}` : plan.task,
    expect: { project: projectOf(args.project), effect: plan.effect },
    preconditions: [...OPERATOR_PRECONDITIONS],
  };
}

/**
 * Accepts only a direct shortcut. If SelectAll can be reached just through a menu or a search, the
 * result is null and both callers refuse the plan.
 */
function selectAll(ctx: FlowContext & { now: number }): FlowStep | null {
  const route = commandRoute(commandOf(ctx.catalog, "SelectAll"), { caps: ctx.caps, now: ctx.now });
  return route.ok && route.route === "own-key" && route.keys
    ? press(route.keys, "Select everything in the timeline")
    : null;
}

/**
 * The name ends up inside quotes in the task text, so one that is blank or matches CTRL_RE is
 * dropped whole and the task speaks of the whole timeline. Trimming comes before the cut, so outer
 * spaces don't use up the 120 characters.
 */
function projectOf(project: unknown): string | null {
  if (typeof project !== "string" || !project.trim() || CTRL_RE.test(project)) return null;
  return project.normalize("NFC").trim().slice(0, MAX_PROJECT);
}

/** Whether a fresh read shows the selection that the feature needs. What it does not say counts as no. */
export function checkSelection(recipe: string, observed: unknown): { ok: true } | Refused {
  const row = RECIPES.get(recipe);
  const { frontmost, sheet, idle, focus, selection } = isRecord(observed) ? observed : {};
  // A missing, fractional or negative count becomes 0, which then fails each test that needs a
  // selected item.
  const count = (kind: string) => {
    const value = isRecord(selection) ? selection[kind] : 0;
    return typeof value === "number" && Number.isInteger(value) && value > 0 ? value : 0;
  };
  // "one-video" compares two counts: one video among two selected clips is still refused with
  // "select-one-clip".
  const needs: Record<NativeRecipe["selection"], readonly [isMet: boolean, why: string]> = {
    timeline: [focus === "timeline", "timeline-not-focused"],
    audio: [count("audio") > 0, "no-audio-selected"],
    video: [count("video") > 0, "no-video-selected"],
    "one-video": [count("video") === 1 && count("clips") === 1, "select-one-clip"],
  };
  // The order decides which reason is given, since the first unmet condition wins. The comparisons
  // are strict, so a read that leaves out sheet is reported as "sheet-open". An observation that
  // is no record fails at "not-frontmost" for a known recipe.
  const conditions = [
    [row !== undefined, "unknown-recipe"],
    [frontmost === true, "not-frontmost"],
    [sheet === false, "sheet-open"],
    [idle === true, "input-busy"],
    ...(row ? [needs[row.selection]] : []),
  ] as const;
  const missed = conditions.find(([isMet]) => !isMet);
  return missed ? { ok: false, why: missed[1] } : { ok: true };
}
