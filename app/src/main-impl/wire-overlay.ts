/**
 * NAME     wire-overlay: his windows over every display, and the scenes drawn on them
 * PURPOSE  he stands on the screen once start-up is over, and everybody can show, say and clear things there
 * SCOPE    services.overlays, overlayPresenter, startBackground and scenes
 * NOTES    the platform sets `services.overlayArea`; whoever reads the screen sets `pageTools` and `lastScreenRead`. Setup
 *          calls `overlays.startResident()` as it ends
 */
import { createOverlayPresenter, type OverlayPresenter } from "#main/overlay/present-window.ts";
import { createStartBackground, type StartBackground } from "#main/overlay/start-background.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import {
  type CardHolder,
  createOverlayFleet,
  type OverlayArea,
  type OverlayFleet,
} from "./overlay-fleet/index.ts";
import type { Root } from "./root.ts";
import type { ReadTarget } from "./scene-delivery/beat-coordinates.ts";
import type { PageTools } from "./scene-delivery/frame-readers.ts";
import { createSceneDelivery, type SceneDelivery } from "./scene-delivery/index.ts";
import type {} from "./wire-settings.ts";

declare module "./state.ts" {
  interface Services {
    overlays: OverlayFleet;
    /** For any other window that stands above the apps, and for who needs to know the app in front. */
    overlayPresenter: OverlayPresenter;
    startBackground: StartBackground;
    scenes: SceneDelivery;

    overlayArea: OverlayArea;
    screenReaderOn: () => Promise<{ ok: boolean; on?: boolean }>;
    cardHolder: CardHolder;
    pageTools: PageTools;
    /** The last read of the app in front that a turn or a question made. */
    lastScreenRead: () => { targets: readonly ReadTarget[] } | null;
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
  const area = () => services.overlayArea ?? null;
  const presenter = createOverlayPresenter(() => area()?.bandTable() ?? "ladder");
  const startBackground = createStartBackground({
    clock,
    platformColor: () => area()?.startBackground() ?? null,
  });
  const overlays = createOverlayFleet({
    shell,
    clock,
    tick: root.tick,
    quitting: () => root.quitting(),
    packaged: isRealPackaged(),
    state,
    presenter,
    startBackground,
    area,
    settings: () => services.settings?.getSettings() ?? DEFAULT_LOOKS,
    cards: () => services.cardHolder ?? null,
    screenReaderOn: async () => (await services.screenReaderOn?.()) ?? { ok: false },
  });
  services.overlayPresenter = presenter;
  services.startBackground = startBackground;
  services.overlays = overlays;
  services.scenes = createSceneDelivery({
    screen: shell.screen,
    nativeImage: shell.nativeImage,
    overlays,
    tools: () => services.pageTools ?? null,
    lastRead: () => services.lastScreenRead?.() ?? null,
  });
  root.onQuit("cursor-ticker", () => overlays.stopMoxelCursorTicker());
  root.onQuit("overlays", () => overlays.destroyAll());
}

export function onWindow({ services }: Root): void {
  services.overlays?.armMoxelOverlayDisplayListeners();
  services.overlays?.armOverlayLayerWatch();
}

export function onHome({ services, state }: Root): void {
  if (!state.firstRunPending) services.overlays?.startResident();
}
