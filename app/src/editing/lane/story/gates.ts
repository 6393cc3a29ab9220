/**
 * NAME     gates: shows a film's price, and then its storyboard, each bound to the hash that the engine gave
 * PURPOSE  The film is paid for by a yes to its price, and made by a yes to its storyboard.
 * SCOPE    storyGate, for each gate of a film's job and after a change to the storyboard
 */
import {
  priceText,
  STORY_LINES,
  storyboardCard,
  storyPriceCard,
  storyQuestions,
} from "#main/editing/cards/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { cameraIdsOf } from "#main/editing/story/needs/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import type { JobView } from "#main/jobs/runner/job-view.ts";
import type { Board } from "#main/jobs/runner/read-summary.ts";
import { repaint, showCard } from "../cards/card-queue.ts";
import { ask, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { closeEarlyCard } from "./early.ts";
import { jobOf } from "./job-view.ts";
import { pileOf } from "./pile.ts";

export async function storyGate(
  lane: Lane,
  run: EditRun,
  gate: "price" | "storyboard" | "broll",
): Promise<void> {
  const job = await jobOf(lane, run);
  if (!job || !isLive(run.state)) return;
  if (gate === "price") await showPrice(lane, run, job);
  else if (gate === "storyboard") showStoryboard(lane, run, job);
}

async function showPrice(lane: Lane, run: EditRun, job: JobView): Promise<void> {
  const { price = {}, stages } = job;
  const { hash, stt_s = null, eta_s } = price;
  if (!hash) return;
  const needs = questionsOf(run, await pileOf(lane, run), job);
  if (run.state !== "running") return;
  const credits = Math.ceil(price.credits ?? 0);
  run.gate = { kind: "price", hash, credits };
  run.credits = credits;
  if (eta_s === undefined) delete run.eta_s;
  else run.eta_s = eta_s;
  if (!step(lane, run, { type: "price-shown" }).ok) return;
  record(lane, run, {
    type: "plan",
    plan_hash: bareHash(hash),
    credits,
    stages: stages.length,
  });

  const name = runName(run);
  const card = storyPriceCard({
    name,
    clips: price.clips ?? null,
    raw_s: price.raw_s ?? null,
    cameras: price.cameras ?? null,
    skipped: price.skipped ?? {},
    sheets: price.sheets ?? null,
    stt_s,
    credits,
    engine: run.engine,
    eta_s: eta_s ?? null,
    needs,
    no_vision: price.no_vision === true,
  });
  showCard(lane, run, "story-price", card, hash);
  const line = STORY_LINES.priceAsk(name, priceText(credits, run.engine, undefined, stt_s));
  ask(lane, run, "price", line, STORY_LINES.priceNotice(name), { later: true, hash });
}

/** What the user can still settle, as the price card asks it. */
function questionsOf(run: EditRun, pile: StoryPile | null, job: JobView): string[] {
  const { price = {}, questions = [] } = job;
  const names = cameraNames(pile);
  const named = (ids: readonly unknown[]) => ids.flatMap((id) => names.get(id) ?? []);
  const clocks = questions.filter(({ kind }) => kind === "camera-clock");
  const isCard = run.picked?.kind === "card";
  return storyQuestions({
    clocks: named(clocks.map(({ camera }) => camera)),
    encodings: named(price.unknown_encodings ?? []),
    card: isCard ? { name: runName(run), bytes: run.cardBytes } : null,
    music: price.songs === 0,
  }).map(({ text }) => text);
}

/** By the ids that the engine knows the cameras by. */
function cameraNames(pile: StoryPile | null): ReadonlyMap<unknown, string> {
  const { clips } = pile ?? { clips: [] };
  const ids = cameraIdsOf(clips);
  return new Map(
    clips.map(({ id, facts: { camera } }) => [
      ids.get(id),
      camera?.model ?? camera?.make ?? "camera",
    ]),
  );
}

function showStoryboard(lane: Lane, run: EditRun, { storyboard: board, budget }: JobView): void {
  if (!board) return;
  if (run.state !== "running" && run.state !== "awaiting-storyboard") return;
  const { hash, rows = [], clock, footage, change = null } = board;
  const credits = Math.ceil(budget) + Math.ceil(change?.credits ?? 0);
  run.gate = { kind: "storyboard", hash, credits };
  run.board = board;
  if (!step(lane, run, { type: "board-shown" }).ok) return;
  closeEarlyCard(lane, run); // a yes said now can only mean the storyboard
  record(lane, run, { type: "plan", plan_hash: bareHash(hash), credits });

  const name = runName(run);
  const card = storyboardCard({
    name,
    logline: board.logline ?? null,
    label: board.label ?? null,
    chapters: rows.length,
    shots: rows.reduce((sum, row) => sum + row.tiles.length, 0),
    length_s: clock?.length_s ?? null,
    clock: { kind: clock?.kind ?? null },
    footage: footage ?? null,
    blocked: board.blocked ?? [],
    change,
    engine: run.engine,
    hasAnother: nextStory(board) !== null,
  });
  showCard(lane, run, "storyboard", card, hash);
  lane.deps.send({ type: "storyboard", runId: run.id, hash });
  askBoard(lane, run, { later: true });
}

function askBoard(lane: Lane, run: EditRun, { later }: { later: boolean }): void {
  const { boardAsk, boardNotice } = STORY_LINES;
  const name = runName(run);
  const options = { later, hash: run.gate?.hash ?? null };
  ask(lane, run, "storyboard", boardAsk(name), boardNotice(name), options);
}

/** Brings a film's card back, for a yes that could not count: it was typed, or its question no longer waited. */
export function askAgain(lane: Lane, run: EditRun, { isTyped }: { isTyped: boolean }): void {
  if (lane.starting.has(run.id)) return tell(lane, run, STORY_LINES.filmBusy);
  if (lane.cards[0]?.runId === run.id) repaint(lane);
  const name = runName(run);
  if (run.state === "awaiting-price") return tell(lane, run, STORY_LINES.priceNotice(name));
  if (!isTyped) {
    askBoard(lane, run, { later: false });
    if (lane.questions.some(({ runId, kind }) => runId === run.id && kind === "storyboard")) return;
  }
  // With the sound off, the question wasn't said, and a card that was up already looks no different.
  tell(lane, run, STORY_LINES.boardNotice(name));
}

/** The storyline after the shown one, or null when the clips gave no other. */
export function nextStory({ candidates = [], plan: shown }: Board): string | null {
  const ids = candidates.map(({ id }) => id);
  const next = ids[(ids.findIndex((id) => id === shown) + 1) % ids.length];
  return next === undefined || next === shown ? null : next;
}

/** The log takes no prefix. */
export const bareHash = (hash: string): string => hash.replace(/^sha256:/, "");
