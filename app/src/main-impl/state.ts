/**
 * NAME     state: what the whole main process shares
 * PURPOSE  facts that several domains read and write stand in one typed place; so do the domains' own services
 * SCOPE    State and Services, reached as `root.state` and `root.services`; createState
 * NOTES    a domain adds to either from its own file, without editing this one:
 *
 *            declare module "./state.ts" {
 *              interface Services { notes: NotesStore }
 *            }
 */
import type { PayloadOf, PushChannel } from "#bridge/channels.ts";
import type { ScreenShareAnswer } from "#main/services/security/harden-session.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { ShowCard } from "./core/push-door.ts";

export interface State {
  /** The main window: Settings, and the page that captures and plays sound while hidden. */
  win: ShellWindow | null;
  /** It has been built once in this run. */
  windowBuilt: boolean;
  /** The character's overlays, by display id. */
  readonly overlays: Map<number, ShellWindow>;
  /** The notch or the taskbar panel is the app's home, and the main window is hidden. */
  notchMode: boolean;
  /** Setup has not finished. */
  firstRunPending: boolean;
  /** The main window is up for Settings alone and goes home afterwards. */
  settingsOnly: boolean;
  /** Start-up has shown the user what it should. */
  settled: boolean;
  /** Rises at every change of the account that owns the stores; work begun under another drops its result. */
  accountEpoch: number;

  /** A typed answer is being written. */
  busy: boolean;
  /** Cuts it. */
  activeRun: AbortController | null;
  /** Cuts what the Notetaker is writing of its own accord. */
  cueRun: AbortController | null;
}

/**
 * What each domain offers the others, absent until it has started: its feature is off, nothing else notices. Here stands
 * only what the root itself asks for.
 */
export interface Services {
  showCard: ShowCard;
  /** Shows a notice as a card, since the main window is hidden. */
  mirrorNotice: (notice: PayloadOf<"notice">) => void;
  /** Hears every failed ask; a refusal of a build that is too old is for the updater. */
  noteUpdateRequired: (error: unknown) => void;
  /**
   * Starts the notch or the panel; true once it is there to take the user in, and only then is the main window hidden.
   * `windowSurface.enterNotchHome()` asks for it, at start-up too.
   */
  enterHome: () => boolean | Promise<boolean>;
  /** Answers a page that asks to capture a screen or the system's sound. */
  answerCapture: ScreenShareAnswer;
  /** A lesson's line still waits to be spoken. */
  narrationPending: () => boolean;
  /** The posture of a macOS development run without page windows. */
  nativeOnlyActive: () => boolean;
  /** What the hidden page no longer hears in that posture. */
  nativeOnlyDrops: (channel: PushChannel) => boolean;
}

export function createState(): State {
  return {
    win: null,
    windowBuilt: false,
    overlays: new Map(),
    notchMode: false,
    firstRunPending: false,
    settingsOnly: false,
    settled: false,
    accountEpoch: 0,
    busy: false,
    activeRun: null,
    cueRun: null,
  };
}
