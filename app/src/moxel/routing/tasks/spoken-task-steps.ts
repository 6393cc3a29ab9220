/**
 * NAME     spoken-task-steps: the routing steps that stop, change and start tasks
 * PURPOSE  A request starts on the user's own words. One that only a model found always asks first.
 * SCOPE    createTaskSteps; claimedTaskWords
 */
import { STOPPED_LINE } from "#main/agents/cua/screen-control/computer-cards.ts";
import { createLog } from "#main/shared/log.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { shapedLikeRequest } from "../do-or-ask.ts";
import type { Neighbours } from "../neighbours.ts";
import { saysSecret } from "../said-secret.ts";
import { isHowTo, normalize, taskWordsFor } from "../talk-intent/index.ts";
import type { Handled, RoutedTurn, Steps } from "../turn/routed-turn.ts";
import type { OfferOptions, RunItOffers } from "./run-it-offer.ts";
import type { Stops } from "./stop-and-after.ts";
import type { SwitchOffCards } from "./switch-off-cards.ts";

const log = createLog("talk");

const PLAIN_QUESTION_RE =
  /^(?:(?:ok|okay|so|um|uh|hey|well|and|alright|actually|wait) )*(?:what|why|where|when|who|whom|whose|which|how|is|are|was|were|does|did|am)\b/;
const LOST_CHECKS: ReadonlySet<string> = new Set(["timeout", "error", "unparsed"]);

export interface TaskStepDeps
  extends
    Pick<RunItOffers, "offerTask">,
    Pick<
      Stops,
      "stopRunsByVoice" | "stoppedEarly" | "stoppedToChange" | "afterStopAnswer" | "stopsNotes"
    >,
    Pick<SwitchOffCards, "tellTasksOff"> {
  neighbours: Pick<Neighbours, "video">;
  sayTurnLine: (line: string, lang: string) => void;
  clearInk: () => void;
  /** The id of the app that is in front, other than ours. */
  lastApp: () => string | null;
  markTurn: (fields: { route: string }, logTurn: string | null) => void;
}

export function createTaskSteps(deps: TaskStepDeps): Steps {
  /** Returns the app that the words were said over, if the user has gone on in another since. */
  const leftApp = ({ overApp }: RoutedTurn) => (overApp === deps.lastApp() ? null : overApp);

  function offer(turn: RoutedTurn, task: string, options: OfferOptions = {}): Handled {
    const { question, regionBox, isIncomplete } = turn;
    const { id: turnId, lineLanguage: lang } = question;
    const app = leftApp(turn);
    const alwaysCard = isIncomplete || options.alwaysCard === true;
    const offered = deps.offerTask(task, { regionBox, turnId, lang, app, ...options, alwaysCard });
    if (offered.kind === "off") deps.tellTasksOff(offered.offer, lang);
    // A newer turn has the voice.
    else if (offered.line && !(offered.kind === "offered" && turn.isStale()))
      deps.sayTurnLine(offered.line, offered.lang);
    const route = offered.kind === "offered" ? "task" : `task-${offered.kind}`;
    return { route, reason: turn.verdict.reason };
  }

  function raiseRunItFromVerdict(turn: RoutedTurn, modelTask: string): void {
    const { words } = turn.question;
    const task = claimedTaskWords(words);
    if (!task) return;
    deps.clearInk();
    const taken = deps.neighbours.video.takeTask([modelTask, task, words], turn);
    if (taken) {
      log.debug(`model task verdict -> ${taken}`);
      return deps.markTurn({ route: taken }, turn.logTurn);
    }
    // Without its end, a task could do what the user ruled out. The whole words are refused as too long.
    const isCut = task.length === TASK_MAX_LENGTH;
    const { route } = offer(turn, isCut ? words : task, { alwaysCard: true });
    log.debug(`model task verdict -> ${route}`);
  }

  /** The answer has just been given, so nothing more is said, whatever becomes of the offer. */
  function offerAfterLostCheck(turn: RoutedTurn): void {
    const { check, regionBox } = turn;
    const { words, id: turnId } = turn.question;
    if (!check || !LOST_CHECKS.has(check.outcome.why)) return;
    if (!shapedLikeRequest(check.reason, words)) return;
    deps.offerTask(words, { regionBox, turnId, app: leftApp(turn), alwaysCard: true });
  }

  function answerStopped(turn: RoutedTurn): Handled | null {
    const isAnswer = deps.afterStopAnswer(turn.question.words, {
      app: turn.app,
      say: (line) => deps.sayTurnLine(line, "en"),
      offer: (task, app) => void offer(turn, task, { app }),
    });
    return isAnswer ? { route: "after-stop" } : null;
  }

  return {
    async stopRuns(turn) {
      const { question, app, isStale } = turn;
      const { words } = question;
      const isStopped = deps.stopRunsByVoice(words);
      if (!isStopped || deps.stopsNotes(words)) return null;
      const isEarly = deps.stoppedEarly();
      if (await deps.stoppedToChange(words, app)) {
        // Another question doesn't take the change back, though no later step of this turn runs then.
        return isStale() && !saysSecret(words) ? answerStopped(turn) : null;
      }
      if (isEarly) deps.sayTurnLine(STOPPED_LINE, "en");
      return { route: "stop" };
    },

    afterStop: answerStopped,

    task(turn) {
      const { verdict, question, makeFrom } = turn;
      if (verdict.intent !== "task") return null;
      return offer(turn, verdict.task ?? question.words, { folder: makeFrom?.folder });
    },

    modelTask(turn) {
      const modelTask = turn.result?.task?.trim() ?? "";
      if (modelTask || turn.result?.claimed) raiseRunItFromVerdict(turn, modelTask);
      else offerAfterLostCheck(turn);
      return null;
    },
  };
}

/** The task that the user's words stand for. Empty for a question, whatever the model made of it. */
export function claimedTaskWords(words: string): string {
  if (!words || isHowTo(words) || PLAIN_QUESTION_RE.test(normalize(words).text)) return "";
  return cutText(taskWordsFor(words) || words, TASK_MAX_LENGTH);
}
