/**
 * NAME     wire: what the app may see of the screen, and how it types into it
 * PURPOSE  one reader, one capture and one way to type for everybody; a read made when a key goes down is there when it
 *          comes up
 * SCOPE    services.axReader, frontReads, sceneReads, textInput, captureScreenshot, and the rest of ScreenCapture;
 *          captureComputerFrame and the rest of ComputerCapture; pageTools, which read a page from its picture
 */
import { platform } from "#main/platform/index.ts";
import { AxCache } from "#main/screen/ax/ax-cache.ts";
import {
  type AxFrontmostRead,
  type AxReader,
  type AxScene,
  createAxReader,
  noFrontmost,
  noScene,
  type ReadOptions,
  type SceneOptions,
} from "#main/screen/ax/reader/index.ts";
import { createTextInjector, type TextInjector } from "#main/screen/ax/text-inject.ts";
import {
  lightFromBitmap,
  measureWordsInto,
  overlayPage,
  squareOnInk,
} from "#main/screen/capture/occupancy/index.ts";
import {
  type ComputerCapture,
  createComputerCapture,
} from "#main/screen/capture/computer-frame.ts";
import { createScreenCapture, type ScreenCapture } from "#main/screen/capture/screen.ts";
import { type AxQuiet, createAxQuiet } from "#main/screen/ax/ax-quiet.ts";
import type { Root } from "../root.ts";
import type {} from "../overlay/wire.ts";

declare module "../state.ts" {
  interface Services extends ScreenCapture, ComputerCapture {
    axReader: AxReader;
    /** Keeps the books of the browsers that a read turned on; every read of a kind of its own goes through it. */
    axQuiet: AxQuiet;
    /** When the last hold of the talk chord began, on the system's clock that never goes back; 0 before any. */
    talkHeldAt: () => number;
    /** The controls of the app in front; warmed when a talk or dictation chord goes down. */
    frontReads: AxCache<AxFrontmostRead, ReadOptions>;
    /** Its whole scene. Every answer tells whether a browser's accessibility was on before. */
    sceneReads: AxCache<AxScene, SceneOptions>;
    textInput: TextInjector;
  }
}

export function onReady(root: Root): void {
  const { shell, services, clock } = root;
  const reader = createAxReader();
  const axQuiet = createAxQuiet({
    clock,
    unwake: reader.unwake,
    invalidate: () => services.sceneReads?.invalidate(),
    inUse(withinMs) {
      const heldAt = services.talkHeldAt?.() || -Infinity;
      return services.busy?.task?.() === true || clock.monotonic() - heldAt < withinMs;
    },
  });
  const axReader: AxReader = {
    ...reader,
    readFrontmost: (options) => axQuiet.read(() => reader.readFrontmost(options)),
    // With a wait asked for, the answer tells whether a browser's accessibility was on before.
    readFrontmostScene: (options) =>
      axQuiet.read(() => reader.readFrontmostScene({ wakeWait: 1, ...options })),
  };
  root.onQuit("woken-browsers", () => axQuiet.putBackAll());
  const capture = createScreenCapture(shell);
  Object.assign(services, {
    ...capture,
    ...createComputerCapture({ ...shell, ...capture, platform }),
    pageTools: { lightFromBitmap, overlayPage, measureWordsInto, squareOnInk },
    axReader,
    axQuiet,
    frontReads: new AxCache({ read: axReader.readFrontmost, failed: noFrontmost, clock }),
    sceneReads: new AxCache({
      read: (options?: SceneOptions) => axReader.readFrontmostScene(options),
      failed: noScene,
      clock,
    }),
    textInput: createTextInjector({
      input: () => platform().input,
      clipboard: shell.clipboard,
      ClipboardItem: shell.ClipboardItem,
      readSelection: axReader.readSelection,
      clock,
    }),
  });
}
