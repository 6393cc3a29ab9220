/**
 * NAME     contract: reading the screen and typing into other apps
 * PURPOSE  All features share one accessibility reader, one capture and one text injector.
 * SCOPE    Types only; `core.screen`. Displays and the pointer are `core.shell.screen`.
 */
import type { AxCache } from "#main/screen/ax/ax-cache.ts";
import type { FrontApps } from "#main/screen/ax/front-apps.ts";
import type { AxQuiet } from "#main/screen/ax/ax-quiet.ts";
import type {
  AxFrontmostRead,
  AxReader,
  AxScene,
  ReadOptions,
  SceneOptions,
} from "#main/screen/ax/reader/index.ts";
import type { SceneRecord } from "#main/screen/ax/reader/types.ts";
import type { TextInjector } from "#main/screen/ax/focused-field.ts";
import type { ComputerCapture } from "#main/screen/capture/computer-frame.ts";
import type { ScreenCapture } from "#main/screen/capture/screen.ts";
import type { ScreenShareAnswer } from "#main/services/security/harden-session.ts";

export interface Screen extends ScreenCapture, ComputerCapture {
  /** Check this before any capture outside setup, or the system's permission dialog interrupts the user. */
  readonly captureGranted: () => boolean;
  readonly axReader: AxReader;
  /** Tracks the browsers whose accessibility a read switched on. Any other kind of read must go through it too. */
  readonly axQuiet: AxQuiet;
  /** Cached reads of the controls of the app in front. */
  readonly frontReads: AxCache<AxFrontmostRead, ReadOptions>;
  /** Cached reads of its whole scene. */
  readonly sceneReads: AxCache<AxScene, SceneOptions>;
  /** Starts a scene read now, because a question is coming and a large page takes seconds to read. */
  readonly readAhead: () => void;
  /** The process id of the app that the user was in before ours; null when ours is not in front. */
  readonly appInUse: () => number | null;
  /** Which app is in front, and which one the user was in last. */
  readonly frontApps: FrontApps;
  /** The read that the latest question or turn was asked over. Marks are placed by it. */
  readonly lastRead: () => SceneRecord | null;
  readonly setLastRead: (read: SceneRecord | null) => void;
  readonly textInput: TextInjector;
  /** Handles a page's request to capture a screen or the system's sound. */
  readonly answerCapture: ScreenShareAnswer;
  /** Lets the main window's next request have the system's sound. For the listen channels. */
  readonly armFarSide: () => void;
}
