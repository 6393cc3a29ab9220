/**
 * NAME     premiere-own: runs Premiere Pro's own features on an imported edit, as its plan named them
 * PURPOSE  Each has a card of its own, and counts only once the sequence, read back, shows it.
 * NOTES    A feature is offered once. What did not land is said, and the edit stays as it is.
 */
import { readFile } from "node:fs/promises";
import { linesFor } from "#main/editing/cards/index.ts";
import { OWN, type OwnFeature } from "#main/editing/premiere/features.ts";
import { summarizeXmeml } from "#main/editing/premiere/readback/xmeml.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { OperatorHooks } from "../operator.ts";
import { addGap } from "../export/finish.ts";
import type { Delivery, EditRun, FeatureEnd } from "../run/run-record.ts";
import { persist, step } from "../run/run-steps.ts";
import { beginOffer, newOfferId, type OfferEnd, runOffer } from "./operator-sessions.ts";
import { untilSequenceOpen } from "./premiere-open.ts";
import type { TimelineEnd } from "./timeline-wait.ts";

const LABEL = EDITOR_LABELS.premiere;
const MAX_WHY = 64;

/** Returns once every feature has ended, when the run has left its delivery, or when the sequence stays closed. */
export async function runPremiereOwn(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
): Promise<TimelineEnd> {
  let open: TimelineEnd = "open";
  const ended = (delivery.own ??= []);
  const asked = [...OWN].filter(
    ([recipe]) =>
      run.premiereOwn?.includes(recipe) && !ended.some((feature) => feature.recipe === recipe),
  );
  /** The sequence as the last proven feature left it. */
  let before: string | null = null;
  for (const [recipe, feature] of asked) {
    const block = (why: string, gap: string) => {
      ended.push({ recipe, status: "blocked", why });
      addGap(delivery, gap);
    };
    if (run.state !== "delivering") return "stopped";
    if (!lane.deps.flags().agentMode) {
      block("agent-mode", "own-agent-mode");
      continue;
    }
    const { project = "", file = "" } = delivery;
    const args = { sequence: project, jobDir: run.outDir };
    if (open === "open") open = await untilSequenceOpen(lane, run, delivery);
    if (open === "stopped") return open;
    if (open !== "open") {
      const isDeclined = open === "declined";
      block(isDeclined ? "not-now" : "not-open", isDeclined ? "own-declined" : "own-blocked");
      continue;
    }
    before ??= await readFile(file, "utf8").catch(() => null);
    if (!beginOffer(lane, run)) {
      block("busy", "own-blocked");
      continue;
    }
    const offerId = newOfferId(lane, run, "n");
    const entry: FeatureEnd = { recipe, status: "offered", why: null, offerId };
    ended.push(entry);
    let after: string | null = null;
    const end = await runOffer(lane, run, {
      offerId,
      recipe,
      args,
      post: "premiereReadbackDiff",
      expect: {},
      onSaved: () => tell(lane, run, linesFor(run.lang).ownOffer(LABEL, feature.name), true),
      async evidence(_post, { signal, ended: how }) {
        if (before === null || how !== "done") return null;
        after = await readSequence(lane, run, delivery, { feature, signal });
        return after === null ? null : { effect: feature.effect, before, after };
      },
    });
    if (!end) return "stopped"; // it has said it all
    step(lane, run, { type: "operate-no" });
    entry.why = end.why?.slice(0, MAX_WHY) ?? null;
    noteEnd(lane, run, delivery, { entry, feature, end });
    // Auto Reframe made a sequence of its own.
    if (end.status === "ok" && feature.effect !== "reframe") before = after;
    await persist(lane, run);
  }
  return open;
}

/** Null for any sequence but the edit's own, or the one that Auto Reframe made from it. */
async function readSequence(
  lane: Lane,
  run: EditRun,
  { project = "" }: Delivery,
  {
    feature,
    signal,
  }: {
    feature: OwnFeature;
    signal: Parameters<NonNullable<OperatorHooks["evidence"]>>[1]["signal"];
  },
): Promise<string | null> {
  const isReframe = feature.effect === "reframe";
  const request = { sequence: isReframe ? null : project, dir: run.outDir ?? "", signal };
  const read = await lane.deps.readSequence?.(request).catch(() => null);
  if (!read?.ok) return null;
  const name = summarizeXmeml(read.text)?.sequence.normalize("NFC") ?? "";
  const own = project.normalize("NFC").trim();
  const isIts = isReframe ? name !== own && name.startsWith(own) : name === own;
  return isIts ? read.text : null;
}

function noteEnd(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
  { entry, feature, end }: { entry: FeatureEnd; feature: OwnFeature; end: OfferEnd },
): void {
  const { status, why } = end;
  const { name } = feature;
  const lines = linesFor(run.lang);
  const say = (line: string) => tell(lane, run, line, true);
  if (status === "ok") {
    entry.status = "verified";
    say(lines.ownDone(LABEL, name));
  } else if (status === "declined") {
    entry.status = status;
    addGap(delivery, "own-declined");
    say(lines.ownDeclined(LABEL, name));
  } else if (status === "blocked" && why === "not-in-menus") {
    entry.status = status;
    addGap(delivery, "own-blocked");
    say(lines.ownMissing(LABEL, name));
  } else {
    const isUnproven = status === "unverified" || why === "escalated";
    entry.status = isUnproven ? "unverified" : status;
    addGap(delivery, isUnproven || status !== "blocked" ? "own-unverified" : "own-blocked");
    say(lines.ownFailed(LABEL, name));
  }
}
