/**
 * NAME     contract: the overlay windows, the scenes drawn on them, and the cards
 * PURPOSE  Every feature can draw, show a card or ask a question on the user's screen.
 * SCOPE    Types only; `core.overlays` and `core.cards`.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { ConsentPromptRegistry } from "#main/agents/cua/consent/consent-prompts.ts";
import type { HandBack } from "#main/overlay/card-surface/hand-back.ts";
import type { CardSurface } from "#main/overlay/card-surface/index.ts";
import type { CardHold, HotRect } from "#main/overlay/card-surface/mouse-hold.ts";
import type { TeachingBoard } from "#main/overlay/clicks.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import type { MakeRoom } from "#main/overlay/fleet/make-room.ts";
import type { Narrator } from "#main/overlay/ipc/narrate.ts";
import type { WalkTarget } from "#main/overlay/ipc/walk.ts";
import type { OwnSurfaces } from "#main/overlay/own-surfaces.ts";
import type { OverlayPresenter } from "#main/overlay/present-window.ts";
import type { ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { SceneDelivery, SceneToShow } from "#main/overlay/scene-delivery/index.ts";
import type { ShowTypedScene } from "#main/overlay/typed-scene.ts";
import type { StartBackground } from "#main/overlay/start-background.ts";
import type { Point, ShellWindow } from "#main/shell/contract.ts";
import type { Subscribe } from "../core/events.ts";
import type { Parts } from "../core/parts.ts";

export interface Overlays {
  /** The overlay windows, one for each display. */
  readonly fleet: OverlayFleet;
  readonly scenes: SceneDelivery;
  readonly showTypedScene: ShowTypedScene;
  /** Keeps any window above other apps, and knows which app is in front. */
  readonly presenter: OverlayPresenter;
  readonly startBackground: StartBackground;
  readonly makeRoom: MakeRoom;
  readonly ownSurfaces: OwnSurfaces;
  /** Turns, voices and jobs report here, so that the character can react to them. */
  readonly residentFeed: ResidentFeed;
  /** Takes a left click anywhere on the desktop. */
  readonly handleGlobalClick: (at: Point) => void;
  /** Where the current step of a walkthrough can be clicked. */
  readonly walkTarget: () => WalkTarget | null;

  readonly onSceneShown: Subscribe<[scene: SceneToShow]>;
  /** The user has seen this step of a walkthrough. */
  readonly onStepReached: Subscribe<[index: number, at: number]>;
  readonly onWalkSeenThrough: Subscribe;
  /** An overlay has shown the arrival of this action. */
  readonly onActionSeen: Subscribe<[token: string]>;
  readonly parts: Parts<OverlayParts>;
}

export interface OverlayParts {
  narrator?: Narrator;
  teachingBoard?: TeachingBoard & {
    boardClose(why: "select"): void;
    closedByPage(why: string): void;
    dropsLines(): boolean;
  };
  /** The overlay that takes the mouse while the user selects an area. */
  selectingOn: () => ShellWindow | null;
  smallTalkKind: (words: string) => string | null;
  smallTalkLead: (words: string) => string | null;
}

export interface Cards
  extends
    Pick<CardDesk, "ask" | "lookAgain" | "questionAsked" | "isAsking" | "isUp">,
    Pick<CardSurface<ShellWindow>, "showWork" | "clearWork">,
    Pick<HandBack, "noteRaise" | "noteStarting" | "returnFront" | "movedOnFromPickers">,
    Pick<CardHold, "cardHoldArm"> {
  /** Records a click on the main window, the Edit Studio or the panel. It may bring up a card under the pointer. */
  readonly windowClicked: (at: Point) => void;
  /** A card with answers could be answered now. Otherwise it waits until one can. */
  readonly canAnswer: () => boolean;
  /** False while the screen is locked, asleep or another user's. */
  readonly isUserHere: () => boolean;
  /** The user has left, or is back. */
  readonly onUserMoved: (listener: () => void) => void;
  /** Handles a button that several features put on their cards. */
  readonly onButton: (id: string, listener: () => void) => void;
  /** Ends every question, so that a later press or spoken yes approves nothing. */
  readonly withdrawQuestions: () => void;
  /** Ends everything else, so that the next user sees nothing of the last one's. */
  readonly accountLeft: () => void;
  readonly state: () => ReturnType<CardSurface<ShellWindow>["state"]> & { queued: number };
  /** Shows a notice as a card. */
  readonly showNotice: (notice: PayloadOf<"notice">) => void;
  readonly parts: Parts<CardParts>;
}

export interface CardParts {
  /** Where a run left the pointer while it waits for the user. */
  moxelPointer: () => Point | null;
  /** True while a run drives the real pointer. */
  pointerHeld: () => boolean;
  /** The tray menu is open, and covers the cards. */
  trayMenuOpen: () => boolean;
  /** The clickable areas of the teaching board. */
  boardHotRects: () => HotRect[];
  /** The file dialogs that editing jobs have opened. */
  filePickers?: { pickerOpen(): boolean; yieldPickers(): number };
  /** Other ways to give a notice, for example while a question holds back its card. */
  withoutCard?: {
    /** Resolves false if nobody could hear it. */
    say(sentence: string, how: { systemVoice: boolean }): Promise<boolean>;
    /** Shows it for a moment as a subtitle. */
    caption(sentence: string): void;
  };
  /** The question that a spoken yes or no would answer. */
  voiceConsent?: Pick<ConsentPromptRegistry, "pending" | "clear">;
}
