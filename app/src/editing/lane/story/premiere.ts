/**
 * NAME     premiere: has a film or sorted clips imported into Premiere Pro
 * PURPOSE  Premiere Pro opens nothing by itself: the Operator's steps bring the project in, after a tap.
 */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import {
  beginOffer,
  newOfferId,
  noteBegun,
  type OfferEnd,
  runOffer,
} from "../delivery/operator-sessions.ts";
import { untilProjectOpen } from "../delivery/premiere-open.ts";
import { addGap } from "../export/finish.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { captionsOf } from "./result-files.ts";

const LABEL = EDITOR_LABELS.premiere;

/**
 * Takes a written project to its end in Premiere Pro. It records the file, checks that the editor
 * and the Operator can be used, waits for an open project, makes the offer and settles the result.
 * Each way that ends the delivery goes through finish; a bare return means that the run moved on
 * during an await, or that runOffer gave no end.
 */
export async function storyToPremiere(
  lane: Lane,
  run: EditRun,
  files: readonly string[],
  finish: (lane: Lane, run: EditRun) => void,
): Promise<void> {
  const { outDir = "", delivery } = run;
  const { file } = delivery ?? {};
  if (!delivery || !file) return finish(lane, run);
  delivery.captions = captionsOf(run, file, files);
  // A file that can't be read is recorded with 0 bytes, and the delivery goes on.
  const bytes = await readFile(file).catch(() => Buffer.alloc(0));
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  record(lane, run, { type: "file", file: { name: basename(file), bytes: bytes.length, sha256 } });
  // The state is looked at again after each wait, because the run can be stopped meanwhile and
  // must not be finished a second time.
  if (run.state !== "delivering") return;
  const { operator, flags, editorInstalled } = lane.deps;
  const isThere = operator !== null && (await editorInstalled("premiere").catch(() => null));
  if (run.state !== "delivering") return;
  // Without an Operator or the editor there is nothing to offer. No import status or gap is set,
  // unlike in the cases below.
  if (!isThere) return finish(lane, run);
  const lines = linesFor(run.lang);
  if (!flags().agentMode) {
    delivery.import = { status: "blocked", why: "agent-mode" };
    addGap(delivery, "import-agent-mode");
    record(lane, run, { type: "session", outcome: "blocked", why: "agent-mode" });
    tell(lane, run, lines.editorNeedsAgent(LABEL, basename(outDir)), true);
    return finish(lane, run);
  }
  const sequence = delivery.project ?? delivery.event ?? "";
  const need = {
    recipe: "premiere.import-files",
    args: { jobDir: outDir, project: file, captions: delivery.captions, sequence },
  };
  const open = await untilProjectOpen(lane, run, need);
  if (run.state !== "delivering") return;
  // A user who declines to open a project made a choice, so no gap is added. Any other outcome
  // counts as blocked and leaves one.
  if (open !== "open") {
    const isDeclined = open === "declined";
    delivery.import = { status: isDeclined ? "declined" : "blocked", why: "not-open" };
    if (!isDeclined) addGap(delivery, "import-not-run");
    return finish(lane, run);
  }
  // When beginOffer refuses, the import is noted as busy and the delivery ends with a gap instead
  // of waiting for its turn.
  if (!beginOffer(lane, run)) {
    delivery.import = { status: "blocked", why: "busy" };
    addGap(delivery, "import-busy");
    return finish(lane, run);
  }
  const offerId = newOfferId(lane, run, "i");
  // Written before the offer runs, since settle takes the offerId from here into the final status.
  delivery.import = { status: "offered", offerId, at: lane.deps.clock.now() };
  const ended = await runOffer(lane, run, {
    offerId,
    ...need,
    post: "premiereImported",
    expect: {},
    onOffered: () => tell(lane, run, lines.editorOffer(LABEL), true),
    onSession: () => noteBegun(lane, run),
  });
  if (!ended) return;
  // The status and the steps are settled before finish, which words the delivery from them.
  settle(lane, run, delivery, ended);
  if (ended.status === "declined") tell(lane, run, lines.editorDeclined(LABEL), true);
  if (ended.line && !run.lang) tell(lane, run, ended.line, true);
  finish(lane, run);
}

function settle(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
  { status, why, via, left }: OfferEnd,
): void {
  const { offerId } = delivery.import ?? {};
  const imported = { why, ...(offerId && { offerId }), ...(via && { via }) };
  // Subtitles that were left over add a gap, yet the import still counts as verified. The three
  // steps follow in one go, with the postcondition recorded right after the first.
  if (status === "ok") {
    delivery.import = { ...imported, status: "verified" };
    if (left > 0) addGap(delivery, "import-subtitles");
    step(lane, run, { type: "operated" });
    record(lane, run, { type: "postcondition", post: "sequence-listed", verdict: "verified" });
    step(lane, run, { type: "rendered" });
    step(lane, run, { type: "qc-done" });
    return;
  }
  // "unverified" and "declined" are kept as they are, without a gap. Anything else becomes
  // "failed": a "blocked" end with the reason "language" gives the gap import-language, and other
  // reasons give import-not-run.
  const isKnown = status === "unverified" || status === "declined";
  delivery.import = { ...imported, status: isKnown ? status : "failed" };
  if (!isKnown) addGap(delivery, why === "language" ? "import-language" : "import-not-run");
  step(lane, run, { type: "operate-no" });
}
