/**
 * NAME     card-queue: the lane's cards, waiting for the one card on screen
 */
import type { LaneCard } from "#main/editing/cards/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { isGone, type Lane, type QueuedCard } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";

/** News asks nothing, and gives way to anything new. */
const NEWS: ReadonlySet<string> = new Set([
  "done",
  "done-project",
  "done-file",
  "done-editor",
  "cant-change",
]);

const CARRY_ON = "carry-on";

/** What the Edit Studio shows, or has a button for. */
const IN_STUDIO: ReadonlySet<string> = new Set(["video-show-edit", "video-fcp-open"]);

export function showCard(
  lane: Lane,
  run: EditRun,
  kind: string,
  card: LaneCard,
  hash: string | null = null,
): void {
  if (isGone(lane, run)) return;
  change(lane, (cards) => {
    const kept = cards.filter(
      (queued) => !(queued.runId === run.id && queued.kind === kind) && !NEWS.has(queued.kind),
    );
    // What the user asks for now comes before an edit that stopped earlier.
    const at = kind === CARRY_ON ? -1 : kept.findIndex((queued) => queued.kind === CARRY_ON);
    return kept.toSpliced(at < 0 ? kept.length : at, 0, { runId: run.id, kind, card, hash });
  });
}

export function dropCards(lane: Lane, runId: string, kind?: string): void {
  change(lane, (cards) =>
    cards.filter(
      (queued) => queued.runId !== runId || (kind !== undefined && queued.kind !== kind),
    ),
  );
}

/** The edit is on screen now, so its card goes if it tells and offers nothing more. */
export function dropShownEdit(lane: Lane, runId: string): void {
  const hasMore = ({ text, actions }: LaneCard) =>
    text.includes("\n•") || actions.some(({ id }) => !IN_STUDIO.has(id));
  const [head] = lane.cards;
  if (head && !hasMore(head.card)) dropCards(lane, runId, "done-editor");
}

function change(lane: Lane, next: (cards: QueuedCard[]) => QueuedCard[]): void {
  const head = lane.cards[0];
  lane.cards = next(lane.cards);
  if (lane.cards[0] === head) return;
  if (lane.cards.length === 0) attempt(() => lane.deps.clearCard());
  repaint(lane);
}

export function repaint(lane: Lane): void {
  const head = lane.cards[0];
  if (head) attempt(() => lane.deps.paintCard(head.card, { isNews: NEWS.has(head.kind) }));
}

/** The surface reports what is really on screen. Only the head card's own answers count. */
export function cardSeen(lane: Lane, ids: readonly string[]): boolean {
  const head = lane.cards[0];
  if (!head) return false;
  const own = head.card.actions.map(({ id }) => id);
  if (own.length !== ids.length || own.some((id, index) => id !== ids[index])) return false;
  head.seenAt ??= lane.deps.clock.now();
  return true;
}
