/**
 * NAME     window-shot: takes the pictures that the call's stage reader needs
 * PURPOSE  Only a picture of the call's window leaves the computer, unless the user allows the whole screen.
 * SCOPE    createStageCamera and CallShot
 * NOTES    Takes nothing without the screen-recording permission, so the system never asks for it during a call.
 */
import type { CaptureSource, Display, Shell } from "#main/shell/contract.ts";
import type { Box, Rect } from "#page/lib/common/geometry.ts";
import type { Frame } from "./picture-stats.ts";
import type { Placement } from "./roster.ts";
import { FRAME_H, FRAME_W, isCallWindow } from "./teams-stage.ts";

const NO_PICTURE = { width: 0, height: 0 };
const WINDOW_BOX = { width: 924, height: 600 };
const SCREEN_BOX = { width: 1100, height: 700 };
const JPEG_QUALITY = 65;

export interface CallShot {
  /** A data URL. */
  image: string;
  scope: "window" | "screen";
  /** Where the picture lies on the screen that the frames show; null if that is unknown. */
  placement: Placement | null;
}

interface Deps {
  desktopCapturer: Shell["desktopCapturer"];
  screen: { getAllDisplays: () => readonly Pick<Display, "id" | "bounds">[] };
  captureGranted: () => boolean;
  mayUseScreen: () => boolean;
  /** The bounds of the window with this title; null unless it is known to show the call. */
  callWindowBounds: (title: string) => Promise<Box | null>;
}

export type StageCamera = ReturnType<typeof createStageCamera>;

export function createStageCamera(deps: Deps) {
  const { captureGranted, desktopCapturer } = deps;

  async function firstScreen(thumbnailSize: typeof SCREEN_BOX): Promise<CaptureSource | null> {
    const [source] = await desktopCapturer.getSources({ types: ["screen"], thumbnailSize });
    return source && !source.thumbnail.isEmpty() ? source : null;
  }

  /** A chat's window has such a title too, so only the window that is known to show the call counts. */
  async function findCall(
    windows: readonly CaptureSource[],
  ): Promise<{ source: CaptureSource; box: Box } | null> {
    for (const source of windows.filter(({ name }) => isCallWindow(name))) {
      const box = await deps.callWindowBounds(source.name);
      if (box) return { source, box };
    }
    return null;
  }

  /** The frames show the first screen, whichever display that is. */
  async function screenBounds(): Promise<Rect | null> {
    const [source] = await desktopCapturer.getSources({
      types: ["screen"],
      thumbnailSize: NO_PICTURE,
    });
    const displays = deps.screen.getAllDisplays();
    return displays.find(({ id }) => String(id) === source?.display_id)?.bounds ?? null;
  }

  async function placementOf(box: Box): Promise<Placement | null> {
    const screen = await screenBounds();
    return screen && { window: { x: box.x, y: box.y, width: box.w, height: box.h }, screen };
  }

  async function windows(thumbnailSize: typeof WINDOW_BOX): Promise<CaptureSource[]> {
    return captureGranted() ? desktopCapturer.getSources({ types: ["window"], thumbnailSize }) : [];
  }

  return {
    mayUseScreen: deps.mayUseScreen,
    windowTitles: async () => (await windows(NO_PICTURE)).map(({ name }) => name),

    /** Returns where the call's window is now. Takes no picture. */
    async callPlacement(): Promise<Placement | null> {
      const call = await findCall(await windows(NO_PICTURE));
      return call && placementOf(call.box);
    },

    /** Returns a small picture of the first screen. It never leaves the computer. */
    async frame(): Promise<Frame | null> {
      if (!captureGranted()) return null;
      const source = await firstScreen({ width: FRAME_W, height: FRAME_H });
      return source && { bitmap: source.thumbnail.toBitmap(), ...source.thumbnail.getSize() };
    },

    async captureTeamsWindow(): Promise<CallShot | null> {
      if (!captureGranted()) return null;
      const call = await findCall(await windows(WINDOW_BOX).catch(() => []));
      if (call && !call.source.thumbnail.isEmpty()) {
        const placement = await placementOf(call.box);
        return { image: jpegOf(call.source), scope: "window", placement };
      }
      const whole = deps.mayUseScreen() ? await firstScreen(SCREEN_BOX).catch(() => null) : null;
      const unit = { x: 0, y: 0, width: 1, height: 1 };
      const placement = { window: unit, screen: unit };
      return whole && { image: jpegOf(whole), scope: "screen", placement };
    },
  };
}

function jpegOf({ thumbnail }: CaptureSource): string {
  return `data:image/jpeg;base64,${thumbnail.toJPEG(JPEG_QUALITY).toString("base64")}`;
}
