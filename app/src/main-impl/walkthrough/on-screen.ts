/**
 * NAME     on-screen: connects walkthroughs to the screen
 * PURPOSE  A walkthrough observes the app in front, rings the next control and follows the user's commands.
 * SCOPE    guideOnScreen, for walkthrough/wire.ts; the channels of sessions, workflows, the pointer and target refreshes.
 */
import type { GuidedSession } from "#bridge/types/overlay.ts";
import { createWorkflows } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import type { RagDocs } from "#main/moxel/walkthrough/index.ts";
import { registerCompanionSessionIpc } from "#main/moxel/ipc/companion-session.ts";
import { registerCursorIpc } from "#main/moxel/ipc/cursor.ts";
import { registerRefreshTargetIpc } from "#main/moxel/ipc/refresh-target/index.ts";
import type { Steering } from "#main/moxel/routing/steps/walkthrough.ts";
import { platform } from "#main/platform/index.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { isWalkthrough } from "#page/lib/moxel/script/beats/index.ts";
import { overlayLocalDip } from "#main/overlay/fleet/cursor-ticker.ts";
import type { Answer } from "../answer/contract.ts";
import type { Talk } from "../talk/contract.ts";
import type { Core } from "../core/contract.ts";
import type { Speech } from "../tts/contract.ts";
import type { OnScreen, Planning } from "./contract.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import { accessibilityOff } from "../input/accessibility-prompt.ts";
import { armErrorPause } from "./error-pause.ts";
import { endLostDrawings } from "./lost-drawing.ts";
import { createObserve, type Observe } from "./observe.ts";
import { createStepPainter } from "./paint-step.ts";
import { createSpokenWalk, type SpokenWalk } from "./spoken-walk.ts";
import { createGuide, type Guide } from "./start-session.ts";
import { createVisionLocate } from "./vision-locate.ts";
import { createWorkflowTape } from "./workflow-tape.ts";

/** The longest edge of the screenshot that measures how light the screen is. */
const GLANCE_EDGE = 256;

interface Deps extends Planning {
  answer: Answer;
  talk: Pick<Talk, "cancelTurn" | "turn">;
  speech: Speech;
  /** Passages of the user's documents that are relevant to a goal. */
  documentsFor: (goal: string) => RagDocs | null;
  tellRefusal: () => boolean;
  log: (line: string) => void;
}

export function guideOnScreen(core: Core, deps: Deps): OnScreen {
  const { shell, clock, channels, fromTrustedFrame } = core;
  const looks = createObserve({ shell, clock, readFrontmost: core.screen.axReader.readFrontmost });
  const guide = leadSessions(core, deps, looks);
  makeWayForSettings(core, guide);
  endLostDrawings({
    ...core,
    isGuiding: () => guide.live() !== null,
    endAnswer() {
      deps.talk.cancelTurn();
      deps.speech.hush();
    },
    tell: (message) => core.send("notice", { message, kind: "warning" }),
  });
  const workflows = createWorkflows(clock);
  const { runTapeUp } = deps.parts;
  const tape = createWorkflowTape({ clock, overlays: core.overlays.fleet, runTapeUp });
  registerCompanionSessionIpc({
    ...deps.sessions,
    ...guide,
    channels,
    fromTrustedFrame,
    workflows,
    observe: looks.workflowObs,
    paint: tape.paintWorkflowDirective,
    hide: tape.hide,
  });
  registerPositionChannels(core, deps, guide);

  const spokenWalk = followAnswers(core, deps);
  const answerSteps = steerAnswerSteps(core, spokenWalk);
  return {
    guide: {
      ...guide,
      hears: (how) => guide.hears(how) || answerSteps.hears(how),
      steer: (how) => guide.steer(how) || answerSteps.steer(how),
    },
    spokenWalk,
    workflows,
    workflowObs: looks.workflowObs,
    workflowTape: tape,
  };
}

/** Stops the speech of a step that the user has left. Its line may still be waiting behind an earlier one. */
function hush({ speech }: Deps): void {
  speech.stopTts("superseded");
  speech.skipLines();
}

function clearStep({ overlays: { fleet } }: Core, deps: Deps): void {
  hush(deps);
  fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, "overlay:clear", {}));
}

/** Marks belong to the app below, and would lie across Settings. A guided session's step is painted again after it. */
function makeWayForSettings({ window, overlays: { fleet } }: Core, guide: Guide): void {
  window.settingsShown.on((isShown) => {
    if (!isShown) return guide.live()?.paintAgain();
    fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, "overlay:clear", { keepAct: true }));
  });
}

// ---- sessions -------------------------------------------------------------------------------------------------------

function leadSessions(core: Core, deps: Deps, looks: Observe): Guide {
  const { shell, clock } = core;
  const { fleet: overlays, scenes } = core.overlays;
  const { sessions, log, tellRefusal } = deps;
  /** The chip shows on every display that a walkthrough is watching. Its end also clears the step. */
  const showChip = (win: ShellWindow, { id, goal, status }: GuidedSession): void =>
    overlays.informOverlay(win, "overlay:session-start", { id, goal, status });

  let lightBg: boolean | null = null;
  const guide = createGuide({
    clock,
    log,
    observe: looks.moxelObserve,
    isOwnApp: looks.isOwnApp,
    isCovered: () => core.state.win?.isVisible() === true,
    isScreenFree: () => isScreenFree(core),
    isScreenLocked: () => shell.powerMonitor.getSystemIdleState(1) === "locked",
    planNext: deps.planStep,
    paintScene: createStepPainter({
      screen: shell.screen,
      overlays,
      setSceneDisplay: (display) => scenes.setLastSceneDisplay(display),
      lastRead: core.screen.lastRead,
      lightBg: () => lightBg,
      ttsWillSpeak: core.status.ttsWillSpeak,
      hush: () => hush(deps),
    }),
    hideScene: () => clearStep(core, deps),
    listSessions: () => sessions.listSessions(),
    documentsFor: deps.documentsFor,
    arm(session) {
      sessions.enrol(session);
      armErrorPause(session, { send: core.send, log, accessibilityOff, tellRefusal });
      for (const event of ["start", "pause", "resume", "end"] as const)
        session.on(event, () => overlays.forEachMoxelOverlay((win) => showChip(win, session)));
      session.once("end", () => hush(deps));
    },
    async glance() {
      lightBg = await isScreenLight(core);
    },
  });
  overlays.onBuilt((win) => {
    const session = guide.live();
    if (!session) return;
    showChip(win, session);
    session.paintAgain();
  });
  return guide;
}

function isScreenFree({ speechHold, busy, overlays: { fleet } }: Core): boolean {
  let hasScene = false;
  fleet.forEachMoxelOverlay((win) => (hasScene ||= fleet.hasScene(win)));
  const isAnswering = speechHold.isUserSpeaking() || speechHold.isMoxelSpeaking() || busy.answer();
  return !hasScene && !isAnswering;
}

/** Measures the display under the pointer. Null if it cannot be captured. */
async function isScreenLight(core: Core): Promise<boolean | null> {
  const { screen } = core.shell;
  if (!core.screen.captureGranted()) return null;
  try {
    const { id: displayId } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    const glance = { displayId, downscale: true, longestEdge: GLANCE_EDGE };
    return core.overlays.scenes.frameLight(await core.screen.captureScreenshot(glance));
  } catch {
    return null;
  }
}

// ---- answers with steps of their own --------------------------------------------------------------------------------

function followAnswers(core: Core, deps: Deps): SpokenWalk {
  const { overlays, questions, clock } = core;
  const spokenWalk = createSpokenWalk({
    clock,
    isShown: () => overlays.walkTarget() !== null,
    clear: () => clearStep(core, deps),
    say: (line) => deps.speech.playTtsForText(line),
  });
  deps.answer.parts.contribute({ stopWalk: (words) => spokenWalk.walkStopTurn(words) });
  overlays.onWalkSeenThrough(() => {
    hush(deps);
    spokenWalk.over();
  });
  let shownStep = 0;
  overlays.onStepReached((index, at) => {
    if (index !== shownStep) hush(deps);
    shownStep = index;
    spokenWalk.reached(index, at);
  });
  overlays.onSceneShown(({ beats, lane, append }) => {
    if (isWalkthrough(beats, lane)) {
      shownStep = 0;
      const titles = beats.flatMap((beat) => (beat.kind === "step" ? beat.text : []));
      spokenWalk.begin(questions.current()?.words ?? "", titles);
    } else if (!append) spokenWalk.over();
  });
  return spokenWalk;
}

function steerAnswerSteps(
  { overlays }: Core,
  spokenWalk: SpokenWalk,
): Pick<Guide, "hears" | "steer"> {
  return {
    hears: (how) => isOnward(how) && overlays.walkTarget() !== null,
    steer(how) {
      const win = overlays.walkTarget()?.win;
      if (!win) return false;
      if (how === "stop") return spokenWalk.walkStopTurn(how);
      return isOnward(how) && overlays.fleet.tellOverlay(win, "overlay:walkthrough:advance", {});
    },
  };
}

/** The spoken commands that an answer's steps accept. Going back is a button on the step. */
function isOnward(how: Steering): boolean {
  return how === "next" || how === "skip" || how === "stop";
}

// ---- current positions ----------------------------------------------------------------------------------------------

/** Returns the words that the scene on the screen answers. It stays while the user asks about an area of the screen. */
export function questionOnScreen(
  overlays: Pick<Core["overlays"], "onSceneShown">,
  questions: Pick<Core["questions"], "current">,
): () => string {
  let words = "";
  overlays.onSceneShown(() => (words = questions.current()?.words ?? ""));
  return () => words;
}

/** Returns the place of our own window that lies over the app in use. */
export function coveringWindow({
  shell,
  screen,
  state,
}: Pick<Core, "shell" | "screen" | "state">): Box | null {
  const front = shell.BrowserWindow.getFocusedWindow();
  // Windows that stay on top are see-through or small. Without another app, the read is of our own.
  if (!front || front.isAlwaysOnTop() || screen.appInUse() === null) return null;
  // Settings closes to show the drawing of an answer, and keeps the focus until it is gone.
  if (front === state.win && !state.settingsOnly && !state.firstRunPending) return null;
  const { x, y, width: w, height: h } = front.getBounds();
  return { x, y, w, h };
}

function registerPositionChannels(core: Core, deps: Deps, guide: Guide): void {
  const { channels, fromTrustedAppFrame } = core;
  const { fleet: overlays, scenes } = core.overlays;
  const { log } = deps;
  const { screen } = core.shell;
  const question = questionOnScreen(core.overlays, core.questions);
  registerCursorIpc({
    channels,
    fromTrustedAppFrame,
    cursor: () => screen.getCursorScreenPoint(),
    toLocal(at, { id }) {
      const overlay = [...core.state.overlays.values()].find((win) => win.webContents.id === id);
      return overlayLocalDip(
        at,
        overlays.moxelOverlayEntryForWindow(overlay ?? null)?.display.bounds,
      );
    },
  });
  registerRefreshTargetIpc({
    channels,
    fromTrustedAppFrame,
    log,
    sceneDisplay: () =>
      scenes.lastSceneDisplay() ?? screen.getDisplayNearestPoint(screen.getCursorScreenPoint()),
    async readNow(display) {
      const pid = core.screen.appInUse();
      // A Mac lists an open menu in any case, and takes long to go through the closed ones.
      const menus = platform().id === "windows";
      const scene = await core.screen.axReader.readFrontmostScene({ menus, pid });
      if (!scene.available || !scene.granted) return null;
      const cursor = screen.getCursorScreenPoint();
      return buildLedger(scene, { display, resizeScale: null, cursor });
    },
    lastRead(): SceneLedger | null {
      const read = core.screen.lastRead();
      if (!read) return null;
      const { app, targets, windows } = read;
      return { bundle: app, targets, windows, menus: [] };
    },
    coveredBy: () => coveringWindow(core),
    said: () => [question(), guide.live()?.goal].filter(Boolean).join(" "),
    locate: createVisionLocate({
      mayCapture: core.screen.captureGranted,
      captureScreenshot: (options) => core.screen.captureScreenshot(options),
      ask: deps.moxelAsk,
      log,
    }),
  });
}
