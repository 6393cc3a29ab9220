/**
 * NAME     judge: whether a step inside an editor can be offered now
 * PURPOSE  The plan is made from fresh reads of the editor, each time.
 */
import { readdir } from "node:fs/promises";
import { errorCode } from "#main/shared/errors.ts";
import { singleSpaced } from "#main/shared/patterns.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { allowed, checkPlan } from "../gates/operator/operator-scope.ts";
import { forOperator, RECIPES as NATIVE_RECIPES } from "../native-recipes/index.ts";
import type { EditorCatalog } from "../catalog/record/index.ts";
import type { Observed } from "../operator-wiring/observed.ts";
import { compile, type HelperCaps, type OperatorPlan, RECIPES } from "../operator-flows/index.ts";
import { premiereImportReady } from "../operator-flows/premiere-import.ts";

const MAX_PROJECT = 120;

export interface JudgeDeps {
  /** The user lets Moxel work in other apps. */
  agentMode: () => Promise<boolean>;
  catalog: () => Promise<EditorCatalog | null>;
  /** What the input helper can do. */
  caps: () => Promise<HelperCaps | null>;
  /** A fresh read of the screen. */
  observe: () => Promise<Partial<Observed> | null>;
  now: () => number;
}

export type Stage = "scope" | "agent-mode" | "compile" | "precondition";
/** `line` can be said to the user. */
export type Refusal = { ok: false; why: string; stage: Stage; line?: string };
export type Offerable = { ok: true; plan: OperatorPlan } | Refusal;

type Met = (observed: Partial<Observed>, expect: UnknownRecord) => boolean;
const runs = ({ running, frontmost }: Partial<Observed>): boolean =>
  running === true || frontmost === true;
/** Plans hold a long name, or one with two spaces in a row, in a shorter form. */
function plain(name: unknown): string {
  const text = typeof name === "string" ? singleSpaced(name.normalize("NFC")) : "";
  return cutText(text, MAX_PROJECT).trim();
}

/** The code is the answer when it isn't met. A fact that was not read is not met. */
const PRECONDITIONS: ReadonlyMap<unknown, readonly [code: string, isMet: Met]> = new Map<
  unknown,
  readonly [string, Met]
>([
  ["frontmost-final-cut", ["final-cut-not-running", runs]],
  ["frontmost-resolve", ["resolve-not-running", runs]],
  ["frontmost-premiere", ["premiere-not-running", runs]],
  ["project-open", ["no-project-open", ({ projectOpen }) => projectOpen === true]],
  [
    "project-in-timeline",
    [
      "project-not-open",
      ({ project }, expect) =>
        plain(expect["project"]) !== "" && plain(expect["project"]) === plain(project),
    ],
  ],
  ["no-sheet", ["sheet-open", ({ sheet }) => sheet === false]],
  ["input-idle", ["input-busy", ({ idle }) => idle === true]],
  ["import-dialog", ["no-dialog", ({ dialog }) => isRecord(dialog)]],
]);

export function checkPreconditions(
  list: readonly string[],
  observed: Partial<Observed>,
  expect: UnknownRecord,
): { ok: true } | { ok: false; why: string } {
  for (const name of list) {
    const [code, isMet] = PRECONDITIONS.get(name) ?? ["unknown-precondition", () => false];
    if (!isMet(observed, expect)) return { ok: false, why: code };
  }
  return { ok: true };
}

/** `isLater`: the need's first part has run. */
export async function judgeNeed(
  deps: JudgeDeps,
  recipe: unknown,
  given: unknown,
  { isLater = false } = {},
): Promise<Offerable> {
  const args = isRecord(given) ? given : {};
  const refuse = (why: string, stage: Stage, line?: string): Refusal => ({
    ok: false,
    why,
    stage,
    ...(line && { line }),
  });
  const isKnown = typeof recipe === "string" && (RECIPES.has(recipe) || NATIVE_RECIPES.has(recipe));
  if (!isKnown) return refuse("unknown-recipe", "scope");
  const scope = allowed(recipe, args);
  if (!scope.ok) return refuse(scope.why, "scope");
  if (!(await deps.agentMode())) return refuse("agent-mode-off", "agent-mode");

  const [catalog, observed] = [await deps.catalog(), await deps.observe()];
  const seen = observed ?? {};
  const { dir } = args;
  const existing = typeof dir === "string" ? await namesIn(dir) : [];
  if (!existing) return refuse("folder-unread", "compile");
  const isNative = NATIVE_RECIPES.has(recipe);
  const plan = (isNative ? forOperator : compile)(recipe, args, {
    catalog,
    caps: await deps.caps(),
    existing,
    now: deps.now(),
    dialog: seen.dialog ?? null,
    scene: seen.scene ?? null,
    isLater,
  });
  if (!plan.ok) return refuse(plan.why, "compile", plan.line);
  const inScope = checkPlan(recipe, plan);
  if (!inScope.ok) return refuse(inScope.why, "scope");
  if (plan.post === "premiereImported") {
    const { scene } = seen;
    const ready = premiereImportReady(plan, catalog, scene, { now: deps.now(), isLater });
    return ready.ok ? { ok: true, plan } : refuse(ready.why, "precondition", ready.line);
  }
  const met = checkPreconditions(plan.preconditions, seen, plan.expect);
  return met.ok ? { ok: true, plan } : refuse(met.why, "precondition");
}

/** Null when the folder can't be read now: what is in it could be saved over. */
async function namesIn(dir: string): Promise<string[] | null> {
  try {
    return await readdir(dir);
  } catch (error) {
    return errorCode(error) === "ENOENT" ? [] : null;
  }
}
