/**
 * NAME     cards: everything that a card needs, put together once
 * PURPOSE  every part asks, tells and shows its running jobs in one place, and hears what became of it
 * SCOPE    createCards; everybody else reaches it as `services.cards`
 */
import { randomBytes } from "node:crypto";
import type { CardDesk } from "#main/notch/notch-helper/card-owner.ts";
import { type CardSurface, createCardSurface } from "#main/overlay/card-surface/index.ts";
import type { MouseHolds } from "#main/overlay/ipc/pointer.ts";
import type { OverlayPresenter } from "#main/overlay/present-window.ts";
import type { StartBackground } from "#main/overlay/start-background.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import {
  type CardEvents,
  createCardEvents,
  type VoiceConsent,
} from "#main/overlay/card-surface/events.ts";
import { createHandBack, type HandBack } from "#main/overlay/card-surface/hand-back.ts";
import {
  type CardHold,
  createCardHold,
  type HotRect,
} from "#main/overlay/card-surface/mouse-hold.ts";
import type { CardHolder, OverlayFleet } from "#main/overlay/fleet/index.ts";
import { notchHelper } from "../home/notch-client.ts";
import { _overlaySafe } from "#main/overlay/fleet/overlay-safe.ts";
import type { Root } from "../root.ts";
import type {} from "../screen/wire.ts";

declare module "../state.ts" {
  interface Services {
    cards: Cards;

    /** Every click is heard, so a card can be answered. */
    inputTapAlive: () => boolean;
    /** Where a run left the pointer while it waits for the user. */
    moxelPointer: () => { x: number; y: number } | null;
    /** A selection is being drawn over the overlays, or the marking window is up. */
    selectionHolds: () => boolean;
    /** The menu of the app's icon by the clock is open, and lies over everything. */
    trayMenuOpen: () => boolean;
    /** The file panels that editing jobs have opened. */
    filePickers: { pickerOpen(): boolean; yieldPickers(): number };
    voiceConsent: VoiceConsent;
    /** Where the teaching board can be pressed. */
    boardHotRects: () => HotRect[];
  }
}

export interface Cards
  extends
    Pick<CardDesk, "card" | "cardClear" | "cardOwner" | "onCardGone" | "withdrawQuestion">,
    Pick<CardSurface<ShellWindow>, "showWork" | "clearWork" | "state">,
    Pick<CardEvents, "onCardAnswer" | "onCardPainted">,
    Pick<HandBack, "noteRaise" | "_movedOnFromPickers">,
    Pick<CardHold, "_cardHoldArm"> {}

export interface CardParts {
  cards: Cards;
  surface: CardSurface<ShellWindow>;
  hold: CardHold;
  handBack: HandBack;
  /** For the fleet. */
  holder: CardHolder;
}

export function createCards(
  root: Root,
  parts: {
    overlays: OverlayFleet;
    presenter: OverlayPresenter;
    startBackground: StartBackground;
    holds: MouseHolds;
  },
): CardParts {
  const { shell, clock, services, state, fromTrustedAppFrame } = root;
  const { overlays, presenter, startBackground, holds } = parts;
  const selecting = () => services.selectionHolds?.() ?? false;

  const surface = createCardSurface<ShellWindow>({
    clock,
    getHolder: () => overlays.ensureMoxelOverlay(),
    present: (win, message, sent) => overlays.sendOverlayEvent(win, "overlay:say", message, sent),
    rawSend: (win, message) => overlays.tellOverlay(win, "overlay:say", _overlaySafe(message)),
    takeDown: (win, what) => void overlays.tellOverlay(win, "overlay:say-clear", what),
    held: () => presenter.overlayHeld() || state.firstRunPending,
    covered: () => selecting() || (services.trayMenuOpen?.() ?? false),
    onHot: () => hold._cardHoldArm(),
    randomNonce: () => randomBytes(16).toString("hex"),
    accessibilityOn: () => shell.app.isAccessibilitySupportEnabled(),
    voiceOverOn: () => overlays.voiceOverOn(),
    typing: () => services.textInput?.typingNow() ?? false,
    tapAlive: () => services.inputTapAlive?.() ?? false,
    moxelPointer: () => services.moxelPointer?.() ?? null,
    onCardEvent: (event) => desk.surfaceEvent(event),
    moxelSkin: () => services.settings?.getSettings().moxelSkin ?? "turquoise",
    menuBarInset(win) {
      const { display } = overlays._moxelOverlayEntryForWindow(win) ?? {};
      return display ? Math.max(0, display.workArea.y - display.bounds.y) : 0;
    },
    focusHolder: (on, win) => handBack._cardFocusHolder(on, win),
    trusted: fromTrustedAppFrame,
    log: isRealPackaged() ? () => {} : (line) => console.log(`[say] ${line}`),
  });
  const desk = notchHelper(root);
  desk.setCardSurface(surface);
  const events = createCardEvents({
    voice: () => services.voiceConsent ?? null,
    cardUp: () => surface.state().card,
  });
  desk.setCardEventSink((event) => events._onSurfaceCardEvent(event));
  const hold = createCardHold({
    clock,
    holds,
    hotRects: () => [...surface.hotRects(), ...(services.boardHotRects?.() ?? [])],
    cursor: () => shell.screen.getCursorScreenPoint(),
    pointer: (at) => surface.pointer(at),
    startBackground,
    selecting,
  });
  const handBack = createHandBack({
    shell,
    clock,
    presenter,
    ownIds: () => platform().apps.ownIds() ?? [],
    openById: (id) => void platform().apps.openById(id),
    pickers: () => services.filePickers ?? null,
    focusReleased: () => overlays._keepOverlaysOnTop("focus-release"),
  });

  return {
    surface,
    hold,
    handBack,
    holder: {
      holderHidden: (win) => surface.holderHidden(win),
      holderShown: (win) => surface.holderShown(win),
      holderLost: (win) => surface.holderLost(win),
      holderRebuilt(old) {
        if (surface.holderRebuilt(old).card === "again") events._voiceWaitsForRepaint();
      },
    },
    cards: {
      card: (wish) => desk.card(wish),
      cardClear: (owner) => desk.cardClear(owner),
      cardOwner: () => desk.cardOwner(),
      withdrawQuestion: () => desk.withdrawQuestion(),
      onCardGone: (heard) => desk.onCardGone(heard),
      showWork: (key, wish, onAction) => surface.showWork(key, wish, onAction),
      clearWork: (key) => surface.clearWork(key),
      state: () => surface.state(),
      onCardAnswer: (ids, hear) => events.onCardAnswer(ids, hear),
      onCardPainted: (hear) => events.onCardPainted(hear),
      noteRaise: () => handBack.noteRaise(),
      _movedOnFromPickers: () => handBack._movedOnFromPickers(),
      _cardHoldArm: () => hold._cardHoldArm(),
    },
  };
}
