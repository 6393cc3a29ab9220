/**
 * NAME     card-slot: the one card on screen, and the queue behind it
 * PURPOSE  Each notice is shown for its full time, and each question is answered or reported as lost.
 * SCOPE    Exports CardSlot, used only by the card surface.
 * NOTES    A question that cannot be seen or answered is refused at once, so that its owner does not wait for it.
 */
import { helperDeadline } from "#main/platform/io.ts";
import type { SayCard } from "#bridge/types/say.ts";
import type { Card } from "#main/notch/notch-helper/card-rules.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Presented } from "../present-window.ts";
import type { CardState, CardSurfaceDeps, CardWindow } from "./contract.ts";
import { type AnswerSource, appearance, type CardItem, isAlive, toggleValues } from "./items.ts";
import { kindOf } from "./kinds.ts";
import { unplaced } from "./placed.ts";
import { createCardQueue } from "./queue.ts";

const NOTICE_MS = 12_000;
/** A notice that a question or an answer replaces sooner than this is shown again afterwards. */
const SEEN_MS = 2_500;
/** An answer, or another card that must be read, has been read after this part of its time. */
const READ_PART = 2 / 3;
/** How long the page has to paint a question after it was sent. */
const PAINT_MS = 5_000;
/** How long a page that is still loading has to load and paint. */
const DEFERRED_MS = 10_000;
/** VoiceOver is polled every two seconds. */
const VOICE_OVER_LAG_MS = 2_500;

type Outcome = Presented | "deferred";

export class CardSlot<W extends CardWindow> {
  readonly #deps: CardSurfaceDeps<W>;
  readonly #queue = createCardQueue();
  #card: CardItem<W> | null = null;
  #focus: { win: W; at: number } | null = null;
  #isDraining = false;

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

  get queued(): number {
    return this.#queue.size;
  }

  state(): CardState | null {
    if (!this.#card) return null;
    const { payload, decision, owner, ackAt, answered, seenAt, consent, reply } = this.#card;
    return {
      nonce: payload.nonce,
      decision,
      ids: payload.actions.map(({ id }) => id),
      owner,
      ackAt,
      answered,
      seenAt,
      reply,
      ...(consent && { priority: "consent" }),
      ...(payload.toggles && { toggles: toggleValues(payload.toggles) }),
    };
  }

  // ---- showing and ending a card ---------------------------------------------------------------------------------------

  show(next: Card, owner: string | null): "shown" | "queued" | false {
    const isDecision = next.actions.length > 0;
    const isOffer = isDecision && !owner && (next.stays === true || (next.timeoutMs ?? 0) > 0);
    if (isDecision && !this.#canAnswer()) return false;

    const up = this.#card?.answered ? null : this.#card;
    const othersConsent = up?.decision && up.consent && up.owner !== owner;
    const givesWay = !isDecision && next.reply === true && up?.requeue?.afterReply === true;
    const mustWait =
      !owner &&
      !givesWay &&
      (up?.decision
        ? !isDecision || (isOffer && up.owner !== null)
        : (up?.consent && next.priority !== "consent" && (!isDecision || isOffer)) ||
          (up?.reply && next.afterReply));
    if (!othersConsent && !mustWait) return this.#paint(next, owner) ? "shown" : false;
    if (owner || next.once) return false;
    const wait = durationOf(next);
    const deadline = isDecision && wait > 0 && !next.afterReply ? this.#now() + wait : null;
    this.#queue.add({ card: next, wait, deadline });
    return "queued";
  }

  clear(by: string | null): "kept" | true {
    const card = this.#card;
    if (card?.decision && !card.answered && card.consent && card.owner !== by) return "kept";
    if (card) this.#drop(card);
    this.drainSoon();
    return true;
  }

  forgetQueued(how?: { only: "replies" }): void {
    this.#queue.clear(how);
  }

  /** Handles an accepted press, on a checkbox or on an answer. */
  press(item: CardItem<W>, id: string, source: AnswerSource): void {
    const { toggles } = item.payload;
    if (toggles?.some((toggle) => toggle.id === id)) return this.#toggle(item, id);
    item.answered = true;
    this.#drop(item);
    this.#deps.onCardEvent({
      event: "cardAction",
      id,
      source,
      ...(toggles && { toggles: toggleValues(toggles) }),
    });
    this.drainSoon();
  }

  dismiss(item: CardItem<W>): void {
    this.#drop(item);
    this.#deps.onCardEvent({ event: "cardDismiss", ids: answersOf(item) });
    this.drainSoon();
  }

  /** Called when the page has reported a valid layout for the card. */
  painted(item: CardItem<W>, isFirst: boolean): void {
    cancelPaintTimeout(item);
    this.markSeen(item);
    if (!isFirst || !item.decision) return;
    this.#deps.onCardEvent({ event: "cardPainted", ids: answersOf(item) });
  }

  markSeen(item: CardItem<W>): void {
    if (item.seenAt !== null) return;
    item.seenAt = this.#now();
    if (!item.decision && item.durationMs > 0) this.#startExpiry(item);
  }

  /** Shows the next queued card on the next tick, if the slot is empty by then. */
  drainSoon(): void {
    if (this.#isDraining || this.#queue.size === 0) return;
    this.#isDraining = true;
    this.#deps.clock.after(0, () => {
      this.#isDraining = false;
      while (!this.#card) {
        const entry = this.#queue.next();
        if (!entry) return;
        const left = entry.deadline === null ? entry.wait : entry.deadline - this.#now();
        const isLate = entry.deadline !== null && left <= 0;
        const isUnanswerable = entry.card.actions.length > 0 && !this.#canAnswer();
        if (!isLate && !isUnanswerable)
          this.#paint({ ...entry.card, timeoutMs: left }, null, entry.seenMs);
      }
    });
  }

  // ---- changes of the holder and of accessibility ------------------------------------------------------------------------

  holderLost(win: W): void {
    if (this.#focus?.win === win) this.#focus = null;
    if (this.#card?.win === win) this.#lose(this.#card, "holder-lost");
    else this.drainSoon();
  }

  holderHidden(win: W): void {
    const card = this.#card;
    if (card?.win === win && card.decision && !card.answered) this.#lose(card, "not-on-screen");
  }

  /** Moves the card from `old` to the window that replaces it, if there is one. */
  holderRebuilt(old: W, win: W | null): "again" | "lost" | null {
    if (this.#focus?.win === old) this.#focus = null;
    const item = this.#card?.win === old ? this.#card : null;
    const isUp = item !== null && win !== null && this.#repaint(item, win);
    if (item && !isUp && this.#card === item) this.#lose(item, "holder-lost");
    this.drainSoon();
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

  #paint(next: Card, owner: string | null, seenMs = 0): boolean {
    const deps = this.#deps;
    const win = deps.getHolder();
    const decision = next.actions.length > 0;
    const nonce = win && !(decision && deps.held()) ? deps.randomNonce() : "";
    if (!win || !nonce) return false;
    const item = createItem(deps, next, { win, nonce, owner, seenMs });
    const outcome = this.#send(item);
    if (outcome === null) return false;
    if (decision && isOffScreen(outcome)) {
      deps.takeDown(win, { slot: "card" });
      // The page has one slot, so this card has already replaced the previous one there.
      if (this.#card) this.#lose(this.#card, "not-on-screen");
      return false;
    }

    const previous = this.#card;
    if (previous) {
      retire(previous);
      if (previous.win !== win) deps.takeDown(previous.win, { slot: "card" });
    }
    this.#card = item;
    if (previous) this.#requeueIfUnread(previous, item);
    if (decision && item.durationMs > 0) this.#startExpiry(item);
    this.#startTimers(item, outcome);
    if (item.payload.a11yFocus) this.#takeFocus(win);
    else if (previous?.decision) this.#releaseFocus();
    return true;
  }

  /** Uses a new nonce, so that the card cannot be answered until the page has shown it again. */
  #repaint(item: CardItem<W>, win: W): boolean {
    const deps = this.#deps;
    const nonce = deps.randomNonce();
    if (!nonce || (item.decision && deps.held())) return false;
    const a11yFocus =
      item.payload.a11yFocus === true && deps.accessibilityOn() && deps.voiceOverOn();
    Object.assign(item, unplaced(), { win, loadBy: null, pendingLayout: undefined });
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

  #requeueIfUnread(item: CardItem<W>, next: CardItem<W>): void {
    const { requeue, durationMs, seenAt } = item;
    if (!requeue || item.answered) return;
    const mustRead = requeue.mustRead || requeue.afterReply;
    // A newer notice replaces an older one for good, and so does the outcome of the next question.
    if (!mustRead && !next.decision && (!next.reply || item.reply)) return;
    const readMs = mustRead ? (durationMs || NOTICE_MS) * READ_PART : SEEN_MS;
    const seenMs = item.seenMs + (seenAt === null ? 0 : this.#now() - seenAt);
    if (!requeue.stays && seenMs >= readMs) return;
    this.#queue.add({ card: requeue, wait: durationMs, deadline: null, seenMs }, true);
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
    this.#deps.onCardEvent({ event: "cardLost", ids: answersOf(item) });
    this.drainSoon();
  }

  // ---- timers ----------------------------------------------------------------------------------------------------------

  /** A notice's time runs only once it is visible. A question that is not painted in time is lost. */
  #startTimers(item: CardItem<W>, outcome: Outcome): void {
    cancelPaintTimeout(item);
    if (outcome !== "deferred") return this.#delivered(item, outcome);
    item.loadBy = this.#now() + helperDeadline(DEFERRED_MS);
    item.cancelPaintTimeout = this.#deps.clock.after(helperDeadline(DEFERRED_MS), () => {
      if (this.#card !== item || item.ackAt !== null) return;
      if (item.decision) this.#lose(item, "no-load");
      else this.markSeen(item);
    });
  }

  #delivered(item: CardItem<W>, outcome: Presented): void {
    if (!item.decision) {
      if (isOffScreen(outcome)) cancelPaintTimeout(item); // its time starts when the window is shown
      else if (item.loadBy === null) this.markSeen(item);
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

  #startExpiry(item: CardItem<W>): void {
    item.cancelExpiry = this.#deps.clock.after(item.durationMs, () => {
      if (this.#card === item) this.dismiss(item);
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
  { win, nonce, owner, seenMs }: { win: W; nonce: string; owner: string | null; seenMs: number },
): CardItem<W> {
  const { icon, text, actions, rows, appIcon, detail, toggles } = card;
  const decision = actions.length > 0;
  const kind = kindOf(card);
  const hasTimeout = (card.timeoutMs ?? 0) > 0;
  const offer = decision && !owner && kind !== "ask" && (hasTimeout || card.stays === true);
  const payload: SayCard = {
    slot: "card",
    nonce,
    kind,
    icon,
    text,
    actions,
    dismissible: !decision || offer,
    a11yFocus: decision && !offer && deps.accessibilityOn() && deps.voiceOverOn(),
    ...appearance(deps, win),
    ...(rows && { rows }),
    ...(appIcon && { appIcon }),
    ...(detail && { detail }),
    ...(decision && owner && toggles && { toggles }),
  };
  return {
    ...unplaced(),
    win,
    payload,
    ids: [...actions, ...(payload.toggles ?? [])].map(({ id }) => id),
    answered: false,
    decision,
    offer,
    owner,
    reply: card.reply === true,
    consent: card.priority === "consent" && decision === (owner !== null),
    durationMs: durationOf(card),
    seenAt: null,
    seenMs,
    requeue: (!decision || card.afterReply) && !owner && !card.once ? card : null,
    cancelExpiry: null,
    cancelPaintTimeout: null,
    loadBy: null,
    endHint: null,
  };
}

const answersOf = ({ payload }: CardItem<unknown>): string[] => payload.actions.map(({ id }) => id);

function durationOf({ timeoutMs, actions, stays }: Card): number {
  if (stays) return 0;
  if (timeoutMs !== undefined) return Math.max(0, timeoutMs);
  return actions.length > 0 ? 0 : NOTICE_MS;
}

function cancelPaintTimeout(item: CardItem<unknown>): void {
  item.cancelPaintTimeout?.();
  item.cancelPaintTimeout = null;
}

function retire(item: CardItem<unknown>): void {
  item.cancelExpiry?.();
  item.cancelExpiry = null;
  cancelPaintTimeout(item);
  item.endHint?.();
  item.endHint = null;
}

function isOffScreen(outcome: Outcome): boolean {
  return outcome === "held" || outcome === "skipped";
}
