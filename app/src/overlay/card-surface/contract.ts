/**
 * NAME     contract: what the card surface offers, and what it needs
 * PURPOSE  Callers and the surface's own parts share these types without importing each other.
 * SCOPE    Types only.
 */
import type { SayClear, SayMessage } from "#bridge/types/say.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { PageEvent } from "#main/app/channel-registry.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { PageFrame, ShellWindow } from "#main/shell/contract.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import type { CardScreen } from "../card-desk/index.ts";
import type { AnswerVerdict } from "../gates/card-answer.ts";
import type { Presented } from "../present-window.ts";
import type { WorkWish } from "./kinds.ts";

export type CardWindow = Pick<
  ShellWindow,
  "isDestroyed" | "isVisible" | "isFocused" | "getBounds"
> & { readonly webContents: { readonly mainFrame: PageFrame } };

export type Sender = Pick<PageEvent, "senderFrame">;

export interface CardState {
  nonce: string;
  decision: boolean;
  ids: readonly string[];
  owner: string;
  ackAt: number | null;
  answered: boolean;
  toggles?: Record<string, boolean>;
}

export interface CardSurface<W> extends CardScreen {
  showWork(key: string, wish: WorkWish, onAction?: (id: string) => void): boolean;
  clearWork(key: string): void;

  /** Events of the holder: the overlay window that shows the cards. */
  holderLost(win: W): void;
  holderHidden(win: W): void;
  holderShown(win: W): void;
  holderRebuilt(old: W): { card: "again" | "lost" | null; work: number };

  /** Reports from the overlay page. */
  shown(event: Sender, report: unknown): boolean;
  answer(event: Sender, report: unknown): AnswerVerdict;
  dismiss(event: Sender, report: unknown): AnswerVerdict;

  /**
   * Handles a click anywhere on screen, which can only stop a job. Returns true if it hit a job's button, even if the press
   * was refused.
   */
  tap(at: Point): boolean;
  /** Records that this window, and nothing above it, has received a press. Its page reports the button. */
  received(win: W): void;
  /** Records every click, and whether it landed on the app's own UI. */
  clicked(at: Point, own: boolean): void;
  pointer(at: Point): void;
  hotRects(): (Box & { win: W; isNotice: boolean })[];
  accessibilityChanged(on: boolean): void;

  state(): { card: CardState | null; work: string[]; focused: boolean };
}

export interface CardSurfaceDeps<W> {
  clock: Pick<Clock, "monotonic" | "after">;
  getHolder: () => W | null;
  present: (
    win: W,
    message: SayMessage,
    sent: (outcome: Presented) => void,
  ) => Presented | "deferred";
  /** Sends to the page without showing its window. */
  rawSend: (win: W, message: SayMessage) => boolean;
  takeDown: (win: W, what: SayClear) => void;
  /** Shows a line at the bottom of the screen for a moment. Returns a function that removes it sooner. */
  hint: (text: string) => () => void;
  /** True while the overlays are hidden or setup is in front. */
  held: () => boolean;
  /** True while another of our windows covers the card. */
  covered: () => boolean;
  /** Called when a card appears or moves, so that pointer tracking can start. */
  onHot: () => void;
  randomNonce: () => string;
  accessibilityOn: () => boolean;
  voiceOverOn: () => boolean;
  typing: () => boolean;
  /** True while global clicks are being reported. */
  tapAlive: () => boolean;
  /** Where an agent run left the pointer while it waits for the user. */
  moxelPointer: () => Point | null;
  /** True while an agent run drives the real pointer. */
  pointerHeld: () => boolean;
  moxelSkin: () => MoxelSkin;
  menuBarInset: (win: W) => number;
  focusHolder: (on: boolean, win: W) => void;
  trusted: (event: Sender) => boolean;
  log: (line: string) => void;
}
