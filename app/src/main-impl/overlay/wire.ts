/**
 * NAME     wire: sets up the overlay windows, the scenes drawn on them, and the cards
 * PURPOSE  Moxel appears before any other window is built, and every feature can draw and ask there.
 * SCOPE    wireOverlays, part of Core.
 * NOTES    A card asks a question only while `status.inputTapAlive()`: what it starts needs the input helper.
 */
import { createOverlayClicks } from "#main/overlay/clicks.ts";
import type { FirstWindow } from "#main/overlay/fleet/first-window.ts";
import { createOverlayFleet } from "#main/overlay/fleet/index.ts";
import { createMakeRoom } from "#main/overlay/fleet/make-room.ts";
import { registerBoardIpc } from "#main/overlay/ipc/board.ts";
import { registerMoxelOverlayIpc } from "#main/overlay/ipc/moxel-overlay.ts";
import { registerNarrateIpc } from "#main/overlay/ipc/narrate.ts";
import { createHoldMouse, registerPointerIpc } from "#main/overlay/ipc/pointer.ts";
import { registerSayIpc } from "#main/overlay/ipc/say.ts";
import { type ControlBoxes, registerWalkIpc, type WalkTarget } from "#main/overlay/ipc/walk.ts";
import { createOwnSurfaces } from "#main/overlay/own-surfaces.ts";
import { createOverlayPresenter } from "#main/overlay/present-window.ts";
import { createSceneDelivery, type SceneToShow } from "#main/overlay/scene-delivery/index.ts";
import { createRestSignal } from "#main/overlay/rest-signal.ts";
import { createTypedScene } from "#main/overlay/typed-scene.ts";
import { createStartBackground } from "#main/overlay/start-background.ts";
import { platform } from "#main/platform/index.ts";
import {
  lightFromBitmap,
  measureWordsInto,
  overlayPage,
  squareOnInk,
} from "#main/screen/capture/occupancy/index.ts";
import { logDebugLine } from "#main/shared/log.ts";
import type { PageContents } from "#main/shell/contract.ts";
import { containsPoint, rectToBox } from "#page/lib/common/geometry.ts";
import type { Core, RootWith } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createParts } from "../core/parts.ts";
import { createNotchClient } from "../home/notch-client.ts";
import { type CardInternals, createCards } from "./cards.ts";
import type { OverlayParts, Overlays } from "./contract.ts";
import { wireResident } from "./wire-resident.ts";

type Deps = RootWith<"settings" | "liveSettings" | "screen">;
type Surfaces = Pick<Core, "overlays" | "cards" | "notchHelper" | "onNotchBoxClosed">;

const PAGE_TOOLS = { lightFromBitmap, overlayPage, measureWordsInto, squareOnInk };

export function wireOverlays(root: Deps & { firstWindow: FirstWindow | null }): Surfaces {
  const { shell, clock } = root;
  const area = () => platform().overlay;
  const presenter = createOverlayPresenter({
    platformTable: () => area().bandTable(),
    frontmostApp: () => root.screen.frontApps.frontmostApp(),
  });
  const startBackground = createStartBackground({
    clock,
    platformColor: () => area().startBackground(),
  });
  let internals: CardInternals | null = null;
  const fleet = createOverlayFleet({
    shell,
    clock,
    tick: root.tick,
    quitting: () => root.quitting(),
    state: root.state,
    presenter,
    frontApps: root.screen.frontApps,
    startBackground,
    firstWindow: root.firstWindow,
    secrets: root.secrets,
    area,
    settings: () => root.settings.getSettings(),
    cards: () => internals?.holder ?? null,
    screenReaderOn: () => platform().permissions.screenReaderOn(),
  });
  const windows = { fleet, presenter, startBackground, makeRoom: createMakeRoom(fleet) };
  const notch = createNotchClient(root, windows.makeRoom);
  const holdMouse = createHoldMouse(startBackground);
  const rest = createRestSignal({ clock, windows: () => root.state.overlays.values() });
  internals = createCards(root, { ...windows, holdMouse, rest, notch: notch.notchHelper });
  const { cards } = internals;

  const parts = createParts<OverlayParts>("overlays", {
    selectingOn: () => null,
    smallTalkKind: () => null,
    smallTalkLead: () => null,
  });
  const overlays: Overlays = {
    ...windows,
    ...wireScenes(root, fleet),
    ...wireClicks(root, { ...windows, parts }, internals, () => overlays.scenes),
    residentFeed: wireResident(root, fleet, { rest, parts }),
    parts,
  };

  const pages = pageChannels(root);
  registerSayIpc({ ...pages, app: shell.app, cards: internals.surface });
  registerPointerIpc({
    ...pages,
    mainWindow: () => root.state.win,
    holdMouse,
    cursorIdle: (win, run) => fleet.noteCursorIdle(win, run),
  });
  registerBoardIpc({ ...pages, closed: (why) => parts.teachingBoard?.closedByPage(why) });
  registerNarrateIpc({
    ...pages,
    narrator: () => (parts.teachingBoard?.dropsLines() ? null : (parts.narrator ?? null)),
    done: (win, id) => void fleet.tellOverlay(win, "overlay:narrate-done", { id }),
  });
  root.onNotice(cards.showNotice);
  root.onStartup("wired", () => {
    fleet.armMoxelOverlayDisplayListeners();
    fleet.armOverlayLayerWatch();
  });
  root.onQuit("cursor-ticker", () => fleet.stopMoxelCursorTicker());
  root.onQuit("overlays", () => fleet.destroyAll());
  return { overlays, cards, ...notch };
}

/** Scene delivery, also for typed answers. */
function wireScenes(root: Deps, fleet: Overlays["fleet"]) {
  const { shell, screen } = root;
  const shown = createEvent<[SceneToShow]>("sceneShown");
  const scenes = createSceneDelivery({
    screen: shell.screen,
    nativeImage: shell.nativeImage,
    overlays: fleet,
    tools: () => PAGE_TOOLS,
    lastRead: screen.lastRead,
    shown: shown.emit,
  });
  registerMoxelOverlayIpc({
    ...pageChannels(root),
    overlays: fleet,
    scenes,
    isRunLive: root.busy.task,
  });
  const showTypedScene = createTypedScene({
    scenes,
    questions: root.questions,
    ttsWillSpeak: root.status.ttsWillSpeak,
  });
  return { scenes, showTypedScene, onSceneShown: shown.on };
}

/** Tracks what can be clicked on the overlays, and routes global clicks to it. */
function wireClicks(
  root: Deps,
  { fleet, startBackground, parts }: Pick<Overlays, "fleet" | "startBackground" | "parts">,
  { surface, hold, handBack }: CardInternals,
  scenes: () => Overlays["scenes"],
) {
  const { shell, clock, state } = root;
  const log = logDebugLine;
  const stepReached = createEvent<[index: number, at: number]>("stepReached");
  const walkSeenThrough = createEvent("walkSeenThrough");
  const actionSeen = createEvent<[token: string]>("actionSeen");
  const controls: ControlBoxes = new Map();
  let lastTarget: WalkTarget | null = null;
  /** A window that was closed takes its step with it. */
  const walkTarget = () => (lastTarget?.win.isDestroyed() ? null : lastTarget);
  const ownSurfaces = createOwnSurfaces({
    overlays: () => [...state.overlays.values()].filter((win) => !win.isDestroyed()),
    hiddenMain: () => (state.notchMode && !state.settingsOnly ? state.win : null),
    selectingOn: parts.selectingOn,
    controls,
    hotRects: () => surface.hotRects(),
    startBackground,
  });
  registerWalkIpc({
    ...pageChannels(root),
    clock,
    controls,
    setWalkTarget(target) {
      lastTarget = target;
    },
    reachedStep: stepReached.emit,
    seenThrough: walkSeenThrough.emit,
    painted: (win, areas) => ownSurfaces.cuOnPainted(win, areas),
    actionSeen: actionSeen.emit,
    log,
  });
  return {
    ownSurfaces,
    walkTarget,
    handleGlobalClick: createOverlayClicks({
      clock,
      cards: surface,
      hold,
      handBack,
      board: () => parts.teachingBoard ?? null,
      covered: root.status.selectionHolds,
      onFocusedWindow(at) {
        const focused = shell.BrowserWindow.getFocusedWindow();
        const isOverlay = [...state.overlays.values()].some((win) => win === focused);
        return !!focused && !isOverlay && containsPoint(rectToBox(focused.getBounds()), at);
      },
      controls,
      walkTarget,
      sceneDisplay: () => scenes().lastSceneDisplay() ?? shell.screen.getPrimaryDisplay(),
      pressControl: (win, id) => void fleet.tellOverlay(win, "overlay:ctl-click", { id }),
      advance: (win, how) => void fleet.tellOverlay(win, "overlay:walkthrough:advance", how),
      log,
    }),
    onStepReached: stepReached.on,
    onWalkSeenThrough: walkSeenThrough.on,
    onActionSeen: actionSeen.on,
  };
}

/** What every channel group of the overlay pages needs. */
function pageChannels({ channels, fromTrustedFrame, fromTrustedAppFrame, state }: Deps) {
  const windowOf = ({ id }: Pick<PageContents, "id">) =>
    [state.win, ...state.overlays.values()].find((win) => win?.webContents.id === id) ?? null;
  return { channels, fromTrustedFrame, fromTrustedAppFrame, windowOf };
}
