/**
 * NAME     validate-plan: keeps the steps of a reply that the screen bears out
 * PURPOSE  A step acts only on a label that the read really holds, whatever the model wrote.
 * SCOPE    validatePlan and namedHosts; pure
 * NOTES    Approved plans pass through here again before they run.
 */
import { hostsIn, isHostOf, hostOf, normalizeTask } from "#main/agents/gates/open-target/index.ts";
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { gateSpec } from "../key-parser.ts";
import { webAddress } from "../launcher.ts";
import type { PlanObservation } from "../plans/plan-ask.ts";
import type { PlanStep, StepExpectation } from "../plans/plan-step.ts";
import { scrub } from "../screen-control/scrub.ts";

export const STEPS_MAX = 12;
const WHY_MAX = 140;
const TEXT_MAX = 2000;
const WAIT_MAX_MS = 5000;
const EXPECT_MAX = 80;
/** The gateway shows a label to the model at this length. */
const LABEL_SHOWN_MAX = 160;
const KEYS_RE = /^[a-z0-9]+(?:\+[a-z0-9]+)*$/i;

interface Label {
  label: string;
  role: string;
}

/**
 * Without `task`, addresses need not be named by the user: they were approved before. `isCompiled`: the app itself wrote
 * the steps, and what they make appear may come up in another window than the one that is read here.
 */
export function validatePlan(
  actions: readonly unknown[],
  observation: PlanObservation | null | undefined,
  { task, isCompiled = false }: { task?: string; isCompiled?: boolean } = {},
): PlanStep[] {
  const labels = (observation?.targets ?? []).map(readLabel).filter(({ label }) => label !== "");
  const context = {
    labels,
    shown: isCompiled ? [] : labels,
    ground: grounder(labels),
    hosts: task === undefined ? null : namedHosts(task),
  };
  const steps: PlanStep[] = [];
  for (const action of actions) {
    if (steps.length === STEPS_MAX) break;
    const step = isRecord(action) ? readStep(action, context) : null;
    if (step) steps.push({ ...step, why: cutText(toText(Object(action).why), WHY_MAX) });
  }
  return steps;
}

function readLabel(target: unknown): Label {
  if (!isRecord(target)) return { label: toText(target), role: "" };
  return { label: toText(target["label"]), role: toText(target["role"]) };
}

/** Finds a label by its exact words, or by the form in which the model was shown it. */
function grounder(labels: readonly Label[]): (text: unknown) => string | null {
  const exact = new Set(labels.map(({ label }) => label));
  const byShown = new Map<string, string | null>();
  for (const label of exact) {
    const shown = scrub(label, LABEL_SHOWN_MAX);
    if (shown !== label) byShown.set(shown, byShown.has(shown) ? null : label);
  }
  return (text) => {
    if (typeof text !== "string") return null;
    return exact.has(text) ? text : (byShown.get(text) ?? null);
  };
}

interface Context {
  labels: readonly Label[];
  /** What no step can make appear. */
  shown: readonly Label[];
  ground: (text: unknown) => string | null;
  hosts: readonly string[] | null;
}

function readStep(raw: UnknownRecord, { labels, shown, ground, hosts }: Context): PlanStep | null {
  const expect = readExpectation(raw["expect"], shown);
  switch (raw["verb"]) {
    case "click": {
      const target = ground(raw["target"]);
      return target
        ? { verb: "click", target, ...(expect && { expect }), ...identityOf(target, labels) }
        : null;
    }
    case "type": {
      const { text } = raw;
      if (typeof text !== "string" || text === "") return null;
      const target = ground(raw["target"]);
      return {
        verb: "type",
        text: cutText(text, TEXT_MAX),
        ...(target && { target }),
        ...(expect && { expect }),
      };
    }
    case "press": {
      const written = raw["keys"];
      const keys = typeof written === "string" && KEYS_RE.test(written) ? gateSpec(written) : null;
      const unless = cutText(toText(raw["unless"]).trim(), EXPECT_MAX);
      return keys
        ? { verb: "press", keys, ...(expect && { expect }), ...(unless && { unless }) }
        : null;
    }
    case "scroll":
      return { verb: "scroll", direction: raw["direction"] === "up" ? "up" : "down" };
    case "wait": {
      const { ms } = raw;
      return { verb: "wait", ms: isNumber(ms) ? clamp(Math.trunc(ms), 0, WAIT_MAX_MS) : 0 };
    }
    case "open_url": {
      const url = webAddress(toText(raw["url"]), ["https:"]);
      if (!url) return null;
      const isNamed = !hosts || hosts.some((host) => isHostOf(hostOf(url), host));
      return isNamed ? { verb: "open_url", url } : null;
    }
    default:
      return null;
  }
}

function identityOf(target: string, labels: readonly Label[]) {
  const same = labels.filter(({ label }) => label === target);
  const roles = new Set(same.map(({ role }) => role));
  const [targetRole] = roles;
  return {
    ...(roles.size === 1 && targetRole && { targetRole }),
    ...(same.length > 1 && { ambiguousAtPlan: same.length }),
  };
}

/** Keeps only a change that can be seen: what appears must be absent now, and what disappears must be there. */
function readExpectation(raw: unknown, labels: readonly Label[]): StepExpectation | null {
  if (!isRecord(raw)) return null;
  const isShown = (text: string) =>
    labels.some(({ label }) => label.toLowerCase().includes(text.toLowerCase()));
  const said = (value: unknown) => cutText(toText(value).trim(), EXPECT_MAX).trim();
  const [appears, disappears] = [said(raw["appears"]), said(raw["disappears"])];
  const expect = {
    ...(appears && !isShown(appears) && { appears }),
    ...(disappears && isShown(disappears) && { disappears }),
  };
  return Object.keys(expect).length > 0 ? expect : null;
}

/** The web sites that a task names. */
export const namedHosts = (task: string): readonly string[] => hostsIn(normalizeTask(task));
