/**
 * NAME     wire: his windows over every display, the scenes drawn on them, and his cards
 * PURPOSE  he stands on the screen once start-up is over, and everybody can show, ask and clear things there
 * SCOPE    services.overlays, overlayPresenter, startBackground, makeRoom, scenes, cards, ownSurfaces and
 *          handleGlobalClick
 * NOTES    Setup calls `overlays.startResident()` as it ends; the input tap hands each left press to `handleGlobalClick`
 *          and answers `inputTapAlive`, without which no question can be asked
 */
import { createOverlayPresenter, type OverlayPresenter } from "#main/overlay/present-window.ts";
import { createStartBackground, type StartBackground } from "#main/overlay/start-background.ts";
import { noticeCard } from "#main/overlay/card-surface/kinds.ts";
import { registerBoardIpc } from "#main/overlay/ipc/board.ts";
import { registerMoxelOverlayIpc } from "#main/overlay/ipc/moxel-overlay.ts";
import { type Narrator, registerNarrateIpc } from "#main/overlay/ipc/narrate.ts";
import { createMouseHolds, registerPointerIpc } from "#main/overlay/ipc/pointer.ts";
import { registerSayIpc } from "#main/overlay/ipc/say.ts";
import { type ControlBoxes, registerWalkIpc, type WalkTarget } from "#main/overlay/ipc/walk.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { PageContents, Point, ShellWindow } from "#main/shell/contract.ts";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { Beat } from "#page/lib/moxel/script/beats/beat.ts";
import { type CardParts, createCards } from "./cards.ts";
import { createOverlayClicks, type TeachingBoard } from "#main/overlay/clicks.ts";
import { createOverlayFleet, type OverlayFleet } from "#main/overlay/fleet/index.ts";
import { createMakeRoom, type MakeRoom } from "#main/overlay/fleet/make-room.ts";
import { createOwnSurfaces, type OwnSurfaces } from "#main/overlay/own-surfaces.ts";
import type { Root } from "../root.ts";
import type { PageTools } from "#main/overlay/scene-delivery/frame-readers.ts";
import {
  _pageLight,
  createSceneDelivery,
  type SceneDelivery,
  type SceneToShow,
} from "#main/overlay/scene-delivery/index.ts";
import type { TypedRead } from "#main/moxel/grounding/label-check/typed-target-check.ts";
import type {} from "../answer/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    overlays: OverlayFleet;
    /** For any other window that stands above the apps, and for who needs to know the app in front. */
    overlayPresenter: OverlayPresenter;
    startBackground: StartBackground;
    makeRoom: MakeRoom;
    scenes: SceneDelivery;
    ownSurfaces: OwnSurfaces;
    handleGlobalClick: (at: Point) => void;
    /** Where the live step of a walkthrough can be clicked. */
    walkTarget: () => WalkTarget | null;

    // What neighbours bring. Each is absent until it has started, and its feature off.
    pageTools: PageTools;
    /** The last read of the app in front that a turn or a question made. */
    lastScreenRead: () => TypedRead | null;
    checkTypedLabels: (beats: readonly Beat[]) => readonly SceneBeat[];
    /** Whether his voice will come out of the speakers. */
    willSpeak: () => boolean;
    narrator: Narrator;
    teachingBoard: TeachingBoard & { close(why: "select"): void; closedByPage(why: string): void };
    sceneShown: (scene: SceneToShow) => void;
    /** The furthest step that the user has looked at. */
    reachedStep: (index: number, at: number) => void;
    walkSeenThrough: () => void;
    /** An action's arrival was seen on its overlay. */
    actionSeen: (token: string) => void;
    markingWindow: () => ShellWindow | null;
  }
}

const DEFAULT_LOOKS = {
  moxelSkin: "turquoise",
  moxelLook: "3d",
  moxelSize: "medium",
  moxelLife: true,
} as const;

export function onLoad(root: Root): void {
  const { shell, clock, services, state } = root;
  const area = () => platform().overlay;
  const presenter = createOverlayPresenter(() => area().bandTable());
  const startBackground = createStartBackground({
    clock,
    platformColor: () => area().startBackground(),
  });
  let cardParts: CardParts | null = null;
  const overlays = createOverlayFleet({
    shell,
    clock,
    tick: root.tick,
    quitting: () => root.quitting(),
    state,
    presenter,
    startBackground,
    area,
    settings: () => services.settings?.getSettings() ?? DEFAULT_LOOKS,
    cards: () => cardParts?.holder ?? null,
    screenReaderOn: () => platform().permissions.screenReaderOn(),
  });
  const holds = createMouseHolds();
  cardParts = createCards(root, { overlays, presenter, startBackground, holds });
  const { cards, surface, hold, handBack } = cardParts;
  const scenes = createSceneDelivery({
    screen: shell.screen,
    nativeImage: shell.nativeImage,
    overlays,
    tools: () => services.pageTools ?? null,
    lastRead: () => services.lastScreenRead?.() ?? null,
    shown: (scene) => services.sceneShown?.(scene),
  });

  const controls: ControlBoxes = new Map();
  let walkTarget: WalkTarget | null = null;
  const log = isRealPackaged() ? () => {} : (line: string) => console.log(line);
  const ownSurfaces = createOwnSurfaces({
    overlays: () => [...state.overlays.values()].filter((win) => !win.isDestroyed()),
    hiddenMain: () => (state.notchMode && !state.settingsOnly ? state.win : null),
    marking: () => services.markingWindow?.() ?? null,
    controls,
    hotRects: () => surface.hotRects(),
    startBackground,
  });
  services.overlays = overlays;
  services.overlayPresenter = presenter;
  services.startBackground = startBackground;
  services.makeRoom = createMakeRoom(overlays);
  services.scenes = scenes;
  services.cards = cards;
  services.showCard = (card) => cards.card(card);
  services.mirrorNotice = (notice) => void cards.card(noticeCard(notice));
  services.ownSurfaces = ownSurfaces;
  services.walkTarget = () => walkTarget;
  services.handleGlobalClick = createOverlayClicks({
    clock,
    cards: surface,
    hold,
    handBack,
    board: () => services.teachingBoard ?? null,
    covered: () => services.selectionHolds?.() ?? false,
    controls,
    walkTarget: () => walkTarget,
    sceneDisplay: () => scenes.lastSceneDisplay() ?? shell.screen.getPrimaryDisplay(),
    pressControl: (win, id) => void overlays.tellOverlay(win, "overlay:ctl-click", { id }),
    advance: (win, how) => void overlays.tellOverlay(win, "overlay:walkthrough:advance", how),
    log,
  });
  root.onQuit("cursor-ticker", () => overlays.stopMoxelCursorTicker());
  root.onQuit("overlays", () => overlays.destroyAll());

  // ---- what the pages say ----------------------------------------------------------------------------------------------

  const { channels, fromTrustedFrame, fromTrustedAppFrame } = root;
  const trusted = { channels, fromTrustedFrame, fromTrustedAppFrame };
  const windowOf = ({ id }: Pick<PageContents, "id">) =>
    [state.win, ...state.overlays.values()].find((win) => win?.webContents.id === id) ?? null;
  registerSayIpc({ ...trusted, app: shell.app, cards: surface });
  registerPointerIpc({ ...trusted, windowOf, mainWindow: () => state.win, holds, startBackground });
  registerBoardIpc({ ...trusted, closed: (why) => services.teachingBoard?.closedByPage(why) });
  registerNarrateIpc({
    ...trusted,
    windowOf,
    narrator: () => services.narrator ?? null,
    done: (win, id) => void overlays.tellOverlay(win, "overlay:narrate-done", { id }),
  });
  registerWalkIpc({
    ...trusted,
    windowOf,
    clock,
    controls,
    setWalkTarget(target) {
      walkTarget = target;
    },
    reachedStep: (index, at) => services.reachedStep?.(index, at),
    seenThrough: () => services.walkSeenThrough?.(),
    painted: (win, areas) => ownSurfaces._cuOnPainted(win, areas),
    actionSeen: (token) => services.actionSeen?.(token),
    log,
  });
  registerMoxelOverlayIpc({
    ...trusted,
    overlays,
    scenes,
    ask() {
      const turn = services.typedTurn;
      const displayId = turn?.getAskDisplay();
      return {
        coordScale: turn?.getAskCoordScale() ?? 1,
        lightBg: _pageLight(turn?.getAskLightBg()),
        page: turn?.getAskPage() ?? null,
        asked: turn?.getAskAsked() ?? null,
        display: shell.screen.getAllDisplays().find(({ id }) => id === displayId) ?? null,
      };
    },
    willSpeak: () => services.willSpeak?.() ?? false,
    checkLabels: (beats) => services.checkTypedLabels?.(beats) ?? beats,
  });
}

export function onReady({ services }: Root): void {
  services.liveSettings?.onSaved(({ keys, after }) => {
    const looks = (["moxelSkin", "moxelLook", "moxelSize", "moxelLife"] as const).filter((key) =>
      keys.includes(key),
    );
    if (looks.length === 0) return;
    services.overlays?.residentChanged(Object.fromEntries(looks.map((key) => [key, after[key]])));
  });
}

export function onWindow({ services }: Root): void {
  services.overlays?.armMoxelOverlayDisplayListeners();
  services.overlays?.armOverlayLayerWatch();
}

export function onHome({ services, state }: Root): void {
  if (!state.firstRunPending) services.overlays?.startResident();
}
