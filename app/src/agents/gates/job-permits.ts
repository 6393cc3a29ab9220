/**
 * NAME     job-permits: the permission checkboxes on a long job's card, and the steps that each covers
 * PURPOSE  A job may type, submit, send or delete without asking each time, if the user ticked that permit.
 * SCOPE    Exports PERMITS and PERMIT_LABELS for the card, jobDecision for each step of the job, and runsCommand.
 * NOTES    Permanent deletion, agreeing, installing, granting, overwriting and commands have no permit and always ask.
 */
import { consequentialLabel } from "./consequential-label/index.ts";
import type { ConsequentialWord } from "./consequential-label/index.ts";
import { isCodeEditor, isTerminal, outwardAct } from "./step-effect/index.ts";
import { lowered } from "./cu-action-tier/types.ts";
import type { AskVerdict, ConfirmWhy, Permit, TierVerdict } from "./cu-action-tier/types.ts";

export const PERMITS: readonly Permit[] = ["type", "submit", "send", "delete"];

export const PERMIT_LABELS: Readonly<Record<Permit, string>> = {
  type: "Type what it reads",
  submit: "Submit forms",
  send: "Send and post",
  delete: "Delete",
};

/** "routine": no permit applies. "never": no permit may apply. Both still ask. */
export type PermitClass = Permit | "routine" | "never";

const BY_REASON: ReadonlyMap<ConfirmWhy, PermitClass> = new Map([
  ["type-uncovered", "type"],
  ["type-newline", "type"],
  ["focus-unknown", "type"],
  ["paste", "type"],
  ["submit-key", "submit"],
  ["delete-key", "delete"],
  ["undo-beyond-run", "never"],
]);

const ROUTINE: ReadonlySet<ConfirmWhy> = new Set([
  "no-point",
  "no-probe",
  "frame-unverified",
  "unlabelled",
  "modifier-click",
  "chord",
  "key-uncovered",
]);

const WORD_CLASS: ReadonlyMap<string, Permit> = new Map<ConsequentialWord, Permit>([
  ["submit", "submit"],
  ["send", "send"],
  ["post", "send"],
  ["publish", "send"],
  ["share", "send"],
  ["delete", "delete"],
  ["remove", "delete"],
  ["erase", "delete"],
  ["discard", "delete"],
  ["empty trash", "delete"],
  ["move to trash", "delete"],
]);

/** In these words nothing is sent but a form. "Enviar" also sends a message. */
const SUBMIT_RE = /^(?:submit|einreichen|soumettre|indienen|提交|제출)/u;

/** A line break or Return runs what stands in a terminal. A code editor has one among its panes. */
export const runsCommand = ({
  why,
  detail: { bundle, text },
}: Pick<AskVerdict, "why" | "detail">): boolean =>
  (isTerminal(bundle) || isCodeEditor(bundle)) &&
  (["type-newline", "submit-key", "paste"].includes(why) || /[\r\n]/u.test(text ?? ""));

const classOf = (word: string | null | undefined): PermitClass =>
  WORD_CLASS.get(word?.toLowerCase() ?? "") ?? "never";

export function permitFor(ask: Pick<AskVerdict, "why" | "detail">): PermitClass {
  const { why, detail } = ask;
  if (runsCommand(ask)) return "never";
  if (why === "effect") {
    if (detail.effect !== "out") return detail.effect === "del" ? "delete" : "never";
    if (SUBMIT_RE.test(detail.word ?? "")) return "submit";
    const act = outwardAct(detail);
    return act === "call" || act === "other" ? "never" : "send";
  }
  if (why === "consequential-label" || why === "consequential-notes") return classOf(detail.word);
  if (why !== "dialog") return BY_REASON.get(why) ?? (ROUTINE.has(why) ? "routine" : "never");
  const { match, word } = consequentialLabel(detail.label);
  return match ? classOf(word) : "routine";
}

/** `permits` lists what the user ticked on this job's card. */
export function jobDecision(
  decision: TierVerdict,
  permits: Iterable<string> | null | undefined,
): TierVerdict {
  if (decision.tier !== "confirm") return decision;
  const needed = permitFor(decision);
  if (needed === "routine" || needed === "never" || !new Set(permits).has(needed)) return decision;
  return lowered(decision, "job-permit", { permit: needed });
}
