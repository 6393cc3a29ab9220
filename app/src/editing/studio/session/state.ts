/**
 * NAME     state: builds what the page sees of the open edit
 * SCOPE    stateOf, and the parts of it that other steps read
 */
import { minutesText, priceText } from "#main/editing/cards/index.ts";
import { isBeingMade, isLive } from "#main/editing/gates/run/lane-transition.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, recordsIn, toText } from "#main/shared/values.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import type { StudioContext } from "#page/lib/edit-studio/sections/contract.ts";
import type {
  ChangeState,
  PlanSummary,
  Price,
  StudioState,
} from "#page/lib/edit-studio/studio-state.ts";
import { kitView } from "../brand-kit/index.ts";
import { nameOf } from "../pickers.ts";
import { BUILT_IN } from "../presets.ts";
import type { MadeEdit, OpenEdit, Picks, RefusedState, Studio, StudioLane } from "./types.ts";

export function stateOf({ deps }: Studio, edit: OpenEdit): StudioState {
  const { kit, store, exporter, lane } = deps;
  const { made } = edit;
  const ctx = {
    ...edit.ctx,
    kit: kit.hasAccount() ? kitView(kit.read().kit) : null,
    picked: pickedNames(edit.picks),
  };
  return {
    ok: true,
    spec: edit.spec,
    ctx: made ? { ...ctx, made: true } : ctx,
    preset: edit.preset,
    price: priceOf(lane, edit),
    presets: {
      builtIn: BUILT_IN.map(({ id, name }) => ({ id, name })),
      saved: store.presets().map(({ id, name }) => ({ id, name })),
    },
    plan: planOf(lane, edit.runId),
    ...(made && {
      mode: "editor",
      edit: made.edit,
      editWhy: made.editWhy,
      finalCut: { ...made.finalCut, opening: made.opening },
      ...(made.renderSpec && { export: exporter.state() }),
      ask: askOf(lane, made),
      history: made.history,
      bed: made.bed,
    }),
  };
}

function priceOf(lane: StudioLane, edit: OpenEdit): Price {
  if (isMadeAlready(lane, edit)) return { state: "made", line: null, why: null };
  if (isMadeNow(lane, edit)) return { state: "making", line: null, why: null };
  return { ...edit.price };
}

/** The plan was started as it stands. Another card for it would ask for a second payment. */
export function isMadeNow(lane: StudioLane, { made, price, runId }: OpenEdit): boolean {
  return !made && price.state === "priced" && isBeingMade(lane.status(runId)?.["state"]);
}

/** The edit of the plan was made, and no choice was changed since. The same edit is not offered again. */
export function isMadeAlready(lane: StudioLane, { made, price, runId }: OpenEdit): boolean {
  const state = lane.status(runId)?.["state"];
  if (made || price.state !== "priced" || !state || isLive(state)) return false;
  return attempt(() => lane.studioEditorSeed(runId))?.ok === true;
}

/** The state, with why a step was refused. */
export function refusedWith(
  studio: Studio,
  edit: OpenEdit,
  why: string,
  line?: string | null,
): RefusedState {
  return { ...stateOf(studio, edit), ok: false, why, ...(line && { line }) };
}

function pickedNames(picks: Picks): NonNullable<StudioContext["picked"]> {
  const { music, cameras, reference, broll } = picks;
  return {
    ...(music && { music: nameOf(music) }),
    ...(cameras.length > 0 && { cameras: cameras.map(nameOf) }),
    ...(reference && { reference: nameOf(reference) }),
    ...(broll.length > 0 && { broll: broll.map(nameOf) }),
  };
}

function planOf(lane: StudioLane, runId: string): PlanSummary | null {
  const plan = lane.status(runId)?.["plan"];
  if (!isRecord(plan)) return null;
  const blocked = recordsIn(plan["blocked"]);
  return { blocked: blocked.map(({ ask, why }) => ({ ask: toText(ask), why: toText(why) })) };
}

function askOf(lane: StudioLane, made: MadeEdit): NonNullable<StudioState["ask"]> {
  const { asking, asked } = made.change;
  const change = changeOf(lane, made);
  return {
    busy: asking,
    asked,
    ...(change && { change }),
    ...(!change && unmade(lane, made)),
  };
}

/** How the last change ended without a new version. One that was asked for outside the window can take its place. */
function unmade(lane: StudioLane, { change }: MadeEdit): { left?: true; replaced?: true } {
  const { state, reason } = (change.runId && lane.status(change.runId)) || {};
  if (state !== "stopped" && state !== "failed") return {};
  return reason === "change" ? { replaced: true } : { left: true };
}

/** Where the last change stands. Null when none is live. */
export function changeOf(
  lane: StudioLane,
  { change: { asking, runId } }: Pick<MadeEdit, "change">,
): ChangeState | null {
  if (asking) return "asking";
  const { state, starting } = (runId && lane.status(runId)) || {};
  if (!isLive(state) || state === "interrupted") return null;
  return state === "awaiting-approval" && !starting ? "waiting" : "making";
}

/** "About 73 credits, 169 at most · ready in about 3 min" */
export function priceLine(lane: StudioLane, runId: string): string {
  const { credits, engine, about, listenS, eta_s } = lane.priceOnCard(runId);
  const cost = capitalised(priceText(credits, engine, about, listenS));
  return `${cost} · ready in ${minutesText(eta_s)}`;
}
