/**
 * NAME     plan-price: prices the changed choices as a new plan card
 * PURPOSE  The yes stays on that card. The window starts nothing.
 */
import { createLog } from "#main/shared/log.ts";
import { askChange, type AskOptions } from "./changes.ts";
import { ASK_LINES, chooseAgain, PRICE_FAILED } from "./lines.ts";
import { sayChoice } from "./plan-choices.ts";
import { onPlan } from "./plan-steps.ts";
import { isMadeAlready, isMadeNow, priceLine, refusedWith, stateOf } from "./state.ts";
import { type Answer, CLOSED, type OpenEdit, type Picks, refused, type Studio } from "./types.ts";

const log = createLog("studio");

/** `line` tells that the plan is on screen, or why it isn't. */
type Priced = Answer<{ priced: boolean; why?: string; line?: string }>;

export async function price(studio: Studio): Promise<Priced> {
  return onPlan(studio, async (edit): Promise<Priced> => {
    if (edit.pricing || edit.picking) return refused("busy");
    const { lane } = studio.deps;
    if (isMadeAlready(lane, edit)) {
      const { ok } = await lane.showInEditor(edit.runId);
      if (!studio.open) return CLOSED;
      return ok ? { ...stateOf(studio, studio.open), priced: false } : refused("not-shown");
    }
    if (isMadeNow(lane, edit)) return refused("busy");
    const { seq, spec, seed } = edit;
    const lost = dropExpiredPicks(studio, edit);
    if (lost) {
      edit.price = { state: "failed", line: null, why: lost };
      return { ...stateOf(studio, edit), priced: false, why: "pick-expired", line: lost };
    }
    edit.pricing = true;
    edit.price = { state: "pricing", line: edit.price.line, why: null };
    const { runId: replaces } = edit;
    const request = { entry: "studio", text: seed.words, file: seed.file, spec, replaces } as const;
    const answer = await lane
      .request({ ...request, picks: structuredClone(edit.picks) })
      .catch((error: unknown) => {
        log.warn("the edit was not priced:", error);
        return null;
      });
    edit.pricing = false;
    const isStale = edit.seq !== seq;
    const why = answer?.line || PRICE_FAILED;
    // Also when the window was closed meanwhile: the new plan opens with what it knows.
    if (answer?.ok) {
      const line = priceLine(lane, answer.runId);
      edit.runId = answer.runId;
      const planned = lane.studioSeed(answer.runId);
      if (planned.ok) edit.picks.subtitles = planned.subtitles;
      edit.price = { state: isStale ? "stale" : "priced", line, why: null };
    } else edit.price = { state: "failed", line: null, why };
    if (studio.open !== edit) return CLOSED;
    if (!answer?.ok)
      return { ...stateOf(studio, edit), priced: false, why: answer?.why || "failed", line: why };
    if (isStale) lane.setAside(answer.runId);
    return { ...stateOf(studio, edit), priced: true, line: answer.line };
  });
}

/** Changes the plan in words, and prices it anew. An edit that was made meanwhile is changed itself. */
export async function askPlan(
  studio: Studio,
  words: string,
  options: AskOptions,
): Promise<Answer<{ line?: string }>> {
  const { open, deps } = studio;
  const say = (line: string) => options.via === "voice" && deps.say(line);
  if (open && isMadeAlready(deps.lane, open)) {
    await deps.lane.showInEditor(open.runId);
    return askChange(studio, words, options);
  }
  if (open && isMadeNow(deps.lane, open)) {
    say(ASK_LINES.making);
    return refusedWith(studio, open, "busy", ASK_LINES.making);
  }
  const changed = await sayChoice(studio, words);
  deps.changed();
  if (!changed.ok || open?.pricing) return changed;
  let priced = await price(studio);
  while (priced.ok && priced.priced && priced.price.state === "stale") priced = await price(studio);
  deps.changed();
  if (priced.ok && priced.line) say(priced.line);
  return priced;
}

/** A file may be read only for a while after it was picked. Returns what has to be picked again, or null. */
function dropExpiredPicks({ deps }: Studio, edit: OpenEdit): string | null {
  const isLive = (path: string) => deps.issued.has(path);
  const { music, reference, cameras, broll, subtitles } = edit.picks;
  const live: Picks = {
    music: music && isLive(music) ? music : null,
    reference: reference && isLive(reference) ? reference : null,
    cameras: cameras.filter(isLive),
    broll: broll.filter(isLive),
    subtitles: subtitles && isLive(subtitles) ? subtitles : null, // the plan asks for them again
  };
  edit.picks = live;
  const lost = [
    live.music !== music && "music",
    live.cameras.length < cameras.length && "other camera angles",
    live.reference !== reference && "reference video",
    live.broll.length < broll.length && "B-roll",
  ].filter((what) => what !== false);
  return lost.length > 0 ? chooseAgain(lost) : null;
}
