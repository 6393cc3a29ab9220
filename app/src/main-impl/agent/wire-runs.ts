/**
 * NAME     wire-runs: connects the agent's requests to the screen, the models and the account
 * PURPOSE  A task that the user has approved is carried out in the app in front, and its end is told.
 * SCOPE    The `agentRuns` feature.
 */
import { homedir } from "node:os";
import type { RunCards } from "#main/agents/cua/computer-loop/index.ts";
import { createStepRunner } from "#main/agents/cua/computer-loop/step-runner.ts";
import { folderPassages } from "#main/agents/cua/computer-prompt/index.ts";
import type { StepOutcome } from "#main/agents/cua/exec-session/index.ts";
import { isArmed } from "#main/agents/cua/input-helper/index.ts";
import type { OpenAppStep } from "#main/agents/cua/plans/plan-step.ts";
import { resumeCardText } from "#main/agents/cua/long-job/job-cards.ts";
import { createJobJournal, type JobJournal } from "#main/agents/cua/long-job/journal.ts";
import { fromJSON } from "#main/agents/cua/long-job/record.ts";
import { setAgentInputSource } from "#main/agents/cua/plans/plan-ask.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { secureFrontNeedsYou } from "#main/agents/cua/screen-checks/secure-input.ts";
import { computerLaneReadiness } from "#main/agents/cua/screen-control/lane-readiness.ts";
import { createRunTelling } from "#main/agents/cua/screen-control/run-telling.ts";
import { createNeedsYouWait } from "#main/agents/gates/needs-you-wait.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { registerCuaIpc } from "#main/agents/ipc/cua/index.ts";
import { createKillSwitch } from "#main/agents/ipc/cua/kill-switch.ts";
import type { TargetDeps } from "#main/agents/ipc/cua/screen-control/computer-target.ts";
import type { UnfinishedJob } from "#main/moxel/routing/tasks/agent.ts";
import type { RunEnd } from "#main/moxel/gates/after-stop/index.ts";
import { folderSource } from "#main/moxel/gates/turn-sources/index.ts";
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import { platform } from "#main/platform/index.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { tellRefusalCard } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import type { Needs } from "../wires.ts";
import { createAppLookup } from "./app-lookup.ts";
import { agentSkillsInput, createComputerGuide } from "./computer-guide.ts";
import { createOwnRects } from "./own-rects.ts";
import type { AgentRunsFeature } from "./runs-contract.ts";
import { createShotCapture } from "./shot-capture.ts";

export const needs = ["input", "tts", "routing", "agent", "tasks", "skills"] as const;
type Features = Needs<typeof needs>;

const STEP_MS = 60_000;
const PAUSE_MS = 3 * 60_000;
const JOB_ASK_MS = 10 * 60_000;
const JOB_LABELS = { approve: "Carry on", deny: "Stop" };

export function wire(core: Core, features: Features): AgentRunsFeature {
  const { clock, screen, shell } = core;
  const { agent, tasks, tts, routing } = features;
  const { sessions, helper, cards, acts, tape, noticeBook } = agent;
  const settings = () => core.settings.getSettings();
  const runEnded = createEvent<[end: RunEnd]>("runEnded");
  const apps = createAppLookup({ apps: () => platform().apps, home: homedir() });
  const needsYouWait = createNeedsYouWait({ sessions, clock });

  const killSwitch = createKillSwitch({
    settings,
    sessions,
    revokePlanApprovals: cards.approvals.revokeAll,
    releaseHeld: helper.releaseHeld,
  });
  killSwitch.cuaSyncEnv();
  core.liveSettings.onSaved(({ changed }) => {
    if (changed.includes("cua")) killSwitch.onAgentModeChanged();
  });

  setAgentInputSource(({ app, url }) => {
    const { userName, resume, memoryProfile } = settings();
    const front = app ? { bundle: app, url: url ?? "" } : null;
    return {
      profile: { userName, resume, memoryProfile },
      skills: { ...agentSkillsInput(core, features.skills, front) },
    };
  });
  const journal = createJobJournal({ accountDir: () => core.settings.currentAccountDir(), clock });
  const target = targetAccess(core, features);
  const notice = (message: string): void => core.send("notice", { message });
  const hands = {
    clock,
    verbs: helper,
    capture: createShotCapture({
      core,
      helper,
      book: noticeBook,
      displayEpoch: agent.displayEpoch,
      ownPainted: () => core.overlays.ownSurfaces.cuOwnSurfaces().rects,
      isSelf: target.isSelf,
    }),
    runnerRun: createStepRunner({ clock, open: openStep }),
    judgeStep: () => null,
    settings,
    refront: (id: string) => apps.activateApp(id),
    ownRects: createOwnRects(core, noticeBook),
    ownPids: () => [process.pid],
    parkActor: () => acts.driveAction({ phase: "park" }),
    onAction: acts.driveAction,
    holdWait: agent.talkHold.wait,
    createHandWatch: agent.createHandWatch,
    lastInputAt: agent.lastInputAt,
    typeUnits: platform().input.typeChunkUnits(),
    pasteboardText: async () => shell.clipboard.readText(),
    cards: runCards(features),
    audit: agent.audit,
  };

  const readCaps = async () => {
    const answer = await helper.caps();
    return answer.ok ? answer.caps : [];
  };
  let isLocked = false;
  shell.powerMonitor.on("lock-screen", () => void (isLocked = true));
  shell.powerMonitor.on("unlock-screen", () => void (isLocked = false));
  const readiness = async () =>
    computerLaneReadiness({
      provider: core.models.createProvider(settings()).computerUse,
      caps: await helper.caps(),
      captureGranted: screen.captureGranted(),
      screenLocked: isLocked,
    });
  const gates = { settings, sessions };

  registerCuaIpc({
    ...core,
    sessions,
    backgroundRun: {
      ...gates,
      readiness,
      displayOf: target.displayOf,
      readFront: () => screen.frontReads.read(),
    },
    computerEnable: {
      settings,
      target,
      askAgentCard: cards.askAgentCard,
      switchOn: () => core.applySettingsPatch({ cua: { ...settings().cua, computerUse: true } }),
    },
    computerRun: {
      ...gates,
      target,
      hands,
      readCaps,
      readiness,
      pointerReady: () => features.input.tap.open()?.canWatch() === true,
      pointerHolds: agent.pointerHolds,
      takeRunItApproval: tasks.takeRunItApproval,
      askConsent: cards.askAgentCard,
      cuaSyncEnv: killSwitch.cuaSyncEnv,
      meter: () =>
        createRunMeter(core.account.auth.gateway() ? core.account.agentRuns : null, {
          kind: "computer",
          clock,
        }),
      computerStep() {
        const provider = core.models.createProvider(settings());
        return (call) => provider.computerStep(call);
      },
      policy: () => null,
      permit: (task, front) =>
        openPermit(task, { ...routing.parts.defaultApps(), folderSource, front }),
      passages(task) {
        const documents = tasks.takeRunFolder({ task });
        return Array.isArray(documents) ? folderPassages(documents) : undefined;
      },
      guide: createComputerGuide(core, features.skills),
      tape,
      notice,
      telling: createRunTelling({
        speak: (line, turnId) =>
          void tts.speech.sayClosingLine(line, turnId && tasks.isRunItTurn(turnId) ? turnId : null),
        notice,
        tellRefusal(refusal) {
          tellRefusalCard(refusal, core);
          tts.refusals.take(refusal);
        },
        quiet: needsYouWait,
      }),
      ended: runEnded.emit,
      apps,
      journal,
      takeJobApproval: tasks.takeJobApproval,
      askJobCard: cards.askJobCard,
      askJob: (kind, text) =>
        needsYouWait.watch(kind, cards.askAgentCard(text, JOB_ASK_MS, JOB_LABELS)),
      isQuitting: () => core.quitting(),
    },
  });

  tasks.useAgent({
    cards,
    apps,
    needsYouWait,
    runHold: agent.talkHold,
    unfinishedJob: () => unfinishedJob(journal),
    onRunEnd: (listener) => void runEnded.on(listener),
  });
  return { onRunEnd: runEnded.on };
}

/** The job that a quit or a crash cut off. */
function unfinishedJob(journal: JobJournal): UnfinishedJob | null {
  const job = fromJSON(journal.unfinished());
  if (!job) return null;
  const { id, task, boxMs, apps } = job;
  return {
    id,
    task,
    boxMs,
    apps: apps.map(({ bundle }) => bundle),
    resumeCardText: resumeCardText({ task, apps, boxMs }),
    inScope: (app) => job.inScope(app),
    decline() {
      job.end("declined");
      journal.save(job.toJSON());
    },
  };
}

/** What a run must know of the app in front before it works there. */
function targetAccess({ screen, shell }: Core, { agent }: Features): TargetDeps {
  const ownNames = new Set(["ottervale", shell.app.getName().trim().toLowerCase()]);
  return {
    axReader: screen.axReader,
    isSelf({ pid, app, appName }) {
      const ownIds = platform().apps.ownIds() ?? [];
      const names = [app, appName].map((name) => name.trim().toLowerCase());
      return (
        pid === process.pid ||
        names.some((name) => ownNames.has(name)) ||
        ownIds.some((id) => names.includes(id.toLowerCase()))
      );
    },
    holdsSecureInput: (pid) =>
      secureFrontNeedsYou({ helper: agent.helper, input: platform().input }, pid),
    displayOf(window) {
      const at: Box = window ?? { ...shell.screen.getCursorScreenPoint(), w: 1, h: 1 };
      return screen.displayForWindow(at);
    },
  };
}

function runCards({ agent: { cards } }: Features): RunCards {
  return {
    askStep: (text, labels) => cards.askAgentCard(text, STEP_MS, labels),
    async askPause(text) {
      const labels = { approve: "Carry on", deny: "Stop" };
      return (await cards.askAgentCard(text, PAUSE_MS, labels)) ? "continue" : "stop";
    },
    askQuestion: async (text) => ({
      yes: await cards.askAgentCard(text, STEP_MS, { approve: "Yes", deny: "No" }),
    }),
    dismiss: () => void cards.resolve(false),
  };
}

async function openStep({ app, url, pane }: OpenAppStep): Promise<StepOutcome> {
  if (!isArmed()) return { ok: false, reason: "cua-disabled" };
  const where = url ? { url, ...(app && { app }) } : pane ? { pane } : app ? { app } : null;
  if (!where) return { ok: false, reason: "unsupported-verb" };
  const opened = await platform().input.openTarget(where);
  if (opened.ok) return { ok: true };
  const isMissing = isRecord(opened) && opened["detail"] === OPEN_NOT_INSTALLED;
  return { ok: false, reason: isMissing ? OPEN_NOT_INSTALLED : opened.reason };
}
