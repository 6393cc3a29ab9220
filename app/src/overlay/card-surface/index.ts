/**
 * NAME     index: the one owner of what stands in balloons beside him
 * PURPOSE  each card is seen for its time, each question is answered by the user or known to be lost, and nothing is doubled
 * SCOPE    createCardSurface; the parts show cards through the card desk, and running jobs with showWork
 * NOTES    a question that nobody could see or answer is refused at once: its owner does without
 */
import type { CardToggle, SayCard, SayClear, SayMessage, SayWork } from "#bridge/types/say.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { PageEvent } from "#main/app/channel-registry.ts";
import type { CardEvent, CardTaker } from "#main/notch/notch-helper/card-owner.ts";
import { type Card, cleanExtras, CARD_STEPS_MAX } from "#main/notch/notch-helper/card-rules.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import type { PageFrame, Point, ShellWindow } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { sanitizeActions } from "#page/lib/moxel/say-card/sanitize.ts";
import { type AnswerVerdict, decideCardAnswer } from "../gates/card-answer.ts";
import type { Presented } from "../present-window.ts";
import { kindOf, type WorkWish } from "./kinds.ts";
import {
  believeLayout,
  buttonAt,
  followPointer,
  hotRect,
  type Placed,
  unplaced,
} from "./placed.ts";
import { createCardQueue } from "./queue.ts";

export const NOTICE_MS = 12_000;
/** Shorter on screen, and a notice comes back after the question that took its place. */
const SEEN_MS = 2_500;
/** From its sending a page has so long to show a question. */
const PAINT_MS = 5_000;
/** A page that still has to load, so long for both. */
const DEFERRED_MS = 10_000;
const WORK_MAX = 4;
const JOB_KEY_MAX = 32;
/** How long a card that comes up still follows from the user's own click. */
const OWN_CLICK_MS = 4_000;
/** VoiceOver is looked for every two seconds. */
const VOICE_OVER_LAG_MS = 2_500;

export type CardWindow = Pick<
  ShellWindow,
  "isDestroyed" | "isVisible" | "isFocused" | "getBounds"
> & { readonly webContents: { readonly mainFrame: PageFrame } };

type Source = "tap" | "keyboard" | "voiceover" | "assistive";

interface Item<W> extends Placed {
  win: W;
  ids: string[];
  answered: boolean;
  /** Laid out while its window was hidden; it counts from when the window comes up. */
  unseen?: unknown;
}
interface CardItem<W> extends Item<W> {
  payload: SayCard;
  decision: boolean;
  offer: boolean;
  owner: string | null;
  consent: boolean;
  /** Its time in ms; 0 for none. */
  wait: number;
  seenAt: number | null;
  /** An unowned notice, to wait again. */
  again: Card | null;
  endTime: (() => void) | null;
  endPaint: (() => void) | null;
  /** While its page loads: when page and card must both be there. */
  loadBy: number | null;
}
interface WorkItem<W> extends Item<W> {
  payload: SayWork;
  onAction: ((id: string) => void) | null;
}

type Sender = Pick<PageEvent, "senderFrame">;

export interface CardSurface<W> extends CardTaker {
  showWork(key: string, wish: WorkWish, onAction?: (id: string) => void): boolean;
  clearWork(key: string): void;

  /** What becomes of the overlay that holds the cards. */
  holderLost(win: W): void;
  holderHidden(win: W): void;
  holderShown(win: W): void;
  holderRebuilt(old: W): { card: "again" | "lost" | null; work: number };

  /** What the page reports. */
  shown(event: Sender, report: unknown): boolean;
  answer(event: Sender, report: unknown): AnswerVerdict;
  dismiss(event: Sender, report: unknown): AnswerVerdict;

  /** A click anywhere; true when it met a button, whether or not that counted. */
  tap(at: Point): boolean;
  /** Every click, and whether it was on something of the app's own. */
  clicked(at: Point, own: boolean): void;
  pointer(at: Point): void;
  hotRects(): (Box & { win: W })[];
  accessibilityChanged(on: boolean): void;

  state(): {
    card: {
      nonce: string;
      decision: boolean;
      ids: readonly string[];
      owner: string | null;
      ackAt: number | null;
      answered: boolean;
      seenAt: number | null;
      priority?: "consent";
      toggles?: Record<string, boolean>;
    } | null;
    queued: number;
    work: string[];
    focused: boolean;
  };
}

export interface CardSurfaceDeps<W> {
  clock: Pick<Clock, "monotonic" | "after">;
  getHolder: () => W | null;
  present: (
    win: W,
    message: SayMessage,
    sent: (outcome: Presented) => void,
  ) => Presented | "deferred";
  /** To the page alone. */
  rawSend: (win: W, message: SayMessage) => boolean;
  takeDown: (win: W, what: SayClear) => void;
  /** The overlays step aside, or setup is in front. */
  held: () => boolean;
  /** Something else of ours lies over the card. */
  covered: () => boolean;
  /** Buttons came up: the pointer is followed from now. */
  onHot: () => void;
  randomNonce: () => string;
  accessibilityOn: () => boolean;
  voiceOverOn: () => boolean;
  typing: () => boolean;
  /** Clicks are heard. */
  tapAlive: () => boolean;
  /** Where a run left the pointer while it waits for the user. */
  moxelPointer: () => Point | null;
  onCardEvent: (event: CardEvent) => void;
  moxelSkin: () => MoxelSkin;
  menuBarInset: (win: W) => number;
  focusHolder: (on: boolean, win: W) => void;
  trusted: (event: Sender) => boolean;
  log: (line: string) => void;
}

export function createCardSurface<W extends CardWindow>(deps: CardSurfaceDeps<W>): CardSurface<W> {
  const now = () => deps.clock.monotonic();
  const queue = createCardQueue();
  const work = new Map<string, WorkItem<W>>();
  let card: CardItem<W> | null = null;
  let focus: { win: W; at: number } | null = null;
  let click: { at: Point; own: boolean; time: number } | null = null;
  let isDraining = false;

  const canAnswer = () => deps.tapAlive() || deps.voiceOverOn();

  // ---- which card is up ------------------------------------------------------------------------------------------------

  function show(next: Card, { owner }: { owner: string | null }): "shown" | "queued" | false {
    const isDecision = next.actions.length > 0;
    const isOffer = isDecision && !owner && (next.stays === true || (next.timeoutMs ?? 0) > 0);
    if (isDecision && !canAnswer()) return false;

    const up = card?.answered ? null : card;
    const othersConsent = up?.decision && up.consent && up.owner !== owner;
    const mustWait =
      !owner &&
      (up?.decision
        ? !isDecision || (isOffer && up.owner !== null)
        : up?.consent && next.priority !== "consent" && (!isDecision || isOffer));
    if (!othersConsent && !mustWait) return paint(next, owner) ? "shown" : false;
    if (owner || next.once) return false;
    const wait = timeOf(next);
    queue.add({ card: next, wait, deadline: isDecision && wait > 0 ? now() + wait : null });
    return "queued";
  }

  function drainSoon(): void {
    if (isDraining || queue.size === 0) return;
    isDraining = true;
    deps.clock.after(0, () => {
      isDraining = false;
      while (!card) {
        const entry = queue.next();
        if (!entry) return;
        const left = entry.deadline === null ? entry.wait : entry.deadline - now();
        const isLate = entry.deadline !== null && left <= 0;
        const isMute = entry.card.actions.length > 0 && !canAnswer();
        if (!isLate && !isMute) paint({ ...entry.card, timeoutMs: left }, null);
      }
    });
  }

  function paint(next: Card, owner: string | null): boolean {
    const win = deps.getHolder();
    const decision = next.actions.length > 0;
    const nonce = win && !(decision && deps.held()) ? deps.randomNonce() : "";
    if (!win || !nonce) return false;
    const kind = kindOf(next);
    const hasTime = (next.timeoutMs ?? 0) > 0;
    const offer = decision && !owner && kind !== "ask" && (hasTime || next.stays === true);
    const { rows, appIcon, detail, toggles } = next;
    const payload: SayCard = {
      slot: "card",
      nonce,
      kind,
      icon: next.icon,
      text: next.text,
      actions: next.actions,
      dismissible: !decision || offer,
      a11yFocus: decision && !offer && deps.accessibilityOn() && deps.voiceOverOn(),
      ...looks(win),
      ...(rows && { rows }),
      ...(appIcon && { appIcon }),
      ...(detail && { detail }),
      ...(decision && owner && toggles && { toggles }),
    };
    const item: CardItem<W> = {
      ...unplaced(),
      win,
      payload,
      ids: [...next.actions, ...(payload.toggles ?? [])].map(({ id }) => id),
      answered: false,
      decision,
      offer,
      owner,
      consent: next.priority === "consent" && decision === (owner !== null),
      wait: timeOf(next),
      seenAt: null,
      again: !decision && !owner && !next.once ? next : null,
      endTime: null,
      endPaint: null,
      loadBy: null,
    };
    const outcome = send(item);
    if (outcome === null) return false;
    if (decision && isOffScreen(outcome)) {
      deps.takeDown(win, { slot: "card" });
      if (card) lose(card, "not-on-screen"); // the page had but one place, and this card took it
      return false;
    }

    const before = card;
    if (before) {
      stopTimers(before);
      if (before.win !== win) deps.takeDown(before.win, { slot: "card" });
    }
    card = item;
    if (decision && before) keepForLater(before);
    if (decision && item.wait > 0) startTime(item);
    startClocks(item, outcome);
    if (payload.a11yFocus) takeFocus(win);
    else if (before?.decision) giveFocusBack();
    return true;
  }

  /** A notice that a question pushed away before anyone could read it. */
  function keepForLater(before: CardItem<W>): void {
    const wasSeen = before.seenAt !== null && now() - before.seenAt >= SEEN_MS;
    if (!before.again || before.answered || wasSeen) return;
    queue.add({ card: before.again, wait: before.wait, deadline: null }, true);
  }

  function looks(win: W): Required<Pick<SayCard, "skin" | "geometry">> {
    return { skin: deps.moxelSkin(), geometry: { menuBar: deps.menuBarInset(win) } };
  }

  /** Null when it could not even be sent. */
  function send(item: CardItem<W>): Presented | "deferred" | null {
    const { nonce } = item.payload;
    const sent = (outcome: Presented) => {
      if (card === item && item.payload.nonce === nonce) arrived(item, outcome);
    };
    return attempt(() => deps.present(item.win, item.payload, sent)) ?? null;
  }

  // ---- clocks ----------------------------------------------------------------------------------------------------------

  /** A notice's time runs while it can be read; a question has to be painted, or its owner would wait for nothing. */
  function startClocks(item: CardItem<W>, outcome: Presented | "deferred"): void {
    item.endPaint?.();
    item.endPaint = null;
    if (outcome !== "deferred") {
      arrived(item, outcome);
      return;
    }
    item.loadBy = now() + DEFERRED_MS;
    item.endPaint = deps.clock.after(DEFERRED_MS, () => {
      if (card !== item || item.ackAt !== null) return;
      if (item.decision) lose(item, "no-load");
      else seen(item);
    });
  }

  function arrived(item: CardItem<W>, outcome: Presented): void {
    if (!item.decision) {
      if (isOffScreen(outcome)) item.endPaint?.(); // its time starts when its window comes up
      else if (item.loadBy === null) seen(item);
      return;
    }
    if (isOffScreen(outcome)) {
      lose(item, "not-on-screen");
      return;
    }
    if (item.ackAt !== null) return;
    item.endPaint?.();
    const left = item.loadBy === null ? PAINT_MS : Math.min(PAINT_MS, item.loadBy - now());
    item.endPaint = deps.clock.after(left, () => {
      if (card === item && item.ackAt === null) lose(item, "not-painted");
    });
  }

  function seen(item: CardItem<W>): void {
    if (item.seenAt !== null) return;
    item.seenAt = now();
    if (!item.decision && item.wait > 0) startTime(item);
  }

  function startTime(item: CardItem<W>): void {
    item.endTime = deps.clock.after(item.wait, () => {
      if (card !== item) return;
      drop(item);
      deps.onCardEvent({ event: "cardDismiss" });
      drainSoon();
    });
  }

  function stopTimers(item: CardItem<W>): void {
    item.endTime?.();
    item.endPaint?.();
    item.endTime = item.endPaint = null;
  }

  // ---- how a card ends -------------------------------------------------------------------------------------------------

  /** Tells nobody. */
  function drop(item: CardItem<W>): void {
    stopTimers(item);
    if (card !== item) return;
    card = null;
    deps.takeDown(item.win, { slot: "card" });
    if (item.decision) giveFocusBack();
  }

  function lose(item: CardItem<W>, why: string): void {
    deps.log(`card lost: ${why}`);
    drop(item);
    deps.onCardEvent({ event: "cardLost" });
    drainSoon();
  }

  function settle(item: CardItem<W> | WorkItem<W>, id: string, source: Source): void {
    item.answered = true;
    if (isWork(item)) {
      try {
        item.onAction?.(id);
      } catch {
        deps.log("work action threw");
      }
      return;
    }
    const ticks = item.payload.toggles;
    drop(item);
    deps.onCardEvent({
      event: "cardAction",
      id,
      source,
      ...(ticks && { toggles: ticksOf(ticks) }),
    });
    drainSoon();
  }

  // ---- the keyboard, for VoiceOver -------------------------------------------------------------------------------------

  function takeFocus(win: W): void {
    if (!isAlive(win)) return;
    deps.focusHolder(true, win);
    focus = { win, at: now() };
  }
  function giveFocusBack(): void {
    if (!focus) return;
    const { win } = focus;
    focus = null;
    deps.focusHolder(false, win);
  }

  // ---- where things stand ------------------------------------------------------------------------------------------------

  function takeLayout(item: CardItem<W> | WorkItem<W>, report: unknown): boolean {
    const change = believeLayout(item, item.ids, report, now());
    if (!change) return false;
    if (!isWork(item)) {
      item.endPaint?.();
      item.endPaint = null;
      seen(item);
      const answers = item.payload.actions.map(({ id }) => id);
      if (change === "first" && item.decision)
        deps.onCardEvent({ event: "cardPainted", ids: answers });
    }
    if (item.buttons.length > 0) deps.onHot();
    return true;
  }

  // ---- presses ---------------------------------------------------------------------------------------------------------

  const items = () => [...(card ? [card] : []), ...work.values()];
  const byNonce = (report: unknown) => {
    const nonce = isRecord(report) ? report["nonce"] : null;
    return items().find((item) => item.payload.nonce === nonce) ?? null;
  };
  const isFromHolder = ({ senderFrame }: Sender, item: Item<W> | null) =>
    !!item && isAlive(item.win) && senderFrame === item.win.webContents.mainFrame;

  function asked(item: CardItem<W> | WorkItem<W> | null) {
    if (!item) return null;
    const isJob = isWork(item);
    return {
      nonce: item.payload.nonce,
      decision: isJob || item.decision,
      offer: !isJob && item.offer,
      ids: item.ids,
      ackAt: item.ackAt,
      answered: item.answered,
      enteredAt: item.pointer.enteredAt,
    };
  }

  function press(item: CardItem<W> | WorkItem<W>, id: string, source: Source): void {
    const isTick = !isWork(item) && item.payload.toggles?.some((tick) => tick.id === id);
    if (isTick) flip(item, id);
    else settle(item, id, source);
  }

  /** The box is ticked once the page has been told; what the page shows and what counts are then the same. */
  function flip(item: CardItem<W>, id: string): void {
    if (card !== item || !isAlive(item.win)) return;
    const toggles = item.payload.toggles?.map((tick) =>
      tick.id === id ? { ...tick, on: !tick.on } : tick,
    );
    if (!toggles) return;
    const payload = { ...item.payload, toggles };
    if (deps.rawSend(item.win, payload)) item.payload = payload;
    else deps.log("tick refused: not sent");
  }

  // ---- a new holder ------------------------------------------------------------------------------------------------------

  /** Nothing can answer it until the new page has shown it. */
  function repaint(item: CardItem<W>, win: W): boolean {
    const nonce = deps.randomNonce();
    if (!nonce || (item.decision && deps.held())) return false;
    const a11yFocus =
      item.payload.a11yFocus === true && deps.accessibilityOn() && deps.voiceOverOn();
    Object.assign(item, unplaced(), { win, loadBy: null, unseen: undefined });
    item.payload = { ...item.payload, nonce, a11yFocus, ...looks(win) };
    const outcome = send(item);
    if (outcome === null || (item.decision && isOffScreen(outcome))) return false;
    startClocks(item, outcome);
    if (a11yFocus) takeFocus(win);
    return true;
  }

  function sendWork(item: WorkItem<W>): boolean {
    return attempt(() => deps.present(item.win, item.payload, () => {})) !== undefined;
  }

  return {
    show,
    clear({ by }) {
      if (card?.decision && !card.answered && card.consent && card.owner !== by) return "kept";
      if (card) drop(card);
      drainSoon();
      return true;
    },

    showWork(name, wish, onAction) {
      const key = cutText(name, JOB_KEY_MAX);
      const old = work.get(key);
      const win = deps.getHolder();
      if (!key || !win || (!old && work.size >= WORK_MAX)) return false;
      const stays = old && !old.answered && old.win === win;
      const nonce = stays ? old.payload.nonce : deps.randomNonce();
      if (!nonce) return false;
      if (old && old.win !== win) deps.takeDown(old.win, { slot: "work", key });
      const { lead = "", meta = "", sub = meta, progress, steps } = wish;
      const actions = sanitizeActions(wish.actions);
      const payload: SayWork = {
        slot: "work",
        key,
        nonce,
        kind: "progress",
        lead,
        sub,
        progress: isNumber(progress) ? Math.min(1, Math.max(0, progress)) : null,
        actions,
        ...looks(win),
        ...cleanExtras(wish),
        ...(steps && {
          steps: steps
            .slice(0, CARD_STEPS_MAX)
            .map(({ label, status = "pending" }) => ({ label, status })),
        }),
      };
      const item: WorkItem<W> = {
        ...(stays ? old : unplaced()),
        win,
        payload,
        ids: actions.map(({ id }) => id),
        answered: false,
        onAction: onAction ?? null,
      };
      work.set(key, item);
      return sendWork(item);
    },
    clearWork(name) {
      const key = cutText(name, JOB_KEY_MAX);
      const item = work.get(key);
      if (!item) return;
      work.delete(key);
      deps.takeDown(item.win, { slot: "work", key });
    },

    holderLost(win) {
      for (const [key, item] of work) if (item.win === win) work.delete(key);
      if (focus?.win === win) focus = null;
      if (card?.win === win) lose(card, "holder-lost");
      else drainSoon();
    },
    holderHidden(win) {
      if (card?.win === win && card.decision && !card.answered) lose(card, "not-on-screen");
    },
    holderShown(win) {
      if (card?.win === win && !card.decision) seen(card);
      for (const item of items()) {
        if (item.win !== win || item.unseen === undefined) continue;
        takeLayout(item, item.unseen);
        delete item.unseen;
      }
      drainSoon();
    },
    holderRebuilt(old) {
      const next = deps.getHolder();
      const win = next === old ? null : next;
      if (focus?.win === old) focus = null;
      let jobs = 0;
      for (const [key, item] of work) {
        if (item.win !== old) continue;
        const nonce = deps.randomNonce();
        if (win && nonce) {
          Object.assign(item, unplaced(), { win, unseen: undefined });
          item.payload = { ...item.payload, nonce, ...looks(win) };
          if (sendWork(item)) jobs++;
          else work.delete(key);
        } else work.delete(key);
      }
      const item = card?.win === old ? card : null;
      if (!item) {
        drainSoon();
        return { card: null, work: jobs };
      }
      const isUp = win !== null && repaint(item, win);
      if (!isUp && card === item) lose(item, "holder-lost");
      drainSoon();
      return { card: isUp ? "again" : "lost", work: jobs };
    },

    shown(event, report) {
      const item = byNonce(report);
      if (!item || !deps.trusted(event) || !isFromHolder(event, item)) return false;
      if (isVisible(item.win)) return takeLayout(item, report);
      item.unseen = report; // the page won't say it again
      return false;
    },

    tap(at) {
      for (const item of items()) {
        if (!isAlive(item.win)) continue;
        const button = buttonAt(item, at, item.win.getBounds());
        if (!button) continue;
        if (deps.covered()) {
          deps.log("tap refused: covered");
          return true;
        }
        const verdict = decideCardAnswer({
          source: "tap",
          item: asked(item),
          id: button.id,
          holderVisible: isVisible(item.win),
          now: now(),
        });
        if (verdict.ok) press(item, button.id, "tap");
        else deps.log(`tap refused: ${verdict.why}`);
        return true;
      }
      return false;
    },
    answer(event, report) {
      const item = byNonce(report);
      const { nonce, id, via } = isRecord(report) ? report : {};
      const hasFocus = !!item && focus?.win === item.win && isFocused(item.win);
      const voiceOverOn = deps.voiceOverOn();
      const verdict = decideCardAnswer({
        source: "renderer",
        item: asked(item),
        nonce,
        id,
        via,
        trusted: deps.trusted(event),
        fromHolder: isFromHolder(event, item),
        accessibilityOn: deps.accessibilityOn(),
        voiceOverOn,
        holderFocused: hasFocus,
        focusedAt: hasFocus ? (focus?.at ?? null) : null,
        requireFocus: !item || !isWork(item),
        typing: deps.typing(),
        now: now(),
      });
      if (!verdict.ok || !item || typeof id !== "string") {
        deps.log(`answer refused: ${verdict.why}`);
        return verdict;
      }
      const assistive = voiceOverOn ? "voiceover" : "assistive";
      press(item, id, verdict.why === "keyboard" ? "keyboard" : assistive);
      return verdict;
    },
    dismiss(event, report) {
      const item = card;
      const verdict = decideCardAnswer({
        source: "dismiss",
        item: asked(item),
        nonce: isRecord(report) ? report["nonce"] : null,
        trusted: deps.trusted(event),
        fromHolder: isFromHolder(event, item),
        now: now(),
      });
      if (!verdict.ok || !item) return verdict;
      item.answered = true;
      drop(item);
      deps.onCardEvent({ event: "cardDismiss" });
      drainSoon();
      return verdict;
    },

    clicked(at, own) {
      click = { at, own, time: now() };
    },
    pointer(at) {
      const isFresh = click?.own && now() - click.time < OWN_CLICK_MS;
      const spots = { left: deps.moxelPointer(), ownClick: isFresh ? (click?.at ?? null) : null };
      for (const item of items())
        if (!item.answered && isAlive(item.win))
          followPointer(item, at, item.win.getBounds(), now(), spots);
    },
    hotRects: () =>
      items().flatMap((item) => {
        if (item.answered || !isAlive(item.win)) return [];
        const rect = hotRect(item, item.win.getBounds());
        return rect ? [{ win: item.win, ...rect }] : [];
      }),
    accessibilityChanged(on) {
      if (!on) {
        giveFocusBack();
        return;
      }
      const asking = card;
      const offerFocus = () => {
        const isOpen = asking && card === asking && asking.decision && !asking.offer;
        if (!isOpen || asking.payload.a11yFocus || !deps.voiceOverOn()) return;
        asking.payload = { ...asking.payload, a11yFocus: true };
        if (!repaint(asking, asking.win)) lose(asking, "not-on-screen");
      };
      offerFocus();
      deps.clock.after(VOICE_OVER_LAG_MS, offerFocus);
    },

    state: () => ({
      card: card && {
        nonce: card.payload.nonce,
        decision: card.decision,
        ids: card.payload.actions.map(({ id }) => id),
        owner: card.owner,
        ackAt: card.ackAt,
        answered: card.answered,
        seenAt: card.seenAt,
        ...(card.consent && { priority: "consent" }),
        ...(card.payload.toggles && { toggles: ticksOf(card.payload.toggles) }),
      },
      queued: queue.size,
      work: [...work.keys()],
      focused: focus !== null,
    }),
  };
}

function timeOf({ timeoutMs, actions, stays }: Card): number {
  if (stays) return 0;
  if (timeoutMs !== undefined) return Math.max(0, timeoutMs);
  return actions.length > 0 ? 0 : NOTICE_MS;
}

function ticksOf(toggles: readonly CardToggle[]): Record<string, boolean> {
  return Object.fromEntries(toggles.map(({ id, on }) => [id, on]));
}

function isWork<W>(item: CardItem<W> | WorkItem<W>): item is WorkItem<W> {
  return item.payload.slot === "work";
}

function isOffScreen(outcome: Presented | "deferred"): boolean {
  return outcome === "held" || outcome === "skipped";
}

const isAlive = (win: CardWindow) => attempt(() => win.isDestroyed()) === false;
const isVisible = (win: CardWindow) => isAlive(win) && attempt(() => win.isVisible()) === true;
const isFocused = (win: CardWindow) => isAlive(win) && attempt(() => win.isFocused()) === true;
