/**
 * NAME     stop-and-after: stops live runs on the user's word, and takes the answer to a stopped task
 * PURPOSE  Spoken and typed words stop the same runs, and a change goes through the usual offer.
 * SCOPE    createStops; liveRuns
 */
import {
  type AfterStopNote,
  afterStopNote,
  afterStopTurn,
  type AfterStopVerdict,
  isBrakeDuringRun,
  isStopDuringRun,
  isStopRequest,
  LINES,
  NOTE_LIVE_MS,
  noteLive,
  PLAN_ASKS,
} from "#main/moxel/gates/after-stop/index.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { TaskRecord } from "#main/agents/cua/task-record/index.ts";
import { SETTLE_MS } from "#main/agents/gates/needs-you-wait.ts";
import { folderSource } from "#main/moxel/gates/turn-sources/index.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import { holds } from "#main/shared/patterns.ts";
import { WEEKDAY } from "#main/shared/said-words/openers.ts";
import { stopsOnlyWork } from "#main/shared/said-words/small-words.ts";
import { saysOfText } from "#main/shared/said-words/text-words.ts";
import { classifyTalkIntent, notesStopWhileRecording, VIDEO_INTENT } from "../talk-intent/index.ts";
import { isSurelyEnglish } from "../talk-intent/foreign.ts";
import { normalize } from "../talk-intent/normalize.ts";
import { namesIn } from "../talk-intent/requests/plain-order.ts";
import { APP_NAME, COLOUR } from "../talk-intent/vocabulary.ts";
import type { ComputerAgent, TaskEnd } from "./agent.ts";
import { TYPED_TASK_LINES } from "./lines.ts";

const log = createLog("talk");

/** Pressing the talk keys may itself have ended the run that the spoken "stop" was meant for. */
const SAME_STOP_MS = 10_000;
/** A comparison and a plural are told by their ends. */
const VALUE_RE = holds`\d+|two|three|four|five|six|seven|eight|nine|ten|half|ones?|${WEEKDAY}|${COLOUR}|${APP_NAME}
  |(?:the|an?|my|our) [^ ]+|(?:say|write|add|mention) that|(?:more|less) [^ ]+|[a-z]{3,}(?<!th|v|nd|ft|rd|ut)er|[a-z]{3,}(?<![siu])s
  |actually|sorry|rather|instead(?! of)`;
/** "Do it here instead" */
const IN_FRONT_RE =
  /\b(?:here|yahan|yahin|this (?:app|window|tab|page|document|doc|file|sheet|email|chat|one))\b|यहाँ|यहां|यहीं/iu;

export interface AfterStopReply {
  /** The bundle id of the app in front. */
  app: string;
  /** Replies in the way that the turn came in. */
  say: (line: string) => void;
  /** `app` is the one that the stopped task worked in. Null if the user wants the one in front, or none is known. */
  offer: (task: string, app: string | null) => void;
}

export interface Stops {
  /** Returns true if it stopped a run, or one that was about to start. */
  readonly stopRunsByVoice: (words: string) => boolean;
  /** Whether the latest stop came before the task's run began. Such a task has no end that is told. */
  readonly stoppedEarly: () => boolean;
  /**
   * For words that have just stopped a task: "No, say that Thursday suits me". Resolves true if they also say what to
   * change, once `afterStopAnswer` can take them. `app`: the bundle id of the app in front. `signal` takes the change back.
   */
  readonly stoppedToChange: (words: string, app: string, signal?: AbortSignal) => Promise<boolean>;
  /** As `stoppedToChange`, for words that declined a question of the running task. Without a change, it runs on. */
  readonly changeRun: (words: string, app: string) => Promise<boolean>;
  /** Returns true if the words answered the stopped task. */
  readonly afterStopAnswer: (words: string, reply: AfterStopReply) => boolean;
  /** "Stop recording", while notes are being taken. It is no answer to a stopped task. */
  readonly stopsNotes: (words: string) => boolean;
  readonly runEnded: (end: TaskEnd) => void;
  /** What was done of a stopped task, for the run that goes on with it; else a new record. Any run spends it. */
  readonly takeProgress: (task: string) => TaskRecord;
  /** For a run that another kind of run goes on with. */
  readonly keepProgress: (task: string, progress: TaskRecord) => void;
  readonly isNoteLive: () => boolean;
  readonly forget: () => void;
}

/** What these begin can be continued itself. */
const BEGINS: ReadonlySet<string> = new Set(["task", VIDEO_INTENT, "guide", "teach"]);

interface StoppedTask extends AfterStopNote {
  readonly progress?: TaskRecord | undefined;
}

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  agent: () => ComputerAgent | null;
  /** Everything that drives input: the agent's runs and the typing of a rewrite. */
  sessions: Sessions;
  /** Drops the task that was approved but has not begun. Returns its words, or null if there was none. */
  withdrawTask: () => string | null;
  /** Drops an approved rewrite that has not been typed. Returns true if there was one. */
  withdrawRewrite: () => boolean;
  isTakingNotes: () => boolean;
  /** When the steps of a guide that is on the screen last moved on, in ms since 1970. 0 without one. */
  guidedAt?: () => number;
  /** See `WordRules`. */
  language?: () => string | null;
}

type Sessions = Pick<ExecSessions, "listSessions" | "canVeto" | "vetoSession">;

export function liveRuns({ listSessions, canVeto }: Sessions): string[] {
  return listSessions()
    .filter(({ status }) => canVeto(status))
    .map(({ id }) => id);
}

export function createStops(deps: Deps): Stops {
  const { clock } = deps;
  let note: StoppedTask | null = null;
  /** What the latest stop ended, if anything. */
  let stopped: {
    hasBegun: boolean;
    ended: Promise<unknown>;
    earlier: AfterStopNote | null;
  } | null = null;
  let stopCount = 0;
  /** The stopped task as it was offered again. */
  let resumed: StoppedTask | null = null;
  /** As the latest run took it, which may be stopped before it begins. */
  let taken: StoppedTask | null = null;
  /** The last tasks, the latest last. */
  let before: { task: string; at: number }[] = [];
  const stopsNotes = (words: string): boolean =>
    deps.isTakingNotes() && notesStopWhileRecording(words, { otherWork: true });

  function stopRunsByVoice(words: string): boolean {
    const agent = deps.agent();
    const { sessions } = deps;
    // A run that was stopped before can still be ending, when the user says again what to change.
    const ending = sessions.listSessions().filter(({ settled }) => !settled);
    const isStop = isStopDuringRun(words, ending.at(-1)?.title);
    if (!isStop && (!isBrakeDuringRun(words) || isAsking(agent))) return false;
    stopCount += 1;
    if (agent?.needsYouWait.closesFor(words, stopsOnlyWork)) {
      agent.needsYouWait
        .close()
        .catch((error: unknown) => log.warn("the card did not close:", error));
      return false;
    }
    const earlier = note;
    const vetoed = ending.filter(({ id }) => attempt(() => sessions.vetoSession(id)));
    if (vetoed.length > 0) log.debug(`stop -> ${vetoed.length} run(s) stopped`);
    const withdrawn = deps.withdrawTask();
    const isRewrite = deps.withdrawRewrite();
    const task = withdrawn ?? ending.at(-1)?.title ?? "";
    const ended = Promise.all(ending.map((session) => session.done()));
    stopped = task ? { hasBegun: withdrawn === null, ended, earlier } : null;
    // Its run will not end, so it is kept here for "go on".
    if (withdrawn !== null) {
      const progress = [resumed, taken].find((kept) => kept?.task === withdrawn)?.progress;
      const at = clock.now();
      note = { task: withdrawn, app: "", at, unbegun: true, progress };
    }
    const isSaidAgain = stopped !== null && saysChange(words, "");
    return withdrawn !== null || isRewrite || vetoed.length > 0 || isSaidAgain;
  }

  async function stoppedToChange(
    words: string,
    app: string,
    signal?: AbortSignal,
  ): Promise<boolean> {
    if (!stopped) return false;
    const { hasBegun, ended, earlier } = stopped;
    stopped = null;
    if (!saysChange(words, app)) return false;
    const count = stopCount;
    const isTakenBack = () => stopCount !== count || signal?.aborted === true;
    // A slow app or connection can keep a stopped run busy. As it ends, it would ask what to change.
    if (hasBegun) {
      do deps.agent()?.needsYouWait.quietNext();
      while (!(await withTimeout(clock, SETTLE_MS, ended)) && !isTakenBack());
    }
    if (isTakenBack()) return false;
    return note !== null && note !== earlier; // not every run's end is kept
  }

  async function changeRun(words: string, app: string): Promise<boolean> {
    const isLive = liveRuns(deps.sessions).length > 0 && !deps.agent()?.needsYouWait.waiting();
    return (
      isLive && saysChange(words, app) && stopRunsByVoice("stop") && stoppedToChange(words, app)
    );
  }

  function afterStopAnswer(words: string, reply: AfterStopReply): boolean {
    if (!note || stopsNotes(words)) return false;
    const now = clock.now();
    if ((deps.guidedAt?.() ?? 0) > note.at) note = null; // "Continue" is meant for the steps on the screen
    if (!note) return false;
    const isStopped = !note.brokeOff && !note.asks && !note.limit;
    if (isStopped && isStopRequest(words) && now - note.at <= SAME_STOP_MS) return true;
    const language = deps.language?.() ?? null;
    const { intent, reason } = classifyTalkIntent(words, { app: reply.app, language });
    const mayBeEnglish = ["en", "hi", null].includes(language) || isSurelyEnglish(words);
    const isForeign = reason === "foreign" || !mayBeEnglish;
    const heard = afterStopTurn(words, note, { now, intent, isForeign });
    const isProtest =
      heard.kind === "amend" && !note.asks && !isForeign && /^\W*(?:no|nope|nah)\b/i.test(words);
    const verdict: AfterStopVerdict =
      isProtest && !namesValue(words) ? { kind: "ask", line: LINES.what } : heard;
    const folder = attempt(() => folderSource(words));
    if (folder?.make && !folder.loose && verdict.kind !== "amend") {
      note = null;
      return false;
    }
    if (verdict.kind === "none") {
      const { asks, ...open } = note;
      const isOver = BEGINS.has(intent) || !noteLive(note, now);
      // A question that was passed over takes no other answer, but its task can still be carried on.
      note = isOver ? null : { ...open, ...(asks ? { brokeOff: true } : { asked: false }) };
      return false;
    }
    log.debug(`after-stop ${verdict.kind}`);
    const app = IN_FRONT_RE.test(words) ? null : note.app || null;
    // The end of the earlier request did not fit. The user can still carry on with it as it was.
    const isCut = verdict.kind === "amend" && verdict.task.length === TASK_MAX_LENGTH;
    resumed = "task" in verdict && !isCut ? { ...note, task: verdict.task, at: now } : null;
    resumed?.progress?.carryOn();
    note = verdict.kind === "ask" || isCut ? { ...note, at: now, asked: true } : null;
    if (isCut) reply.say(TYPED_TASK_LINES.tooLong);
    else if ("task" in verdict) reply.offer(verdict.task, app);
    else reply.say(verdict.line);
    return true;
  }

  return {
    stopRunsByVoice,
    stoppedEarly: () => stopped?.hasBegun === false,
    stoppedToChange,
    changeRun,
    afterStopAnswer,
    stopsNotes,
    runEnded(end) {
      const isPlan = end.reason === PLAN_ASKS;
      if (isPlan && note?.unbegun && (!end.task || end.task === note.task)) return;
      if (!isPlan) taken = null;
      const at = clock.now();
      const kept = deps.agent()?.needsYouWait.keepsNote() ? afterStopNote(end, at) : null;
      note = kept && { ...kept, progress: end.progress };
      const task = end.outcome === "succeeded" ? end.task : `${end.task} (not finished)`;
      if (end.task) before = [...before.slice(-1), { task, at }];
    },
    isNoteLive: () => !note?.brokeOff && noteLive(note, clock.now()),
    takeProgress(task) {
      taken = noteLive(resumed, clock.now()) ? resumed : null;
      resumed = null;
      const progress = taken?.task === task ? taken.progress : null;
      const recent = before.filter(({ at }) => clock.now() - at <= NOTE_LIVE_MS);
      return progress ?? new TaskRecord({ before: recent.map(({ task }) => task) });
    },
    keepProgress(task, progress) {
      resumed = { task, app: "", at: clock.now(), progress };
    },
    forget() {
      note = resumed = taken = null;
      before = [];
    },
  };
}

/** For words that stop a task. `app`: the bundle id of the app in front. */
function saysChange(words: string, app: string): boolean {
  if (!namesValue(words)) return false;
  const { intent } = classifyTalkIntent(words, { app });
  const note = { task: "any", app: "", at: 0 };
  return afterStopTurn(words, note, { now: 0, intent, runs: true }).kind === "amend";
}

/** "No, make it two" names what is wanted. "No, make it quick" and "No, at this price" don't. */
const namesValue = (words: string): boolean =>
  IN_FRONT_RE.test(words) ||
  saysOfText("otherwise", words) ||
  (!words.includes("?") && (VALUE_RE.test(normalize(words).text) || namesIn(words).size > 0));

/** A "no" belongs to the question that is waiting. When that cannot be read, one is assumed. */
function isAsking(agent: ComputerAgent | null): boolean {
  if (!agent) return false;
  return attempt(() => agent.cards.isAsking() || agent.needsYouWait.waiting()) ?? true;
}
