/**
 * NAME     named-yes: takes "start the edit" or "go on with the edit" as the answer to the lane's card
 * PURPOSE  The lane's notices ask for these words where no question was spoken. They count only for a card
 *          that was on screen, or a price that was heard to its end, before the user spoke.
 */
import { spokenAnswer } from "#main/jobs/gates/spoken-answer/index.ts";
import type { Lane, Question, QuestionKind } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { carryOut, type Hold } from "./answers.ts";

const ASKED_BY: ReadonlyMap<string, QuestionKind> = new Map([
  ["plan", "start"],
  ["revision", "start"],
  ["budget", "budget"],
  ["import", "import"],
  ["export", "export"],
  ["carry-on", "carry-on"],
]);

export async function namedYes(lane: Lane, transcript: string, hold: Hold): Promise<boolean> {
  const { run, kind, hash } = seenCard(lane, hold) ?? heardPlan(lane) ?? {};
  const choice = run && kind ? spokenAnswer(transcript, kind, { named: true }) : null;
  if (!run || !kind || !choice) return false;
  lane.deps.audit.write(run.id, { type: "answer", kind, choice, via: "voice" });
  await carryOut(lane, run, { kind, hash: hash ?? null }, choice === "yes");
  return true;
}

type Asked = Pick<Question, "kind" | "hash"> & { run: EditRun };

function seenCard(lane: Lane, { heldSince }: Hold): Asked | null {
  const [head] = lane.cards;
  const run = lane.runs.get(head?.runId ?? "");
  const kind = ASKED_BY.get(head?.kind ?? "");
  const isSeen = head?.seenAt !== undefined && head.seenAt < (heldSince ?? Infinity);
  return head && run && kind && isSeen ? { run, kind, hash: head.hash } : null;
}

/** Also after another card has taken the place of its own. */
function heardPlan({ runs }: Lane): Asked | null {
  const known = [...runs.values()].filter(
    ({ state, plan, priceHeard }) =>
      state === "awaiting-approval" && plan?.hash && plan.hash === priceHeard,
  );
  const [run] = known;
  return run && known.length === 1 ? { run, kind: "start", hash: run.priceHeard ?? null } : null;
}
