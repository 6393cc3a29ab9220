/**
 * NAME     early: offers a film's sorted clips while the film is made
 * PURPOSE  The film then comes into the same event. Once Final Cut may have that event, it is never sent again.
 * SCOPE    earlyOrganiseNeed for the engine's question, earlyAnswer for the user's answer
 */
import { extname, isAbsolute } from "node:path";
import { earlyOrganiseCard, minutesText, STORY_LINES } from "#main/editing/cards/index.ts";
import { cleanName } from "#main/editing/cards/text.ts";
import { findEvent } from "#main/editing/fcp/import-event.ts";
import type { ImportVia } from "#main/editing/fcp/import-fcpxml/index.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { isNumber, type UnknownRecord } from "#main/shared/values.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { type EarlyImport, type EditRun } from "../run/run-record.ts";
import { persist, record } from "../run/run-steps.ts";
import { canTell, checkStoryFile, importStoryEvent } from "./import.ts";
import { isInside } from "./result-files.ts";

/** "offer" shows the card once. Before the film is written, the engine asks whether its event is there. */
export async function earlyOrganiseNeed(
  lane: Lane,
  run: EditRun,
  need: UnknownRecord,
): Promise<{ shown: boolean } | { imported: boolean }> {
  if (!run.film) throw new Error("this job is not a film");
  if (need["phase"] === "offer") return { shown: offer(lane, run, need) };
  // A card still unanswered at the check is taken down first, so that a late yes can't import the
  // clips after the engine was told they aren't there.
  closeEarlyCard(lane, run);
  // An import running in this process is awaited through lane.earlyImports. If the state says
  // "importing" but the map has no entry, the import belongs to an earlier process and is settled
  // by looking for the event.
  if (run.early?.state === "importing") {
    await (lane.earlyImports.get(run.id) ?? settleAfterQuit(lane, run, run.early));
  }
  // The states "later" and "failed" both answer false, as does a run that was never offered its
  // clips.
  return { imported: run.early?.state === "imported" };
}

/**
 * Returns true when the offer was taken up, by a card or by an import without asking. It returns
 * false for an empty event name, for a file that isn't an absolute .fcpxml path inside the run's
 * folder, and for a run that already has an early import, whatever became of it.
 */
function offer(lane: Lane, run: EditRun, { event: named, file, eta_s }: UnknownRecord): boolean {
  const event = cleanName(named, 120);
  const isProject =
    typeof file === "string" &&
    isAbsolute(file) &&
    extname(file).toLowerCase() === ".fcpxml" &&
    isInside(run, file);
  if (!event || !isProject || run.early || !lane.deps.story?.film) return false;
  run.early = { event, file, state: "offered" };
  void persist(lane, run);
  // With this setting no card or question appears. The import runs on in the background, and a
  // later "check" waits for it.
  if (lane.deps.flags().importWithoutAsking) {
    void importEarly(lane, run, run.early, "setting");
    return true;
  }
  const eta = isNumber(eta_s) ? eta_s : null;
  const library = libraryNameOf(run.library ?? "");
  showCard(lane, run, "organise", earlyOrganiseCard({ event, eta_s: eta, library }));
  const line = STORY_LINES.earlyAsk(event, minutesText(eta) || undefined);
  ask(lane, run, "organise", line, STORY_LINES.earlyNotice(event), { later: true });
  return true;
}

/** The sorted clips come with the film. */
export function closeEarlyCard(lane: Lane, run: EditRun): void {
  // Only an open offer is closed. An import under way or ended keeps its state, so calling this
  // again changes nothing.
  if (run.early?.state !== "offered") return;
  dropCard(lane, run);
  run.early.state = "later";
  void persist(lane, run);
  record(lane, run, { type: "fact", fact: "early-organise", met: false });
}

export async function earlyAnswer(
  lane: Lane,
  run: EditRun,
  yes: boolean,
  via: Yes,
): Promise<{ ok: true; imported: boolean } | Refused> {
  const { early } = run;
  // The first answer moves the state on from "offered", so a second one, such as a click after a
  // spoken yes, gets "not-asked".
  if (early?.state !== "offered") return { ok: false, error: "not-asked" };
  dropCard(lane, run);
  if (!yes) {
    early.state = "later";
    void persist(lane, run);
    tell(lane, run, STORY_LINES.earlyLater);
    return { ok: true, imported: false };
  }
  await importEarly(lane, run, early, via);
  return { ok: true, imported: stateOf(early) === "imported" };
}

function dropCard(lane: Lane, { id }: EditRun): void {
  dropQuestions(lane, id, "organise");
  dropCards(lane, id, "organise");
}

/**
 * Reads the state afresh after the await. The compiler still takes early.state for "offered" there
 * and would reject a comparison with "imported".
 */
const stateOf = ({ state }: EarlyImport): EarlyImport["state"] => state;

async function importEarly(
  lane: Lane,
  run: EditRun,
  early: EarlyImport,
  via: ImportVia,
): Promise<void> {
  // runImport sets "importing" and gives way at its first await, so the promise is in the map
  // before other code can see that state. Without the entry, a "check" would treat a running
  // import as one broken off by a quit.
  const importing = runImport(lane, run, early, via);
  lane.earlyImports.set(run.id, importing);
  await importing;
  lane.earlyImports.delete(run.id);
}

async function runImport(
  lane: Lane,
  run: EditRun,
  early: EarlyImport,
  via: ImportVia,
): Promise<void> {
  // Saved first, this state is the only trace of the import if the app quits during it;
  // settleAfterQuit starts from it.
  early.state = "importing";
  await persist(lane, run); // before Final Cut opens anything
  const { event, file } = early;
  const verdict = await checkStoryFile(lane, run, file);
  // A file that fails its check is never opened, so it ends as "refused" and the state becomes
  // "failed".
  const result = verdict?.ok
    ? await importStoryEvent(lane, run, { file, verdict, event, via })
    : { status: "refused" as const, opened: false };
  early.status = result.status;
  // "unverified" with opened true gives "imported", because the event may have arrived and must
  // not be sent twice. "unverified" with opened false gives "failed", and the clips can still come
  // with the film.
  const mayBeThere = result.status === "unverified" && result.opened;
  early.state = result.status === "verified" || mayBeThere ? "imported" : "failed";
  await persist(lane, run);
  // The outcome is saved even for a run that ended during the import, but the user is told nothing
  // more about it.
  if (!isLive(run.state)) return;
  const isIn = early.state === "imported";
  tell(lane, run, isIn ? STORY_LINES.earlyAdded(event) : STORY_LINES.earlyFailed, true);
}

/** The app quit during the import. An event that can't be looked for counts as there. */
async function settleAfterQuit(lane: Lane, run: EditRun, early: EarlyImport): Promise<void> {
  const wanted = { event: early.event, library: run.library ?? null };
  const inventory = (await lane.deps.inventory(wanted).catch(() => null)) ?? null;
  // "failed" needs proof: the inventory could be read and the event isn't in it. If "Oslo" is
  // wanted and only "Old" is listed, the import failed; if the lookup throws or returns null, it
  // counts as "imported".
  const isMissing = canTell(inventory) && !findEvent(inventory, wanted);
  early.state = isMissing ? "failed" : "imported";
  await persist(lane, run);
}
