/**
 * NAME     batch: several recordings that are edited the same way, on one card and with one yes
 * PURPOSE  The yes counts for exactly the plans that the card priced. When one of them ends, the card does.
 */
import { basename, extname } from "node:path";
import {
  batchCard,
  linesFor,
  MAX_RECORDINGS,
  minutesText,
  type Price,
  priceText,
} from "#main/editing/cards/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import type { Promised } from "#main/jobs/video-options/describe.ts";
import { describeOptions } from "#main/jobs/video-options/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import type { VideoOptions } from "#main/jobs/video-options/types.ts";
import { showReading } from "../cards/activity.ts";
import { showCard } from "../cards/card-queue.ts";
import { ask } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { end, newRun, step } from "../run/run-steps.ts";
import { choicesOf, type EditRequest, type Entered, makePlan } from "./plan.ts";
import { planHash } from "./plan-hash.ts";
import { priceRun, showPlan } from "./show-plan.ts";
import { type Found, takeRecording } from "./take-recording.ts";

const MAX_DESCRIPTION = 200;

/** `first` is the request's own run. It becomes that of the first recording. */
export async function planSeveral(
  lane: Lane,
  first: EditRun,
  request: EditRequest,
): Promise<Entered> {
  const lines = linesFor(first.lang);
  const ended = (line: string): Entered => ({ ok: false, why: first.reason ?? "stopped", line });
  const picked = await lane.deps.pickRecordings().catch(() => null);
  if (!isLive(first.state)) return ended("");
  if (picked === "moved-on") return ended(end(lane, first, "stop", "moved-on"));
  if (!picked?.length) return ended(end(lane, first, "stop", "cancelled", lines.cancelled));

  const found: Found[] = [];
  const failed: string[] = [];
  let problem = "";
  for (const file of picked.slice(0, MAX_RECORDINGS)) {
    const answer = await lane.deps
      .intake({ text: request.text, file, onReading: showReading(lane, first) })
      .catch(() => null);
    if (!isLive(first.state)) return ended("");
    if (answer?.ok) found.push(answer);
    else {
      failed.push(nameOf(file));
      problem ||= answer?.line ?? "";
    }
  }
  if (found.length === 0) {
    const line = problem || lines.blocked("I couldn't read that recording.");
    return ended(end(lane, first, "block", "no-recording", line));
  }

  const choices = await choicesOf(lane, request);
  const taken = found.map(
    (recording) => (run: EditRun) => takeRecording(lane, run, recording, request.scene),
  );
  const tooMany = picked.slice(MAX_RECORDINGS).map(nameOf);
  const asked = { ...request, ...(choices && { choices }) };
  return planEach(lane, first, taken, asked, { failed, tooMany });
}

/** Plans the same edit of each recording, on one card. `recordings`: each gives a run its recording. */
export async function planEach(
  lane: Lane,
  first: EditRun,
  recordings: readonly ((run: EditRun) => void)[],
  request: EditRequest,
  {
    failed = [],
    tooMany = [],
    beforeCard,
  }: { failed?: string[]; tooMany?: string[]; beforeCard?: () => void } = {},
): Promise<Entered> {
  const ended = (line: string): Entered => ({ ok: false, why: first.reason ?? "stopped", line });
  const runs: EditRun[] = [];
  for (const [at, takeRecordingOf] of recordings.entries()) {
    if (!isLive(first.state)) break;
    const run = at === 0 ? first : newRun(lane, request.entry, request.language);
    if (at > 0) {
      run.batch = first.id;
      step(lane, run, { type: "request" });
    }
    takeRecordingOf(run);
    const refused = await makePlan(lane, run, request);
    if (refused !== null && at === 0) return ended(refused);
    if (refused === null && isLive(run.state)) runs.push(run);
    else failed.push(runName(run));
  }
  if (!isLive(first.state)) {
    for (const run of runs)
      if (isLive(run.state)) end(lane, run, "stop", first.reason ?? "stopped");
    return ended("");
  }
  beforeCard?.();
  if (runs.length > 1)
    return { ok: true, runId: first.id, line: showBatch(lane, runs, { failed, tooMany }) };
  // The card of one recording has no row for the others.
  first.plan?.blocked.push(
    ...failed.map((name) => leftOut(name, "it couldn’t be read")),
    ...tooMany.map((name) => leftOut(name, `${MAX_RECORDINGS} is the most at once`)),
  );
  return { ok: true, runId: first.id, line: showPlan(lane, first) };
}

const leftOut = (name: string, why: string): Row => ({ kind: "recording", ask: name, why });

const nameOf = (file: string): string => basename(file, extname(file));

function showBatch(
  lane: Lane,
  runs: readonly EditRun[],
  leftOut: { failed: readonly string[]; tooMany: readonly string[] },
): string {
  const [first] = runs;
  if (!first) return "";
  for (const run of runs) {
    run.batch = first.id;
    priceRun(lane, run);
  }
  const { credits, eta_s, listenS } = priceOfAll(runs);
  const { editor = "finalcut", engine, lang } = first;
  const { description, blocked, skin } = batchPromises(runs, first.asked?.options);
  const { ownStepsOff, pc } = lane.deps.flags();
  const card = batchCard({
    names: runs.map(runName),
    ...leftOut,
    editorLabel: EDITOR_LABELS[editor],
    description,
    skin,
    skinCheckOff: ownStepsOff,
    pc,
    blocked,
    eta_s,
    credits,
    engine,
    listenS,
    stills: runs.some(({ promised }) => promised?.stills === true),
  });
  const hash = planHash({
    runId: first.id,
    stages: runs.map(({ plan }) => plan?.hash),
    credits,
    editor,
    cardText: card.text,
  });
  const runIds = runs.map(({ id }) => id);
  lane.batches.set(first.id, { id: first.id, runIds, hash, credits, approved: false });
  showCard(lane, first, "plan", card, hash);

  const lines = linesFor(lang);
  const name = `${runs.length} recordings`;
  const notice = lines.priceNotice(name);
  if (first.entry === "voice") {
    const price = priceText(credits, engine, undefined, listenS);
    const cant = [...new Set(runs.flatMap((run) => run.cant ?? []))];
    const lead = cant.length > 0 ? lines.cantYet(cant) : "";
    ask(lane, first, "start", lead + lines.price(name, minutesText(eta_s), price), notice, {
      hash,
    });
  }
  return notice;
}

function priceOfAll(runs: readonly EditRun[]) {
  const sum = (amount: (run: EditRun) => number | undefined) =>
    runs.reduce((total, run) => total + (amount(run) ?? 0), 0);
  return {
    credits: sum((run) => run.credits),
    eta_s: sum((run) => run.eta_s),
    listenS: sum((run) => run.source?.duration_s),
  };
}

/** What the run's card asks for, which can be the price of several recordings. */
export function priceOnCard(lane: Lane, runId: string): Price & { eta_s?: number | undefined } {
  const run = lane.runs.get(runId);
  const runs = runsOnCard(lane, run);
  if (runs.length > 1) return { ...priceOfAll(runs), engine: run?.engine };
  const { credits, about, engine, eta_s, source } = run ?? {};
  return { credits, about, engine, eta_s, listenS: source?.duration_s };
}

export function runsOnCard({ batches, runs }: Lane, run: EditRun | undefined): EditRun[] {
  const ids = batches.get(run?.batch ?? "")?.runIds ?? [run?.id ?? ""];
  return ids.flatMap((id) => runs.get(id) ?? []);
}

type Row = NonNullable<EditRun["plan"]>["blocked"][number];

/** What the card can say of all of them. */
export function batchPromises(
  runs: readonly EditRun[],
  options?: VideoOptions,
): { description: string | null; blocked: Row[]; skin: string | null } {
  const promises = runs.map(({ promised }) => promised);
  const promised: Promised = {
    leave: [...new Set(promises.flatMap((each) => each?.leave ?? []))],
    closedCaptions: promises.every((each) => each?.closedCaptions === true),
    lookColour: promises.every((each) => each?.lookColour === true),
  };
  const said = options ? describeOptions(options, promised) : runs[0]?.description;
  const rows = new Map<string, Row>();
  for (const row of runs.flatMap(({ plan }) => plan?.blocked ?? [])) {
    const asked = row.ask.toLowerCase();
    if (asked && !rows.has(asked)) rows.set(asked, row);
  }
  const skins = new Set(runs.map(({ notes }) => notes?.["skin"] ?? null));
  const [skin = null] = skins.size === 1 ? skins : [];
  return {
    description: said?.slice(0, MAX_DESCRIPTION) ?? null,
    blocked: [...rows.values()],
    skin,
  };
}
