/**
 * NAME     carry-on: asks whether an edit that stopped part-way is carried on
 */
import { carryOnCard, carryOnReadCard, linesFor, STORY_LINES } from "#main/editing/cards/index.ts";
import type { Lane } from "../context.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { isParkedRead } from "../story/pile.ts";
import { showCard } from "./card-queue.ts";
import { ask } from "./questions.ts";

/**
 * Shows the card before asking. With `later` set, ask stays silent unless the head card belongs to
 * this run, so the reverse order could lose the question. A parked read is described by its number
 * of clips, any other run by its name.
 */
export function offerCarryOn(lane: Lane, run: EditRun): void {
  const name = runName(run);
  if (isParkedRead(run)) {
    const { clips = 0 } = run;
    const line = STORY_LINES.carryOnRead(clips);
    showCard(lane, run, "carry-on", carryOnReadCard({ clips }));
    ask(lane, run, "carry-on", line, line, { later: true });
    return;
  }
  const lines = linesFor(run.lang);
  showCard(lane, run, "carry-on", carryOnCard({ name }));
  ask(lane, run, "carry-on", lines.carryOn(name), lines.carryOnNotice(name), { later: true });
}
