/**
 * NAME     lane: every video edit, from the request to its delivery
 * PURPOSE  One record for each edit, changed only through the state table, and paid for only by a yes to
 *          the price that was shown.
 * SCOPE    createEditingLane, once, for the composition root
 */
import { linesFor } from "#main/editing/cards/index.ts";
import type { JobEvent, NeedContext, Yes } from "#main/jobs/runner/types.ts";
import { deferred, withTimeout } from "#main/shared/async.ts";
import type { StoryAnswers } from "#main/shared/story-wire.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { type BrollAnswer, brollAnswer } from "./broll/answer.ts";
import { brollSheetNeed, brollView } from "./broll/chooser.ts";
import { cardAction } from "./cards/card-action.ts";
import { cardSeen, dropShownEdit, repaint } from "./cards/card-queue.ts";
import { createLaneState } from "./context.ts";
import type { LaneDeps } from "./deps.ts";
import { movieSaved, openMovie, opensIn, projectFileAction } from "./export/result-actions.ts";
import { approve, decline } from "./plan/approval.ts";
import { priceOnCard } from "./plan/batch.ts";
import { proofRetry } from "./proofs/answer.ts";
import type { EditRequest } from "./plan/plan.ts";
import { enter, requestEdit } from "./plan/request.ts";
import { choicesSaid } from "./plan/changed-plan.ts";
import { bringBack, setAside } from "./plan/set-aside.ts";
import { openInFinalCut } from "./revision/later-import.ts";
import { isOtherTimeline } from "./revision/own-timeline.ts";
import { history, revert, type RevertTo } from "./revision/revert.ts";
import { revise, reviseOps, type ReviseOptions } from "./revision/revise.ts";
import { studioEditorSeed, studioSeed } from "./revision/studio-seed.ts";
import { editorTimeline, transcript } from "./revision/timelines.ts";
import { isOlder } from "./revision/versions.ts";
import { budgetAnswer } from "./run/budget.ts";
import { onJobEvent } from "./run/job-events.ts";
import { offerUnfinished, recoverOnLaunch, resume } from "./run/recover.ts";
import { view } from "./run/run-view.ts";
import { answerQuestion, forgo, type Hold, overlapped } from "./spoken-turns/answers.ts";
import {
  editorTarget,
  keptInEditor,
  opensInEditor,
  showInEditor,
} from "./spoken-turns/kept-edit.ts";
import { repliesToPrice } from "./plan/changed-plan.ts";
import { carryOn } from "./spoken-turns/run-words.ts";
import {
  context,
  type Front,
  type TalkTurn,
  turn,
  typedChange,
  typedCommand,
} from "./spoken-turns/talk-turn.ts";
import { changeAccount, disable, stop, type StopOptions } from "./run/stop.ts";
import { storyApprove, storyDecline, type StoryYes } from "./story/approval.ts";
import { answerStoryNeed } from "./story/needs.ts";
import { type BoardChange, storyBoard, storyChange } from "./story/storyboard.ts";
import { storyThumbs } from "./story/thumbs.ts";

export type { LaneDeps } from "./deps.ts";
/**
 * Derived from the object that the factory returns, so a method added or changed below changes
 * this type too, and no separate interface has to be kept in step.
 */
export type EditingLane = ReturnType<typeof createEditingLane>;

/** A list that comes late is better than none. */
const READ_WAIT_MS = 30_000;

/**
 * Makes one lane state and returns methods that close over it. Nearly all of them only pass that
 * state on to the function that does the work, so rules about an edit belong there and not here.
 * Functions in deps are looked up when they are called: the tests replace some of them after the
 * lane is built, and the new ones count.
 */
export function createEditingLane(deps: LaneDeps) {
  const lane = createLaneState(deps);
  // Stands for a read that has not begun yet. Without it, a page that asks before recoverOnLaunch
  // would get an empty list at once instead of waiting.
  const firstRead = deferred<void>();
  // What runsRead waits for: firstRead until a read begins, then the read that began last.
  let lastRead: Promise<unknown> = firstRead.promise;

  /** Notes that the account's runs are being read. */
  function reading<Answer>(read: Promise<Answer>): Promise<Answer> {
    // The catch keeps lastRead from rejecting, so a failed read ends the wait as well. Whoever was
    // already waiting on firstRead is let go when a read ends; later calls of resolve change
    // nothing.
    lastRead = read.catch(() => {}).then(() => firstRead.resolve());
    // The caller gets the read itself, not the caught copy, and so still sees a failure.
    return read;
  }

  return {
    // Answers with ok false and a reason in "why" when no plan comes of it, such as "plan-waiting"
    // while another plan still waits for its yes.
    enter: (request: EditRequest) => enter(lane, request),
    request: (request: EditRequest) => requestEdit(lane, request),
    // A plan_hash that is not the waiting plan's gets the error "other-plan", and no job starts.
    approve: (yes: { runId: string; via: Yes; plan_hash?: string | null }) => approve(lane, yes),
    choicesSaid: (words: string) => choicesSaid(lane, words),
    setAside: (runId: string) => setAside(lane, runId),
    bringBack: (runId: string) => bringBack(lane, runId),
    decline: (runId: string, options?: { change?: boolean }) => decline(lane, runId, options),
    // A yes to a question that named no needed amount is refused with "no-credits", because there
    // is nothing to approve.
    budgetAnswer: (answer: { runId: string; yes: boolean; via: Yes }) => budgetAnswer(lane, answer),
    // With a job running, the edit is "stopping" after this and becomes "stopped" only with the
    // job's own event. A stop that comes while the start is still being answered is passed on to
    // the job afterwards.
    stop: (runId: string, options: StopOptions) => stop(lane, runId, options),
    // Two calls at the same time, such as a tap on the card and this one, resume the job once.
    resume: (runId: string, options: { via: Yes }) => resume(lane, runId, options),
    disable: () => disable(lane),
    enable: () => offerUnfinished(lane),
    // The read is noted before this returns, so a runsRead called right after it, without
    // awaiting, waits for the new account's runs and not for the old read.
    accountChanged: () => reading(changeAccount(lane)),
    // Usually the first read, and so the one that lets go the pages that asked early.
    recoverOnLaunch: () => reading(recoverOnLaunch(lane)),
    /** Resolves once the saved runs of the account are listed. A page can ask before they are read. */
    async runsRead(): Promise<void> {
      // lastRead is taken at the moment of the call. A read that begins during the wait is not
      // waited for.
      await withTimeout(deps.clock, READ_WAIT_MS, lastRead);
    },
    // Events can arrive before the call that starts the job has answered; they still have to reach
    // the edit.
    onJobEvent: (event: JobEvent) => onJobEvent(lane, event),
    // Resolves to false when the tapped action is not on the card that is up.
    cardAction: (id: string) => cardAction(lane, id),
    // The ids have to match those of the card on screen, in the same order; the same ids reversed
    // give false.
    cardSeen: (ids: readonly string[]) => cardSeen(lane, ids),
    repaint: () => repaint(lane),
    editShown: (runId: string) => dropShownEdit(lane, runId),
    /** The card that a tap answers. */
    frontCard() {
      // The head of the queue is the card on screen. Only its kind and edit are handed out, and
      // null when the queue is empty.
      const [head] = lane.cards;
      return head ? { kind: head.kind, runId: head.runId } : null;
    },
    /** The newest first. */
    list: () =>
      [...lane.runs.values()].toReversed().map((run): UnknownRecord => ({
        ...view(run),
        ...(opensInEditor(lane, run) ? { inEditor: true } : isOlder(lane, run) && { older: true }),
        ...(run.mode && { hasWords: false }),
        ...(run.savedMovie && { savedMovie: true }),
        opensIn: opensIn(run),
      })),
    // Null for an id that the lane doesn't hold. The key "starting" is there only while the start
    // is under way, and is otherwise left out, not false.
    status(runId: string): UnknownRecord | null {
      const run = lane.runs.get(runId);
      return run ? { ...view(run), ...(lane.starting.has(runId) && { starting: true }) } : null;
    },
    // A copy, so a caller that changes it doesn't change the lane's own questions.
    questions: () => structuredClone(lane.questions),

    // ---- Delivered edits
    openMovie: (runId: string) => openMovie(lane, runId),
    // A file belongs to one edit. If edit B is saved over the movie of edit A, A loses its
    // savedMovie, or both would open B's movie.
    movieSaved: (runId: string, file: string) => movieSaved(lane, runId, file),
    // If the edit may be in Final Cut already, its library is opened first, and the project file
    // only when that fails. Opening the file again would import it twice.
    openProject: (runId: string) => projectFileAction(lane, runId, "open"),
    revise: (runId: string, words: string, options: ReviseOptions) =>
      revise(lane, runId, words, options),
    // The type follows the third parameter of reviseOps, so the two can't drift apart.
    reviseOps: (runId: string, change: Parameters<typeof reviseOps>[2]) =>
      reviseOps(lane, runId, change),
    transcript: (runId: string) => transcript(lane, runId),
    editorTimeline: (runId: string, options?: { local?: boolean }) =>
      editorTimeline(lane, runId, options),
    revert: (runId: string, to?: RevertTo) => revert(lane, runId, to),
    history: (runId: string) => history(lane, runId),
    openInFinalCut: (runId: string, via: Yes, options?: { wait?: boolean }) =>
      openInFinalCut(lane, runId, via, options),
    studioSeed: (runId: string) => studioSeed(lane, runId),
    priceOnCard: (runId: string) => priceOnCard(lane, runId),
    studioEditorSeed: (runId: string) => studioEditorSeed(lane, runId),
    /** The editor whose timeline may be read back for a job. Null when no edits by hand were mentioned. */
    readbackEditor(jobId: string): EditorId | null {
      // Goes from job to edit to run. A job that belongs to no edit ends in null, like an edit
      // without changes by hand.
      const run = lane.runs.get(lane.byJob.get(jobId) ?? "");
      // A run without an editor counts as a Final Cut one, the same default as when its project is
      // opened.
      return run?.handEdited ? (run.editor ?? "finalcut") : null;
    },
    /** Whether an exported timeline is none of the job's edit. */
    isOtherTimeline(jobId: string, project: string, text: string): boolean {
      const run = lane.runs.get(lane.byJob.get(jobId) ?? "");
      // False for a job that has no edit here, so false alone doesn't prove that the timeline
      // belongs to it.
      return run !== undefined && isOtherTimeline(run, project, text);
    },
    proofRetry: (asked: { runId: string; what: string }) => proofRetry(lane, asked),
    editorTarget: (words?: string, scene?: unknown) => editorTarget(lane, words, scene),
    keptInEditor: () => keptInEditor(lane),
    showInEditor: (runId: string) => showInEditor(lane, runId),

    // ---- Films
    storyApprove: (yes: StoryYes) => storyApprove(lane, yes),
    storyDecline: (runId: string) => storyDecline(lane, runId),
    storyChange: (runId: string, change: BoardChange) => storyChange(lane, runId, change),
    storyBoard: (runId: string) => storyBoard(lane, runId),
    storyThumbs: (runId: string, shots: readonly unknown[]) => storyThumbs(lane, runId, shots),
    /** For the job runner. */
    answerStoryNeed: (kind: keyof StoryAnswers, need: UnknownRecord, context: NeedContext) =>
      answerStoryNeed(lane, kind, need, context),

    // ---- Cutaways
    brollAnswer: (answer: BrollAnswer) => brollAnswer(lane, answer),
    brollView: (runId: string) => brollView(lane, runId),
    /** For the job runner. */
    brollSheetNeed: (need: UnknownRecord, context: NeedContext) =>
      brollSheetNeed(lane, need, context),

    // ---- Spoken turns
    context: (hold: Hold & { front?: string | null }) => context(lane, hold),
    answer: (transcript: string, hold: Hold) => answerQuestion(lane, transcript, hold),
    /** Once no edit is under way, only these words are still about one. */
    carryOn: (text: string) => carryOn(lane, text),
    repliesToPrice: (words: string, front: { isQuiet: boolean }) =>
      repliesToPrice(lane, words, front),
    overlapped: (hold: Hold) => overlapped(lane, hold),
    forgo: (hold: Hold) => forgo(lane, hold),
    // Words that aren't about the edit come back with handled false, which leaves them to the
    // caller.
    turn: (transcript: string, options: TalkTurn) => turn(lane, transcript, options),
    typedCommand: (text: string, options?: Parameters<typeof typedCommand>[2]) =>
      typedCommand(lane, text, options),
    typedChange: (text: string, where: Front) => typedChange(lane, text, where),
    linesOf: (language?: string | null) => linesFor(language),
    // The flag is read at each call, so a change counts without a new lane.
    parkedLine: (language?: string | null) =>
      deps.flags().parked ? linesFor(language).parked : null,
  };
}
