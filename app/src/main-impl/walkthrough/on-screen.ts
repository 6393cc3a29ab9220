/**
 * NAME     on-screen: leading the user on their own screen
 * PURPOSE  a walkthrough sees the app in front, rings the next control where the user is, and obeys their word
 * SCOPE    guideOnScreen, for walkthrough/wire.ts: services.guide, spokenWalk, workflows, _workflowObs and
 *          workflowTape; the channels of sessions, workflows, the pointer, and marks that look for their controls again
 */
import type { GuidedSession } from "#bridge/types/overlay.ts";
import type { RagDocs } from "#main/moxel/walkthrough/index.ts";
import { createWorkflows, type Workflows } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { registerCompanionSessionIpc } from "#main/moxel/ipc/companion-session.ts";
import { registerCursorIpc } from "#main/moxel/ipc/cursor.ts";
import { registerRefreshTargetIpc } from "#main/moxel/ipc/refresh-target/index.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { AxReader } from "#main/screen/ax/reader/index.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { isWalkthrough } from "#page/lib/moxel/script/beats/index.ts";
import { _overlayLocalDip } from "#main/overlay/fleet/cursor-ticker.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import type { Root } from "../root.ts";
import type { SceneDelivery } from "#main/overlay/scene-delivery/index.ts";
import type { Services } from "../state.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import type {} from "../host/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../screen/wire.ts";
import type {} from "../tts/wire.ts";
import type {} from "../answer/wire-typed.ts";
import { _armErrorPause } from "./error-pause.ts";
import { createObserve, type Observe } from "./observe.ts";
import { createStepPainter } from "./paint-step.ts";
import { createSpokenWalk, type SpokenWalk } from "./spoken-walk.ts";
import { createGuide, type Guide, type Steering } from "./start-session.ts";
import { createVisionLocate } from "./vision-locate.ts";
import { createWorkflowTape, type WorkflowTape } from "./workflow-tape.ts";

declare module "../state.ts" {
  interface Services {
    guide: Guide;
    spokenWalk: SpokenWalk;
    workflows: Workflows;
    _workflowObs: Observe["_workflowObs"];
    workflowTape: WorkflowTape;

    // What neighbours bring, absent until they have started.
    /** Passages of the user's documents that bear on a goal. */
    documentsFor: (goal: string) => Promise<RagDocs | null>;
    /** What he says once something was stopped. */
    stoppedLine: () => string;
    /** A run shows its own steps: a passing tape waits. */
    runTapeUp: () => boolean;
  }
}

/** The longest edge of a picture that only tells how light the screen is. */
const GLANCE_EDGE = 256;

interface Parts {
  overlays: OverlayFleet;
  scenes: SceneDelivery;
  axReader: AxReader;
  walkthroughs: Services["walkthroughs"];
  planStep: Services["planStep"];
  moxelAsk: Services["moxelAsk"];
  log: (line: string) => void;
}

export function guideOnScreen(root: Root, parts: Parts): void {
  const { services, shell, clock, channels, fromTrustedFrame } = root;
  const { overlays, axReader, walkthroughs } = parts;
  const looks = createObserve({ shell, clock, readFrontmost: axReader.readFrontmost });
  const guide = leadSessions(root, parts, looks);
  const workflows = createWorkflows(clock);
  const runTapeUp = (): boolean => services.runTapeUp?.() ?? false;
  const tape = createWorkflowTape({ clock, overlays, runTapeUp });
  services.workflows = workflows;
  services._workflowObs = looks._workflowObs;
  services.workflowTape = tape;
  registerCompanionSessionIpc({
    ...walkthroughs,
    ...guide,
    channels,
    fromTrustedFrame,
    workflows,
    observe: looks._workflowObs,
    paint: tape._paintWorkflowDirective,
    hide: tape.hide,
  });

  const answer = followAnswers(root, overlays);
  services.guide = {
    ...guide,
    hears: (how) => guide.hears(how) || answer.hears(how),
    steer: (how) => guide.steer(how) || answer.steer(how),
  };
  tellPlaces(root, parts, guide);
}

/** What he says is about a step that has been left. */
function hush({ services }: Root): void {
  services.speech?._stopTts("superseded");
}

function clearStep(root: Root, overlays: OverlayFleet): void {
  hush(root);
  overlays.forEachMoxelOverlay((win) => overlays.tellOverlay(win, "overlay:clear", {}));
}

// ---- sessions -------------------------------------------------------------------------------------------------------

function leadSessions(root: Root, parts: Parts, looks: Observe): Guide {
  const { services, shell, clock } = root;
  const { overlays, scenes, walkthroughs, log } = parts;
  /** The chip tells on every display that he watches, and its end takes the step with it. */
  const showChip = (win: ShellWindow, { id, goal, status }: GuidedSession): void =>
    overlays.informOverlay(win, "overlay:session-start", { id, goal, status });

  let lightBg: boolean | null = null;
  const guide = createGuide({
    clock,
    log,
    observe: looks._moxelObserve,
    isOwnApp: looks.isOwnApp,
    planNext: parts.planStep,
    paintScene: createStepPainter({
      screen: shell.screen,
      overlays,
      setSceneDisplay: (display) => scenes.setLastSceneDisplay(display),
      lastRead: () => services.lastScreenRead?.() ?? null,
      lightBg: () => lightBg,
      willSpeak: () => services.willSpeak?.() ?? false,
      hush: () => hush(root),
    }),
    hideScene: () => clearStep(root, overlays),
    listSessions: () => walkthroughs.listSessions(),
    documentsFor: async (goal) => services.documentsFor?.(goal) ?? null,
    arm(session) {
      walkthroughs.enrol(session);
      _armErrorPause(session, { send: root.send, log });
      for (const event of ["start", "pause", "resume", "end"] as const)
        session.on(event, () => overlays.forEachMoxelOverlay((win) => showChip(win, session)));
      session.once("end", () => hush(root));
    },
    async glance() {
      lightBg = await isScreenLight(root, scenes);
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

/** Of the display under the pointer; null when nobody may look. */
async function isScreenLight(
  { services, shell: { screen } }: Root,
  scenes: SceneDelivery,
): Promise<boolean | null> {
  if (!services.screenCaptureGranted?.()) return null;
  try {
    const { id: displayId } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    const glance = { displayId, downscale: true, longestEdge: GLANCE_EDGE };
    return scenes._frameLight(await services.captureScreenshot?.(glance));
  } catch {
    return null;
  }
}

// ---- an answer that leads through its steps -------------------------------------------------------------------------

function followAnswers(root: Root, overlays: OverlayFleet): Pick<Guide, "hears" | "steer"> {
  const { services, clock } = root;
  const spokenWalk = createSpokenWalk({
    clock,
    isShown: () => !!services.walkTarget?.(),
    clear: () => clearStep(root, overlays),
    say: (line) => services.speech?._playTtsForText(line),
    stoppedLine: () => services.stoppedLine?.(),
  });
  services.spokenWalk = spokenWalk;
  services.walkSeenThrough = () => spokenWalk.over();
  let shownStep = 0;
  services.reachedStep = (index, at) => {
    if (index !== shownStep) hush(root);
    shownStep = index;
    spokenWalk.reached(index, at);
  };
  services.sceneShown = ({ beats, lane, append }) => {
    if (isWalkthrough(beats, lane)) {
      shownStep = 0;
      const titles = beats.flatMap((beat) => (beat.kind === "step" ? beat.text : []));
      spokenWalk.begin(services.askedWords?.() ?? "", titles);
    } else if (!append) spokenWalk.over();
  };
  return {
    hears: (how) => isOnward(how) && !!services.walkTarget?.(),
    steer(how) {
      const win = services.walkTarget?.()?.win;
      if (!win) return false;
      if (how === "stop") return spokenWalk._walkStopTurn(how);
      return isOnward(how) && overlays.tellOverlay(win, "overlay:walkthrough:advance", {});
    },
  };
}

/** What an answer's own steps take by word; back is a button on them. */
function isOnward(how: Steering): boolean {
  return how === "next" || how === "skip" || how === "stop";
}

// ---- where things are now -------------------------------------------------------------------------------------------

function tellPlaces(root: Root, parts: Parts, guide: Guide): void {
  const { services, channels, fromTrustedAppFrame } = root;
  const { overlays, scenes, axReader, log } = parts;
  const { screen } = root.shell;
  registerCursorIpc({
    channels,
    fromTrustedAppFrame,
    cursor: () => screen.getCursorScreenPoint(),
    toLocal(at, { id }) {
      const overlay = [...root.state.overlays.values()].find((win) => win.webContents.id === id);
      return _overlayLocalDip(
        at,
        overlays._moxelOverlayEntryForWindow(overlay ?? null)?.display.bounds,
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
      const pid = services.appInUse?.();
      const scene = await axReader.readFrontmostScene({ menus: false, pid });
      if (!scene.available || !scene.granted) return null;
      const cursor = screen.getCursorScreenPoint();
      return buildLedger(scene, { display, resizeScale: null, cursor });
    },
    lastRead(): SceneLedger | null {
      const read = services.lastScreenRead?.();
      return read ? { targets: read.targets, menus: [] } : null;
    },
    said: () => [services.askedWords?.(), guide.live()?.goal].filter(Boolean).join(" "),
    locate: createVisionLocate({
      mayCapture: () => services.screenCaptureGranted?.() ?? false,
      captureScreenshot: async (options) => (await services.captureScreenshot?.(options)) ?? null,
      ask: parts.moxelAsk,
      log,
    }),
  });
}
