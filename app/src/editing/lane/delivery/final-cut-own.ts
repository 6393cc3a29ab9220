/**
 * NAME     final-cut-own: runs Final Cut Pro's own features on an imported edit, as its plan named them
 * PURPOSE  Each has a card of its own, and counts only once the timeline, read back, shows it.
 * NOTES    Held back in this version: the user starts these features by hand.
 */
import { readFile } from "node:fs/promises";
import { linesFor } from "#main/editing/cards/index.ts";
import { RECIPES } from "#main/editing/native-recipes/index.ts";
import { unpackFact } from "#main/editing/readback/pack-timeline.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { addGap } from "../export/finish.ts";
import type { Delivery, EditRun, FeatureEnd } from "../run/run-record.ts";
import { persist, step } from "../run/run-steps.ts";
import { beginOffer, newOfferId, type OfferEnd, runOffer } from "./operator-sessions.ts";

const MAX_WHY = 64;

/** Returns once each feature has ended, or the run has left its delivery. None is offered twice. */
export async function runNativeRecipes(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
): Promise<void> {
  const ended = (delivery.native ??= []);
  const { file = "", project = "" } = delivery;
  const { outDir = "" } = run;
  /** The timeline as the last proven feature left it, or as it was imported. */
  let before: string | null | undefined;
  let isRead = false;
  for (const recipe of run.native ?? []) {
    const row = RECIPES.get(recipe);
    if (run.state !== "delivering") return;
    if (!row || ended.some((feature) => feature.recipe === recipe)) continue;
    const block = (why: string, gap: string) => {
      ended.push({ recipe, status: "blocked", why });
      addGap(delivery, gap);
    };
    if (!lane.deps.flags().agentMode) {
      block("agent-mode", "native-agent-mode");
      continue;
    }
    before ??= await readFile(file, "utf8").catch(() => null);
    if (!beginOffer(lane, run)) {
      block("busy", "native-busy");
      continue;
    }
    const offerId = newOfferId(lane, run, "n");
    const entry: FeatureEnd = { recipe, status: "offered", why: null, offerId };
    ended.push(entry);
    // Final Cut writes every transform anew, so a file that it did not write proves no new frame.
    const earlier = row.effect === "reframe" && !isRead ? null : before;
    let after: string | null = null;
    const end = await runOffer(lane, run, {
      offerId,
      recipe,
      args: { project, name: project, out_dir: outDir },
      post: "readbackDiff",
      expect: {},
      onSaved: () => tell(lane, run, linesFor(run.lang).nativeOffer(row.name), true),
      async evidence(_post, { signal, ended: how }) {
        if (!earlier || how !== "done") return null;
        const read = await lane.deps
          .readTimeline?.({ project, dir: outDir, signal })
          .catch(() => null);
        after = read?.ok ? unpackFact(read.fact) : null;
        return after === null ? null : { effect: row.effect, before: earlier, after };
      },
    });
    if (!end) return; // a stop has said it all
    step(lane, run, { type: "operate-no" });
    noteEnd(lane, run, delivery, { entry, name: row.name, end });
    if (end.status === "ok") {
      before = after;
      isRead = true;
    }
    await persist(lane, run);
  }
}

function noteEnd(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
  { entry, name, end }: { entry: FeatureEnd; name: string; end: OfferEnd },
): void {
  const { status, why } = end;
  const lines = linesFor(run.lang);
  entry.why = why?.slice(0, MAX_WHY) ?? null;
  if (status === "ok") {
    entry.status = "verified";
    return tell(lane, run, lines.nativeDone(name), true);
  }
  if (status === "declined") {
    entry.status = status;
    addGap(delivery, "native-declined");
    return tell(lane, run, lines.nativeDeclined(name), true);
  }
  const isUnproven = status === "unverified" || (status === "blocked" && why === "escalated");
  entry.status = isUnproven ? "unverified" : status;
  addGap(delivery, isUnproven || status !== "blocked" ? "native-unverified" : "native-blocked");
  tell(lane, run, lines.nativeFailed(name), true);
}
