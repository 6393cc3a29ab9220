/**
 * NAME     card-slot: the one card on screen
 * PURPOSE  Paints the card that the desk has chosen, and reports when it can be seen and how the user answered.
 * SCOPE    Exports CardSlot, used only by the card surface.
 * NOTES    A question that cannot be seen or answered is refused at once, so that the desk can show another card.
 */
import { helperDeadline } from "#main/platform/io.ts";
import type { SayCard } from "#bridge/types/say.ts";
import type { Card } from "#main/notch/notch-helper/card-rules.ts";
import { attempt } from "#main/shared/errors.ts";
import type { CardEvent } from "../card-desk/contract.ts";
import type { CardLook, CardScreen } from "../card-desk/index.ts";
import type { Presented } from "../present-window.ts";
import type { CardState, CardSurfaceDeps, CardWindow } from "./contract.ts";
import { type AnswerSource, appearance, type CardItem, isAlive, toggleValues } from "./items.ts";
import { kindOf } from "./kinds.ts";
import { unplaced } from "./placed.ts";

/** How long the page has to paint a question after it was sent. */
const PAINT_MS = 5_000;
/** How long a page that is still loading has to load and paint. */
const DEFERRED_MS = 10_000;
/** VoiceOver is polled every two seconds. */
const VOICE_OVER_LAG_MS = 2_500;

type Outcome = Presented | "deferred";

export class CardSlot<W extends CardWindow> implements CardScreen {
  readonly #deps: CardSurfaceDeps<W>;
  #card: CardItem<W> | null = null;
  #focus: { win: W; at: number } | null = null;

  constructor(deps: CardSurfaceDeps<W>) {
    this.#deps = deps;
  }

  get card(): CardItem<W> | null {
    return this.#card;
  }

  /** The window that was given the keyboard for VoiceOver, and since when. */
  get focus(): { win: W; at: number } | null {
    return this.#focus;
  }

  state(): CardState | null {
    if (!this.#card) return null;
    const { payload, decision, owner, ackAt, answered } = this.#card;
    return {
      nonce: payload.nonce,
      decision,
      ids: payload.actions.map(({ id }) => id),
      owner,
      ackAt,
      answered,
      ...(payload.toggles && { toggles: toggleValues(payload.toggles) }),
    };
  }

  // ---- showing and ending a card ---------------------------------------------------------------------------------------

  show(
    next: Card,
    look: CardLook,
    report: (event: CardEvent) => void,
  ): "shown" | "refused" | "lost" {
    const deps = this.#deps;
    const decision = next.actions.length > 0;
    const canShow = !decision || (this.#canAnswer() && !deps.held());
    const win = canShow ? deps.getHolder() : null;
    const nonce = win ? deps.randomNonce() : "";
    if (!win || !nonce) return "refused";
    const item = createItem(deps, next, { win, nonce, look, report });
    const outcome = this.#send(item);
    if (outcome === null) return "refused";
    const previous = this.#card;
    if (decision && isOffScreen(outcome)) {
      deps.takeDown(win, { slot: "card" });
      if (!previous) return "refused";
      this.#drop(previous); // the page has one slot, so this card has already replaced it there
      return "lost";
    }

    if (previous) {
      retire(previous);
      if (previous.win !== win) deps.takeDown(previous.win, { slot: "card" });
    }
    this.#card = item;
    this.#startTimers(item, outcome);
    if (item.payload.a11yFocus) this.#takeFocus(win);
    else if (previous?.decision) this.#releaseFocus();
    return "shown";
  }

  clear(): void {
    if (this.#card) this.#drop(this.#card);
  }

  /** Handles an accepted press, on a checkbox or on an answer. */
  press(item: CardItem<W>, id: string, source: AnswerSource): void {
    const { toggles } = item.payload;
    if (toggles?.some((toggle) => toggle.id === id)) return this.#toggle(item, id);
    item.answered = true;
    this.#drop(item);
    item.report({
      event: "cardAction",
      id,
      source,
      ...(toggles && { toggles: toggleValues(toggles) }),
    });
  }

  dismiss(item: CardItem<W>): void {
    this.#drop(item);
    item.report({ event: "cardDismiss", ids: answersOf(item) });
  }

  /** Called when the page has reported a valid layout for the card. */
  painted(item: CardItem<W>, isFirst: boolean): void {
    cancelPaintTimeout(item);
    if (isFirst || !item.decision) this.canBeSeen(item);
  }

  /** Called when the user may have opened or closed the card's full words. */
  opened(item: CardItem<W>, isOpen: boolean): void {
    if (item.isOpen === isOpen) return;
    item.isOpen = isOpen;
    item.report({ event: "cardOpened", isOpen });
  }

  /** Called when the window of a card without answers is visible, which may be before the page has reported its layout. */
  canBeSeen(item: CardItem<W>): void {
    if (item.isReported) return;
    item.isReported = true;
    item.report({ event: "cardPainted", ids: answersOf(item) });
  }

  // ---- changes of the holder and of accessibility ------------------------------------------------------------------------

  holderLost(win: W): void {
    if (this.#focus?.win === win) this.#focus = null;
    if (this.#card?.win === win) this.#lose(this.#card, "holder-lost");
  }

  holderHidden(win: W): void {
    if (this.#card?.win === win) this.#lose(this.#card, "not-on-screen");
  }

  /** Moves the card from `old` to the window that replaces it, if there is one. */
  holderRebuilt(old: W, win: W | null): "again" | "lost" | null {
    if (this.#focus?.win === old) this.#focus = null;
    const item = this.#card?.win === old ? this.#card : null;
    const isUp = item !== null && win !== null && this.#repaint(item, win);
    if (item && !isUp && this.#card === item) this.#lose(item, "holder-lost");
    return item && (isUp ? "again" : "lost");
  }

  accessibilityChanged(on: boolean): void {
    if (!on) return this.#releaseFocus();
    const item = this.#card;
    const offerFocus = () => {
      const isOpen = item && this.#card === item && item.decision && !item.offer;
      if (!isOpen || item.payload.a11yFocus || !this.#deps.voiceOverOn()) return;
      item.payload = { ...item.payload, a11yFocus: true };
      if (!this.#repaint(item, item.win)) this.#lose(item, "not-on-screen");
    };
    offerFocus();
    this.#deps.clock.after(VOICE_OVER_LAG_MS, offerFocus);
  }

  // ---- painting --------------------------------------------------------------------------------------------------------

  /** Uses a new nonce, so that the card cannot be answered until the page has shown it again. */
  #repaint(item: CardItem<W>, win: W): boolean {
    const deps = this.#deps;
    const nonce = deps.randomNonce();
    if (!nonce || (item.decision && deps.held())) return false;
    const a11yFocus =
      item.payload.a11yFocus === true && deps.accessibilityOn() && deps.voiceOverOn();
    Object.assign(item, unplaced(), {
      win,
      loadBy: null,
      pendingLayout: undefined,
      isReported: false,
    });
    item.payload = { ...item.payload, nonce, a11yFocus, ...appearance(deps, win) };
    const outcome = this.#send(item);
    if (outcome === null || (item.decision && isOffScreen(outcome))) return false;
    this.#startTimers(item, outcome);
    if (a11yFocus) this.#takeFocus(win);
    return true;
  }

  /** Returns null if sending throws. */
  #send(item: CardItem<W>): Outcome | null {
    const { nonce } = item.payload;
    const onSent = (outcome: Presented) => {
      if (this.#card === item && item.payload.nonce === nonce) this.#delivered(item, outcome);
    };
    return attempt(() => this.#deps.present(item.win, item.payload, onSent)) ?? null;
  }

  /** The new value counts only once the page has it, so that what is shown and what is reported agree. */
  #toggle(item: CardItem<W>, id: string): void {
    if (this.#card !== item || !isAlive(item.win)) return;
    const toggles = item.payload.toggles?.map((toggle) =>
      toggle.id === id ? { ...toggle, on: !toggle.on } : toggle,
    );
    if (!toggles) return;
    const payload = { ...item.payload, toggles };
    if (this.#deps.rawSend(item.win, payload)) item.payload = payload;
    else this.#deps.log("tick refused: not sent");
  }

  /** Takes the card down without notifying its owner. */
  #drop(item: CardItem<W>): void {
    retire(item);
    if (this.#card !== item) return;
    this.#card = null;
    this.#deps.takeDown(item.win, { slot: "card" });
    if (item.decision) this.#releaseFocus();
  }

  #lose(item: CardItem<W>, why: string): void {
    this.#deps.log(`card lost: ${why}`);
    this.#drop(item);
    item.report({ event: "cardLost", ids: answersOf(item) });
  }

  // ---- timers ----------------------------------------------------------------------------------------------------------

  /** A notice counts as visible with its window. A question that is not painted in time is lost. */
  #startTimers(item: CardItem<W>, outcome: Outcome): void {
    cancelPaintTimeout(item);
    if (outcome !== "deferred") return this.#delivered(item, outcome);
    item.loadBy = this.#now() + helperDeadline(DEFERRED_MS);
    item.cancelPaintTimeout = this.#deps.clock.after(helperDeadline(DEFERRED_MS), () => {
      if (this.#card !== item || item.ackAt !== null) return;
      if (item.decision) this.#lose(item, "no-load");
      else this.canBeSeen(item);
    });
  }

  #delivered(item: CardItem<W>, outcome: Presented): void {
    if (!item.decision) {
      if (isOffScreen(outcome)) cancelPaintTimeout(item); // it can be seen once the window is shown
      else if (item.loadBy === null) this.canBeSeen(item);
      return;
    }
    if (isOffScreen(outcome)) return this.#lose(item, "not-on-screen");
    if (item.ackAt !== null) return;
    cancelPaintTimeout(item);
    const left =
      item.loadBy === null
        ? helperDeadline(PAINT_MS)
        : Math.min(helperDeadline(PAINT_MS), item.loadBy - this.#now());
    item.cancelPaintTimeout = this.#deps.clock.after(left, () => {
      if (this.#card === item && item.ackAt === null) this.#lose(item, "not-painted");
    });
  }

  // ---- keyboard focus, for VoiceOver -------------------------------------------------------------------------------------

  #takeFocus(win: W): void {
    if (!isAlive(win)) return;
    this.#deps.focusHolder(true, win);
    this.#focus = { win, at: this.#now() };
  }

  #releaseFocus(): void {
    if (!this.#focus) return;
    const { win } = this.#focus;
    this.#focus = null;
    this.#deps.focusHolder(false, win);
  }

  #canAnswer(): boolean {
    return this.#deps.tapAlive() || this.#deps.voiceOverOn();
  }

  #now(): number {
    return this.#deps.clock.monotonic();
  }
}

function createItem<W>(
  deps: CardSurfaceDeps<W>,
  card: Card,
  {
    win,
    nonce,
    look,
    report,
  }: { win: W; nonce: string; look: CardLook; report: (event: CardEvent) => void },
): CardItem<W> {
  const { icon, text, actions, rows, appIcon, detail, toggles } = card;
  const decision = actions.length > 0;
  const offer = decision && look.isOffer;
  const payload: SayCard = {
    slot: "card",
    nonce,
    kind: kindOf(card),
    icon,
    text,
    actions,
    dismissible: !decision || offer,
    a11yFocus: decision && !offer && deps.accessibilityOn() && deps.voiceOverOn(),
    ...appearance(deps, win),
    ...(rows && { rows }),
    ...(appIcon && { appIcon }),
    ...(detail && { detail }),
    ...(toggles && { toggles }),
  };
  return {
    ...unplaced(),
    win,
    payload,
    ids: [...actions, ...(toggles ?? [])].map(({ id }) => id),
    answered: false,
    decision,
    offer,
    owner: look.owner,
    report,
    isReported: false,
    isOpen: false,
    cancelPaintTimeout: null,
    loadBy: null,
    endHint: null,
  };
}

const answersOf = ({ payload }: CardItem<unknown>): string[] => payload.actions.map(({ id }) => id);

function cancelPaintTimeout(item: CardItem<unknown>): void {
  item.cancelPaintTimeout?.();
  item.cancelPaintTimeout = null;
}

function retire(item: CardItem<unknown>): void {
  cancelPaintTimeout(item);
  item.endHint?.();
  item.endHint = null;
}

function isOffScreen(outcome: Outcome): boolean {
  return outcome === "held" || outcome === "skipped";
}
