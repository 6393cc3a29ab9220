/**
 * NAME     card-desk: the real card desk over a screen that a test can lock, cover and press on
 * PURPOSE  A feature's cards can be tried against those of others, without windows.
 * SCOPE    createTestDesk
 */
import { CardDesk, type CardScreen } from "#main/overlay/card-desk/index.ts";
import type { Card } from "#main/notch/notch-helper/card-rules.ts";
import { createTestClock, type TestClock } from "./clock.ts";

/** How long the card surface waits for the page. */
const PAINT_MS = 5_000;

type Report = Parameters<CardScreen["show"]>[2];

export interface TestDesk {
  readonly desk: CardDesk;
  readonly clock: TestClock;
  /** Change a field, and then call `desk.lookAgain()`. */
  readonly world: {
    isUserHere: boolean;
    /** The overlays are hidden, as behind System Settings. */
    isHidden: boolean;
    /** The user works in the main window. */
    isInWindow: boolean;
    /** False while the input helper is down, so that no card with answers can be shown. */
    canAnswer: boolean;
    /** False while the page hangs: it takes a card, and never paints it. */
    canPaint: boolean;
    /** The notch's process runs. */
    hasNotch: boolean;
  };
  /** What was told while its card had to wait. */
  readonly subtitles: string[];
  /** The words beside Moxel, or in the notch while the overlays are hidden. */
  text: () => string | undefined;
  /** The words in the main window's notice row. */
  row: () => string | undefined;
  /** Presses a button of the card. Returns false if it is not on screen. */
  press: (id: string, toggles?: Record<string, boolean>) => boolean;
  /** Opens or closes the card's full words. */
  open: (isOpen: boolean) => void;
  /** Closes the card with its ×. */
  dismiss: () => void;
}

/** `screen` replaces the simulated one, and with it what the desk's `world`, `text` and `press` can do. */
export function createTestDesk(clock = createTestClock(), screen?: CardScreen): TestDesk {
  const world = {
    isUserHere: true,
    isHidden: false,
    isInWindow: false,
    canAnswer: true,
    canPaint: true,
    hasNotch: true,
  };
  const subtitles: string[] = [];
  let up: { card: Card; report: Report } | null = null;
  let inNotch: Card | null = null;
  let inRow: string | undefined;

  const desk = new CardDesk({
    clock,
    screen: screen ?? {
      show(card, _look, report) {
        if (card.actions.length > 0 && (world.isHidden || !world.canAnswer)) return "refused";
        if (!world.canPaint) {
          clock.after(PAINT_MS, () => report({ event: "cardLost" }));
          return "shown";
        }
        up = { card, report };
        report({ event: "cardPainted", ids: card.actions.map(({ id }) => id) });
        return "shown";
      },
      clear: () => void (up = null),
    },
    notch: {
      show: (card) => world.hasNotch && !!(inNotch = card),
      clear: () => void (inNotch = null),
    },
    row: ({ message }) => void (inRow = message),
    pressed() {},
    tell: (text) => void subtitles.push(text),
    isHidden: () => world.isHidden,
    isInWindow: () => world.isInWindow,
    isUserHere: () => world.isUserHere,
  });
  return {
    desk,
    clock,
    world,
    subtitles,
    text: () => (world.isHidden ? inNotch : up?.card)?.text,
    row: () => inRow,
    press(id, toggles = {}) {
      const pressed = up;
      if (world.isHidden || !pressed?.card.actions.some((action) => action.id === id)) return false;
      up = null;
      pressed.report({ event: "cardAction", id, toggles });
      return true;
    },
    open: (isOpen) => up?.report({ event: "cardOpened", isOpen }),
    dismiss() {
      if (world.isHidden) return desk.notchGone("closed");
      const closed = up;
      up = null;
      closed?.report({ event: "cardDismiss" });
    },
  };
}
