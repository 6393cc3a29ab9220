/**
 * NAME     voice-video: edits a recording by voice alone, from the price to the finished project
 * PURPOSE  A yes starts exactly the price that was heard in full. Only the lane's own jobs are answered.
 * SCOPE    createVoiceVideoLane. It keeps its state in memory, and acts in no other app.
 */
import { isAbsolute } from "node:path";
import { createLog } from "#main/shared/log.ts";
import { isNumber, recordOf, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { spokenAnswer, spokenCommand } from "../gates/spoken-answer/index.ts";
import type { BudgetAnswer } from "../runner/planning/budget-question.ts";
import type { StartJob } from "../runner/planning/start.ts";
import type { JobEvent } from "../runner/types.ts";
import { EDITOR_LABELS } from "../video-options/index.ts";
import { LINES, spokenSentence, timePhrase } from "./lines.ts";
import { type PlanDeps, planRequest, type Priced } from "./plan-request.ts";

export { LINES } from "./lines.ts";

const log = createLog("voice-video");

/** How long a question and a price can be answered. */
export const PENDING_MS = 2 * 60_000;
const MAX_STEP = 240;
const PROJECT = /\.(?:fcpxmld?|xml)$/i;

type Kind = "start" | "budget" | "open";
interface Question {
  kind: Kind;
  jobId: string;
  name: string;
  editor: EditorId;
  folder: string;
  /** What a yes approves in all, in agent messages. */
  credits?: number;
  /** The app that opens the project, and how the edit is brought in. */
  app?: string | null;
  step?: string | null;
}
interface Armed extends Question {
  /** Null while the question is being said. */
  heardAt: number | null;
  until: number;
}
interface Job extends Pick<Priced, "editor" | "folder" | "name"> {
  /** Events that came before the start was answered. */
  held: JobEvent[] | null;
  /** The user stopped it, and knows. */
  quiet: boolean;
}

export interface SayOptions {
  /** Not the answer to a turn. */
  later?: boolean;
  /** Shown when the line can't be heard. */
  notice?: string;
  noticeOnly?: boolean;
}

export interface VoiceVideoDeps extends PlanDeps {
  jobs: PlanDeps["jobs"] &
    Record<"stop" | "status", (jobId: string) => Promise<unknown>> & {
      start: (start: StartJob) => Promise<unknown>;
      budgetAnswer: (answer: BudgetAnswer) => Promise<unknown>;
      openResult: (given: UnknownRecord) => Promise<unknown>;
    };
  /** `done` resolves to false when the line was cut off. */
  say: (
    line: string,
    options: SayOptions,
  ) => boolean | { heard: boolean; done?: Promise<boolean> | null };
  editorApp?: (editor: EditorId, file: string) => Promise<string | null>;
}

interface Handled {
  handled: boolean;
}
const HANDLED: Handled = { handled: true };
const PASSED: Handled = { handled: false };

export function createVoiceVideoLane(deps: VoiceVideoDeps) {
  const { clock, jobs } = deps;
  const now = () => clock.now();
  const mine = new Map<string, Job>();
  /** The open budget questions. Without `credits`, the job can't say how many it needs. */
  const waiting = new Map<string, { credits: number | null; more: number; name: string }>();
  let armed: Armed | null = null;
  let cutOff: { kind: Kind; at: number } | null = null;
  let priced: (Question & { until: number }) | null = null;
  let lastResult: Question | null = null;
  let isPlanning = false;

  const say = (line: string, later = false) => void deps.say(line, { later });
  const isLive = <It extends { until: number }>(it: It | null): it is It =>
    it !== null && now() < it.until;
  const disarm = (kind?: Kind, jobId?: string) => {
    const isMeant = (!kind || armed?.kind === kind) && (!jobId || armed?.jobId === jobId);
    if (isMeant) armed = null;
  };

  function ask(question: Question, line: string, { later = false, notice = line } = {}): void {
    if (later && isLive(armed)) return void deps.say(notice, { later, notice, noticeOnly: true });
    const said = deps.say(line, { later, notice });
    const done = typeof said === "object" ? (said.done ?? null) : null;
    if (typeof said === "object" ? !said.heard : !said) return;
    const asked: Armed = { ...question, heardAt: null, until: now() + PENDING_MS };
    armed = asked;
    if (!done) asked.heardAt = now();
    void done?.then((isWhole) => {
      if (armed !== asked) return;
      if (isWhole) return void (asked.heardAt = now());
      armed = null;
      cutOff = { kind: asked.kind, at: now() };
      deps.say(notice, { later: true, notice, noticeOnly: true });
    });
  }

  async function plan(transcript: string, scene: unknown, turnId: string): Promise<void> {
    if (isPlanning) return say(LINES.busy);
    isPlanning = true;
    priced = null;
    disarm("start");
    try {
      const outcome = await planRequest(transcript, scene, turnId, { ...deps, say });
      if (typeof outcome === "string") return say(outcome);
      const { line, notice, ...question } = outcome;
      priced = { ...question, kind: "start", until: now() + PENDING_MS };
      ask({ ...question, kind: "start" }, line, { notice });
    } finally {
      isPlanning = false;
    }
  }

  async function start({ jobId, credits = 0, editor, folder, name }: Question): Promise<void> {
    priced = null;
    const job: Job = { editor, folder, name, held: [], quiet: false };
    mine.set(jobId, job); // its first events can come before the answer
    const answer = recordOf(await jobs.start({ jobId, approve: { via: "voice", credits } }));
    if (answer["ok"] === true) say(LINES.started);
    else {
      mine.delete(jobId);
      say(LINES.notStarted(spokenSentence(answer["error"], "it was not ready.")));
    }
    const held = job.held ?? [];
    job.held = null;
    for (const event of held) await hear(event);
  }

  async function answerBudget(jobId: string, isYes: boolean): Promise<void> {
    const { credits = null, name = "" } = waiting.get(jobId) ?? {};
    const answer = await jobs.budgetAnswer(
      isYes && credits !== null
        ? { jobId, approved: true, via: "voice", credits }
        : { jobId, approved: false },
    );
    waiting.delete(jobId);
    if (recordOf(answer)["ok"] !== true) return say(LINES.closed);
    if (isYes) return say(LINES.goingOn(name, credits ?? 0));
    const job = mine.get(jobId);
    if (job) job.quiet = true;
    say(LINES.stoppedHere);
  }

  async function openEdit({ jobId, app, editor, step }: Question): Promise<void> {
    const answer = recordOf(await jobs.openResult({ jobId, app }));
    if (answer["ok"] !== true) {
      return say(LINES.notOpened(spokenSentence(answer["error"], "no result to open.")));
    }
    const label = EDITOR_LABELS[editor];
    say(step && editor !== "finalcut" ? LINES.openingImport(label, step) : LINES.opening(label));
  }

  /** Whatever goes wrong, the words were for the lane. */
  async function acting(act: () => Promise<void>): Promise<Handled> {
    try {
      await act();
    } catch (error) {
      log.warn("an answer failed:", error);
      say(LINES.okay);
    }
    return HANDLED;
  }

  // ---- Commands

  async function stopAll(): Promise<void> {
    if (mine.size === 0) {
      const hadPrice = isLive(priced);
      priced = null;
      disarm("start");
      return say(hadPrice ? LINES.declined : LINES.noEdit);
    }
    let count = 0;
    for (const [jobId, job] of mine) {
      job.quiet = true; // its end can come before the answer
      const answer = recordOf(await jobs.stop(jobId).catch(() => null));
      if (answer["ok"] === true) count += 1;
      else job.quiet = false;
      waiting.delete(jobId);
      disarm(undefined, jobId);
    }
    say(count > 0 ? LINES.stopping(count) : LINES.noEdit);
  }

  async function tellStatus(): Promise<void> {
    const jobId = [...mine.keys()].at(-1);
    if (!jobId) return say(lastResult ? LINES.lastReady(lastResult.folder) : LINES.noEdit);
    const budget = waiting.get(jobId);
    if (budget) return say(budgetLine(budget));
    const job = recordOf(recordOf(await jobs.status(jobId))["job"]);
    const stages: unknown[] = Array.isArray(job["stages"]) ? job["stages"] : [];
    const isOver = (stage: unknown) =>
      ["done", "skipped"].includes(toText(recordOf(stage)["status"]));
    const left = recordOf(job["eta"])["p50_s"];
    const time = isNumber(left) ? timePhrase(left) : "";
    say(LINES.underWay(stages.filter(isOver).length, stages.length, time));
  }

  async function goOn(): Promise<void> {
    const [jobId, budget] = [...waiting].at(-1) ?? [];
    if (!jobId || !budget) return say(LINES.noBudget);
    if (budget.credits === null) return say(LINES.budgetUnknown(budget.name));
    disarm("budget", jobId);
    await answerBudget(jobId, true);
  }

  async function openLast(): Promise<void> {
    if (!lastResult) return say(LINES.noResult);
    disarm("open");
    const { app, folder, editor, step = null } = lastResult;
    if (app) await openEdit(lastResult);
    else say(LINES.ready(folder, EDITOR_LABELS[editor], step));
  }

  async function startPriced(): Promise<void> {
    const question = priced;
    priced = null;
    if (!isLive(question)) return say(LINES.noPrice);
    disarm("start");
    await start(question);
  }

  const commands = {
    stop: stopAll,
    status: tellStatus,
    "go-on": goOn,
    open: openLast,
    start: startPriced,
  } as const;

  // ---- Events of the lane's own jobs

  async function hear(event: JobEvent): Promise<void> {
    const { jobId } = event;
    const job = mine.get(jobId);
    if (!job) return;
    if (job.held) return void job.held.push(event);
    if (event.type === "budget-question") return askBudget(event, job);
    waiting.delete(jobId);
    disarm("budget", jobId);
    const { type } = event;
    if (type !== "job-done" && type !== "job-failed" && type !== "job-stopped") return;
    mine.delete(jobId);
    const { name, quiet } = job;
    if (type === "job-done") await offerResult(jobId, job);
    else if (type === "job-failed") {
      say(LINES.failed(name, spokenSentence(event.reason, "something went wrong.")), true);
    } else if (!quiet) say(stoppedLine(name, event.reason), true);
  }

  function askBudget(
    { jobId, spent, needed = 0 }: Extract<JobEvent, { type: "budget-question" }>,
    { name, editor, folder }: Job,
  ): void {
    if (needed <= 0) {
      waiting.set(jobId, { credits: null, more: 0, name });
      return say(LINES.budgetUnknown(name), true);
    }
    const credits = Math.ceil(spent + needed);
    const more = Math.max(1, credits - Math.floor(spent));
    waiting.set(jobId, { credits, more, name });
    const question: Question = { kind: "budget", jobId, credits, name, editor, folder };
    const notice = LINES.budgetNotice(name, more, credits);
    ask(question, LINES.budgetAsk(name, more, credits), { later: true, notice });
  }

  async function offerResult(jobId: string, { editor, folder, name }: Job): Promise<void> {
    const status = recordOf(await jobs.status(jobId).catch(() => null));
    const { open, files } = recordOf(status["job"]);
    const menus = toText(open).replace(/\s*>\s*/g, ", then ");
    const step = spokenSentence(menus, "", MAX_STEP) || null;
    const written: unknown[] = Array.isArray(files) ? files : [];
    const project = written.find(
      (file): file is string => typeof file === "string" && isAbsolute(file) && PROJECT.test(file),
    );
    const app = project ? await deps.editorApp?.(editor, project).catch(() => null) : null;
    lastResult = { kind: "open", jobId, editor, folder, name, app: app ?? null, step };
    const label = EDITOR_LABELS[editor];
    if (!app) return say(LINES.ready(folder, label, step), true);
    const notice = LINES.doneNotice(folder, label);
    ask(lastResult, LINES.done(folder, label), { later: true, notice });
  }

  return {
    plan,
    onEvent: hear,
    /** The question that a turn held since `heldSince` may answer. It has this one chance. */
    takePending({ heldSince }: { heldSince: number }): Question | null {
      const question = armed;
      if (!isLive(question) || question.heardAt === null || question.heardAt > heldSince)
        return null;
      armed = null;
      return question;
    },
    async answer(
      question: Question,
      transcript: string,
      { named = false, lessonLive = false } = {},
    ): Promise<Handled> {
      const said = spokenAnswer(transcript, question.kind, { named: named || lessonLive });
      if (!said) return PASSED;
      const isYes = said === "yes";
      return acting(async () => {
        if (question.kind === "budget") return answerBudget(question.jobId, isYes);
        if (isYes) return question.kind === "start" ? start(question) : openEdit(question);
        if (question.kind === "open") return say(LINES.leftThere(question.folder));
        priced = null;
        say(LINES.declined);
      });
    },
    async command(transcript: string): Promise<Handled> {
      const command = spokenCommand(transcript);
      return command ? acting(commands[command]) : PASSED;
    },
    overlapped,
    /** Tells the words that do answer a question which was still being said. */
    overlappedYes(transcript: string, hold: { heldSince: number }): Handled {
      const kind = overlapped(hold)?.kind;
      if (!kind || spokenAnswer(transcript, kind) !== "yes") return PASSED;
      say({ start: LINES.sayStart, budget: LINES.sayGoOn, open: LINES.sayOpen }[kind]);
      return HANDLED;
    },
  };

  /** The question that the user spoke over. Such a hold never answers it. */
  function overlapped({ heldSince }: { heldSince: number }): { kind: Kind } | null {
    if (!isNumber(heldSince)) return null;
    if (isLive(armed) && (armed.heardAt === null || armed.heardAt > heldSince)) {
      return { kind: armed.kind };
    }
    const isRecent = cutOff && cutOff.at >= heldSince && now() < cutOff.at + PENDING_MS;
    return cutOff && isRecent ? { kind: cutOff.kind } : null;
  }
}

function budgetLine(budget: { credits: number | null; more: number; name: string }): string {
  const { credits, more, name } = budget;
  return credits === null ? LINES.budgetUnknown(name) : LINES.budgetNotice(name, more, credits);
}

function stoppedLine(name: string, reason: unknown): string {
  switch (reason) {
    case "credits_exhausted":
    case "agent_messages_exhausted":
      return LINES.outOfCredits(name);
    case "agent_allowance_exhausted":
      return LINES.outOfAllowance(name);
    case "budget":
      return LINES.stoppedBudget(name);
    default:
      return LINES.stopped(name);
  }
}
