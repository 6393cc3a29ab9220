/**
 * NAME     run-it-offer: turns the user's words into one approved run
 * PURPOSE  Spoken, typed and amended tasks pass the same switches, get the same card and leave the same note.
 * SCOPE    createRunItOffers; computeVoiceTaskPayload
 * NOTES    A task is always the user's own words, never a model's. The overlay starts the run, and the agent
 *          honours that only against the note written here.
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { taskCard } from "#main/moxel/gates/task-card.ts";
import { type ClosedOffer, taskOffer } from "#main/moxel/gates/task-offer.ts";
import { lineFor } from "#main/moxel/talk/spoken-lines/index.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { ROUTING_LINES } from "../lines.ts";
import type { VideoRequests } from "../neighbours.ts";
import { isConsequentialTask } from "../talk-intent/index.ts";
import type { ComputerAgent } from "./agent.ts";
import {
  bringForwardFor,
  type FrontDeps,
  namedAppOf,
  readOtherApp,
  staysInFront,
} from "./bring-forward.ts";
import { TASK_LINES, TYPED_TASK_LINES } from "./lines.ts";
import type { RunApprovals } from "./run-approvals.ts";

const log = createLog("tasks");

export const RUN_IT_CARD_MS = 30_000;
const TURNS_KEPT = 16;
const OLD_PLAN_POLL_MS = 100;

export interface VoiceTask {
  task: string;
  consequential: boolean;
  /** The area that the user selected, in global points. */
  regionBox: Box | null;
  /** The talk turn that asked, on which the run's closing line is spoken. Absent for a typed task. */
  turnId?: string;
}

export interface OfferOptions extends Partial<Omit<VoiceTask, "task" | "consequential">> {
  /** For a task that only a model found, which text on the screen could have steered. */
  alwaysCard?: boolean;
  /** The folder that the task makes something from. */
  folder?: UnknownRecord | undefined;
  /** The app that the task is about, if another is in front now. One that the task names goes first. */
  app?: string | null;
  /** The language of `line`. English by default. */
  lang?: string;
}

/** `line` is for the caller to say or show, and may be empty. */
export type Offered =
  | {
      kind: "offered" | "unavailable" | "no-access" | "too-long" | "busy";
      line: string;
      lang: string;
    }
  | { kind: "off"; offer: ClosedOffer };

export interface RunItOffers {
  /** Returns at once. The card and the start follow by themselves. */
  readonly offerTask: (task: string, options?: OfferOptions) => Offered;
  /** Drops an approved task whose run has not begun. Returns its words, or null if there was none. */
  readonly withdraw: () => string | null;
  /** Whether a task was offered on this talk turn. */
  readonly isRunItTurn: (turnId: string) => boolean;
}

export interface OfferDeps extends FrontDeps {
  agent: () => ComputerAgent | null;
  /** The id of the app that the user was in last, other than this one. Null while unknown. */
  lastApp: () => string | null;
  mayBeVideo: VideoRequests["mayBeMeant"];
  settings: () => Pick<Settings, "cua">;
  /** Whether a task drives the input. Only one can. */
  isRunning: () => boolean;
  approvals: RunApprovals;
  /** The display of a window, or that of the pointer for an app without one. */
  displayOf: (window: Box | null) => number | null;
  sendVoiceTask: (message: VoiceTaskMessage) => void;
  /** Takes the sent task's "Starting…" off the screen. What becomes of its plan is then not told. */
  withdrawVoiceTask: () => void;
  notice: (message: string) => void;
  /** What to tell the user if nothing can click or type in other apps; null if that works. */
  actingOff: () => string | null;
}

/** Null for no words, or too many. */
export function computeVoiceTaskPayload(words: string): VoiceTask | null {
  const task = words.trim();
  if (!task || task.length > TASK_MAX_LENGTH) return null;
  return { task, consequential: isConsequentialTask(task), regionBox: null };
}

export function createRunItOffers(deps: OfferDeps): RunItOffers {
  const { approvals } = deps;
  const runItTurns: string[] = [];
  /** The approved task whose app is coming forward. */
  let starting: VoiceTask | null = null;
  /** The task whose card waits for its answer. */
  let asking: VoiceTask | null = null;

  async function offerRunIt(agent: ComputerAgent, payload: VoiceTask, options: OfferOptions) {
    const { task } = payload;
    // The user has asked for something else since. Only one question can be open, and a yes would start the old task.
    const isOldStarting = agent.isStarting();
    if (isOldStarting) withdraw();
    if (asking || isOldStarting) agent.cards.resolveAgentCardAsk(false);
    if (agent.needsYouWait.waiting()) {
      // The waiting job holds the input, and its card would keep this task's card off the screen.
      starting = payload;
      await agent.needsYouWait.close();
      if (starting !== payload) return;
      starting = null;
    }
    if (options.alwaysCard) {
      const card = { act: "run", text: TASK_LINES.runIt(task) };
      asking = payload;
      const isYes = await agent.cards
        .askAgentCard(card, RUN_IT_CARD_MS, TASK_LINES.runItLabels)
        .finally(() => asking === payload && (asking = null));
      if (!isYes) return;
    }
    starting = payload;
    // The plan from before the stop would take this approval, and the new one would ask on a card.
    while (starting === payload && agent.isStarting() && approvals.isWithdrawn(task))
      await sleep(deps.clock, OLD_PLAN_POLL_MS);
    if (starting !== payload) return;
    const place = await appFor(task, agent, deps, options.app).catch(() => TASK_LINES.noApp);
    if (starting !== payload) return;
    starting = null;
    if (typeof place === "string") return deps.notice(place);
    if (!taskOffer(deps.settings()).offer) return;

    approvals.approve({ task, pid: place.pid, displayId: deps.displayOf(place.windowBounds) });
    if (options.folder) approvals.keepFolder(task, options.folder["documents"]);
    const { regionBox, turnId } = payload;
    deps.sendVoiceTask({
      task,
      approved: true,
      ...(regionBox && { regionBox }),
      ...(turnId && { turnId }),
    });
  }

  function withdraw(): string | null {
    const agent = deps.agent();
    const task = approvals.clear(agent?.isStarting() === true) ?? starting?.task ?? null;
    starting = null;
    if (task === null) return null;
    deps.withdrawVoiceTask();
    agent?.cards.resolveAgentCardAsk(false); // it may ask about the task's plan
    return task;
  }

  return {
    offerTask(words, options = {}) {
      const agent = deps.agent();
      if (!agent) return { kind: "unavailable", line: ROUTING_LINES.noTasks, lang: "en" };
      const offer = taskOffer(attempt(deps.settings));
      if (!offer.offer) return { kind: "off", offer };
      const payload = computeVoiceTaskPayload(words);
      if (!payload) return { kind: "too-long", line: TYPED_TASK_LINES.tooLong, lang: "en" };
      const { regionBox = null, turnId, lang = "en" } = options;
      const off = attempt(deps.actingOff);
      if (off) return { kind: "no-access", line: off, lang: "en" };

      const app = options.app ?? deps.lastApp() ?? "";
      const { task } = payload;
      const alwaysCard =
        options.alwaysCard === true || taskCard(task).card || deps.mayBeVideo(task, app);
      // The card of an earlier offer, or of a job that waits, makes room for this one. A running task's question doesn't.
      const isWaiting = agent.needsYouWait.waiting();
      const isPlanned = starting !== null || (agent.isStarting() && approvals.isWaiting());
      const isBusy = !isWaiting && (deps.isRunning() || isPlanned);
      if ((alwaysCard || isBusy) && !asking && !isWaiting && agent.cards.isOpen())
        return { kind: "busy", line: TASK_LINES.answerFirst, lang: "en" };
      if (isBusy) return { kind: "busy", line: TASK_LINES.busy, lang: "en" };
      if (turnId && runItTurns.push(turnId) > TURNS_KEPT) runItTurns.shift();
      const asked = { ...payload, regionBox, ...(turnId && { turnId }) };
      offerRunIt(agent, asked, { ...options, alwaysCard }).catch((error: unknown) => {
        if (starting === asked) starting = null;
        log.warn("the offer failed:", error);
      });
      // "On it" would be untrue while a card waits for its answer.
      const line = lineFor(alwaysCard ? "runItOffer" : "taskStart", lang) ?? "";
      return { kind: "offered", line, lang };
    },
    withdraw,
    isRunItTurn: (turnId) => runItTurns.includes(turnId),
  };
}

/** Resolves to the app that the run works in, or to the line that says why there is none. */
async function appFor(
  task: string,
  { apps }: ComputerAgent,
  deps: OfferDeps,
  over: string | null = null,
) {
  const off = deps.actingOff();
  if (off) return off;
  const named = await namedAppOf(task, apps, deps);
  if (named?.found?.bundle === null && !named.site) return TASK_LINES.notInstalled(named.app);
  if (named?.sure && !named.found && !named.site) return TASK_LINES.notSearched(named.app);
  const front = named?.sure ? null : await readOtherApp(deps);
  const inFront = !named || (front && staysInFront(task, front.app, deps)) ? front : null;
  if (!named && over && inFront?.app !== over) {
    const back = await bringForwardFor(null, apps, { ...deps, findLastApp: async () => over });
    return back ?? TASK_LINES.noApp;
  }
  // An app that is only implied comes forward for something new.
  return inFront ?? (await bringForwardFor(named, apps, deps)) ?? TASK_LINES.noApp;
}
