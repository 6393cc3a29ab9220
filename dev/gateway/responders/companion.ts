/**
 * NAME     companion: plans a guided walkthrough without a model
 * PURPOSE  A goal that names its controls, such as "Press Share, then Send", works on any real screen.
 * SCOPE    companion, the response to `talk.companion`.
 * NOTES    A changed screen counts as a completed step. So does a step whose control is gone.
 */
import { parseRecord } from "#main/shared/values.ts";
import { Fields } from "../exchange.ts";

const VERBS = /^(?:(?:please|first|now|press|click|open|choose|pick|select|the|button)\s+)+/i;

export function companion(input: Fields): string {
  const observed = input.recordOr("observation").list("targets");
  const labels = observed.map((it) => new Fields(it).textOr("label", "")).filter(Boolean);
  const names = controlsOf(input.textOr("goal", ""), labels);
  const current = parseRecord(input.textOr("currentStep", ""))?.["title"];
  const done = new Set(input.list("completed"));
  const at = names.findLastIndex((name) => titleOf(name) === current);
  const last = Math.max(
    at,
    names.findLastIndex((name) => done.has(titleOf(name))),
  );
  const isThere = (name: string | undefined): name is string =>
    !!name && labelFor(name, labels) !== "";

  const asked = input.textOr("voiceHint", "");
  const now = names[at];
  if (asked === "restate" && now) return step("restate", now, labels);
  const next = names.slice(last + 1).find(isThere);
  if (next) return step("advance", next, labels);
  if (last === names.length - 1) return JSON.stringify({ action: "end", reason: "goal-reached" });
  const before = isThere(now) ? undefined : names.slice(0, Math.max(at, 0)).findLast(isThere);
  return before ? step("restate", before, labels) : JSON.stringify({ action: "hold" });
}

function step(action: "advance" | "restate", name: string, labels: readonly string[]): string {
  const title = titleOf(name);
  const scene = {
    title,
    targetLabel: labelFor(name, labels),
    narrate: `${title}.`,
    msg: `${title}.`,
  };
  return JSON.stringify({ action, scene });
}

const titleOf = (name: string): string => `Press ${name}`;

/** Returns the goal's controls in order. If it is not a list, returns the labels that it mentions. */
function controlsOf(goal: string, labels: readonly string[]): string[] {
  const pieces = goal
    .split(/[,;.]|\b(?:then|and)\b/i)
    .map((piece) => piece.trim().replace(VERBS, ""))
    .filter(Boolean);
  if (pieces.length > 1 || labels.some((label) => isSame(label, pieces[0] ?? ""))) return pieces;
  const said = ` ${goal.toLowerCase()} `;
  return labels
    .map((label) => ({ label, place: said.indexOf(` ${label.toLowerCase()} `) }))
    .filter(({ place }) => place >= 0)
    .sort((a, b) => a.place - b.place)
    .map(({ label }) => label);
}

/**
 * Returns the label as shown on screen. A near match keeps the goal's name, so that the app has to
 * resolve it.
 */
function labelFor(name: string, labels: readonly string[]): string {
  const same = labels.find((label) => isSame(label, name));
  if (same) return same;
  const words = wordsOf(name);
  const isNear = (label: string): boolean =>
    wordsOf(label).filter((it) => words.includes(it)).length * 2 > words.length;
  return labels.some(isNear) ? name : "";
}

const isSame = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();
const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
