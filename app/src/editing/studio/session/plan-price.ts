/**
 * NAME     plan-price: prices the changed choices as a new plan card
 * PURPOSE  The yes stays on that card. The window starts nothing.
 */
import { createLog } from "#main/shared/log.ts";
import { chooseAgain, PRICE_FAILED } from "./lines.ts";
import { onPlan } from "./plan-steps.ts";
import { isMadeAlready, isMadeNow, priceLine, stateOf } from "./state.ts";
import { type Answer, CLOSED, type OpenEdit, type Picks, refused, type Studio } from "./types.ts";

const log = createLog("studio");

export async function price(studio: Studio): Promise<Answer<{ priced: boolean; why?: string }>> {
  return onPlan(studio, async (edit): Promise<Answer<{ priced: boolean; why?: string }>> => {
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
      return { ...stateOf(studio, edit), priced: false, why: "pick-expired" };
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
    // Also when the window was closed meanwhile: the new plan opens with what it knows.
    if (answer?.ok) {
      const line = priceLine(lane, answer.runId);
      edit.runId = answer.runId;
      const planned = lane.studioSeed(answer.runId);
      if (planned.ok) edit.picks.subtitles = planned.subtitles;
      edit.price = { state: isStale ? "stale" : "priced", line, why: null };
    } else edit.price = { state: "failed", line: null, why: answer?.line || PRICE_FAILED };
    if (studio.open !== edit) return CLOSED;
    if (!answer?.ok)
      return { ...stateOf(studio, edit), priced: false, why: answer?.why || "failed" };
    if (isStale) lane.setAside(answer.runId);
    return { ...stateOf(studio, edit), priced: true };
  });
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
