/**
 * NAME     card-ask: asks the user for a yes, on a card
 * PURPOSE  Only a yes that was given on the visible card counts. Every failure is a no.
 * SCOPE    createCardAsks
 * NOTES    One question at a time. If a system dialog takes its card off the screen, the question stays open for a while.
 */
import type { Card, CardWish } from "#main/notch/notch-helper/card-rules.ts";
import type { CardGone } from "#main/notch/notch-helper/card-owner.ts";
import type { CardAnswer } from "#main/overlay/card-surface/events.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { JOB_PERMIT_PREFIX } from "#main/overlay/gates/card-answer.ts";
import { PERMIT_LABELS, PERMITS } from "../../gates/job-permits.ts";
import { cardRows } from "../screen-control/computer-cards.ts";
import type { PromptWords } from "./consent-prompts.ts";
import type { CardNeighbours } from "./neighbours.ts";
import { questionVerb } from "./spoken-consent.ts";
import type { VoiceArm } from "./voice-arm.ts";

export const ASK_OWNER = "agent-ask";
export const ASK_ANSWERS = ["agent-ask-approve", "agent-ask-deny"] as const;

/** The recording's card stays for 60 seconds. */
const CONSENT_WAIT_MS = 75_000;
/** How long a question may be off the screen, for example while the user is in System Settings. */
export const OWED_MS = 120_000;
const OWED_POLL_MS = 1000;
const JOB_ASK_MIN_MS = 5000;
const ASK_MS = 60_000;

export const CANT_SHOW_STEP =
  "I need your OK for this step, but I can’t show the card right now, so I won’t run it.";
const CANT_SHOW_JOB =
  "I need your OK for this job, but I can’t show the card right now, so I won’t start it.";

export interface AskLabels {
  approve?: string;
  deny?: string;
}

export interface JobAnswer {
  yes: boolean;
  /** The ticked permits. */
  permits: string[];
}

export interface CardAsks {
  /** Resolves true only on a yes. A second question resolves false at once. */
  readonly askAgentCard: (text: string, timeoutMs: number, labels?: AskLabels) => Promise<boolean>;
  /** Also offers the permits of a long job as checkboxes. */
  readonly askJobCard: (
    text: string,
    timeoutMs?: number,
    labels?: AskLabels,
    toggles?: Card["toggles"],
  ) => Promise<JobAnswer>;
  /** Asks what yes and no don't answer. Resolves to the user's words, or to null on a no. They consent to nothing. */
  readonly askForWords: (text: string, timeoutMs: number) => Promise<string | null>;
  /** Returns false if the open question does not ask for words. */
  readonly answerInWords: (words: string) => boolean;
  /**
   * Answers the open question. `gone`: its card is no longer on screen. `ticks`: the checkboxes as the card showed them.
   * Returns false if there is no question.
   */
  readonly resolveAgentCardAsk: (
    yes: boolean,
    how?: { gone?: boolean; ticks?: CardAnswer["toggles"] },
  ) => boolean;
  /** The question's card has left the screen without an answer. */
  readonly cardGone: (why: CardGone) => void;
  readonly isOpen: () => boolean;
}

export interface CardAskDeps {
  clock: Pick<Clock, "after" | "every" | "monotonic">;
  cards: {
    card: (wish: CardWish) => boolean;
    cardClear: (owner?: string) => boolean;
    cardOwner: () => string | null;
  };
  /** The overlay keeps out of the way of System Settings or a system dialog. */
  overlayHeld: () => boolean;
  voice: VoiceArm;
  neighbours: CardNeighbours;
  notice: (message: string, kind?: "error") => void;
  /** Says that an open question could not be shown again. */
  sayCardLost: () => void;
}

interface Request {
  card: CardWish;
  words: PromptWords;
  timeoutMs: number;
  cantShow: string;
  /** Set on a question that is answered in words. */
  hear?: (words: string) => void;
}

interface Ask extends Request {
  /** "waiting": behind the recording's card. "owed": off the screen, to be shown again. */
  state: "waiting" | "up" | "owed";
  owedSince: number | null;
  stopTimer: () => void;
  settle: (ticks: CardAnswer["toggles"] | null) => void;
}

export function createCardAsks(deps: CardAskDeps): CardAsks {
  const { clock, cards, voice, neighbours } = deps;
  let open: Ask | null = null;

  /** Resolves to the checkboxes on a yes, and to null on a no. */
  function ask(request: Request): Promise<CardAnswer["toggles"] | null> {
    if (open) return Promise.resolve(null);
    return new Promise((settle) => {
      const one: Ask = { ...request, state: "up", owedSince: null, stopTimer() {}, settle };
      open = one;
      if (attempt(() => neighbours.recordingConsent?.holds())) askAfterConsentCard(one);
      else showFirst(one);
    });
  }

  function askAfterConsentCard(one: Ask): void {
    one.state = "waiting";
    const goOn = (isFree: boolean): void => {
      if (open !== one || one.state !== "waiting") return;
      if (isFree) showFirst(one);
      else refuse(one);
    };
    const wasAsked = attempt(() => {
      neighbours.recordingConsent?.whenFree(goOn, CONSENT_WAIT_MS);
      return true;
    });
    if (!wasAsked) refuse(one);
  }

  function showFirst(one: Ask): void {
    one.state = "up";
    if (attempt(() => cards.card(one.card))) {
      voice.armVoiceOnPaint(answersOf(one), one.words);
      startTimeout(one);
    } else if (open !== one) {
      return; // settled while the card was being sent
    } else if (attempt(deps.overlayHeld)) oweAgentCard(one);
    else refuse(one);
  }

  function refuse(one: Ask): void {
    attempt(() => deps.notice(one.cantShow, "error"));
    end(one, null);
  }

  function startTimeout(one: Ask): void {
    one.stopTimer();
    one.stopTimer = clock.after(one.timeoutMs, () => {
      if (open === one) resolveAgentCardAsk(false);
    });
  }

  function end(one: Ask, ticks: CardAnswer["toggles"] | null): void {
    one.stopTimer();
    if (open === one) open = null;
    voice.disarm();
    one.settle(ticks);
    attempt(neighbours.freeLaneCards);
  }

  function resolveAgentCardAsk(
    yes: boolean,
    { gone = false, ticks = {} }: { gone?: boolean; ticks?: CardAnswer["toggles"] } = {},
  ): boolean {
    const one = open;
    if (!one) return false;
    const isUp = one.state === "up";
    open = null;
    // Clearing a card that has gone could take down the one that replaced it.
    if (isUp && !gone) attempt(() => cards.cardOwner() === ASK_OWNER && cards.cardClear(ASK_OWNER));
    end(one, isUp && yes ? ticks : null);
    return true;
  }

  // ---- questions that are off the screen ------------------------------------------------------------------------------

  function oweAgentCard(one: Ask): void {
    one.stopTimer();
    voice.disarm();
    one.state = "owed";
    one.owedSince ??= clock.monotonic();
    one.stopTimer = clock.every(OWED_POLL_MS, () => showOwedAgentCard(one));
  }

  function showOwedAgentCard(one: Ask): void {
    if (open !== one || one.state !== "owed") return one.stopTimer();
    if (clock.monotonic() - (one.owedSince ?? 0) >= OWED_MS) {
      resolveAgentCardAsk(false);
      attempt(deps.sayCardLost);
      return;
    }
    const consent = neighbours.recordingConsent;
    if (attempt(() => consent?.put() || consent?.holds())) return;
    if (!attempt(() => cards.card(one.card))) return;
    one.stopTimer();
    one.state = "up";
    voice.armVoiceOnPaint(answersOf(one), one.words, () => {
      if (open !== one) return;
      one.owedSince = null;
      startTimeout(one);
    });
  }

  return {
    async askAgentCard(text, timeoutMs, labels) {
      const { approve = "Allow", deny = "Not now" } = labels ?? {};
      const words = { labels: { approve, deny }, verb: questionVerb(text) };
      const card = cardOf(text, approve, deny);
      return (await ask({ card, words, timeoutMs, cantShow: CANT_SHOW_STEP })) !== null;
    },
    async askForWords(text, timeoutMs) {
      let said: string | null = null;
      const hear = (words: string) => void (said = words);
      const deny = "Not now";
      const card = cardOf(text, null, deny);
      await ask({ card, words: { labels: { deny } }, timeoutMs, cantShow: CANT_SHOW_STEP, hear });
      return said;
    },
    answerInWords(words) {
      if (open?.state !== "up" || !open.hear) return false;
      open.hear(words);
      return resolveAgentCardAsk(false);
    },
    async askJobCard(text, timeoutMs = ASK_MS, labels = {}, toggles = PERMIT_BOXES) {
      const { approve = "Start", deny = "Not now" } = labels;
      const rows = cardRows(text);
      const boxes = toggles.map(({ id, label }) => ({ id, label, on: false }));
      const ticks = await ask({
        card: {
          ...cardOf(text || "Start this job?", approve, deny),
          ...(rows && { rows }),
          toggles: boxes,
        },
        words: { labels: { approve, deny } },
        timeoutMs: Math.max(JOB_ASK_MIN_MS, timeoutMs),
        cantShow: CANT_SHOW_JOB,
      });
      const permits = boxes
        .filter(({ id }) => id.startsWith(JOB_PERMIT_PREFIX) && ticks?.[id] === true)
        .map(({ id }) => id.slice(JOB_PERMIT_PREFIX.length));
      return { yes: ticks !== null, permits };
    },
    resolveAgentCardAsk,
    cardGone(why) {
      if (open?.state !== "up") return;
      if (why === "surface-lost" || why === "helper-exited") oweAgentCard(open);
      else resolveAgentCardAsk(false, { gone: true });
    },
    isOpen: () => open !== null,
  };
}

const PERMIT_BOXES = PERMITS.map((permit) => ({
  id: `${JOB_PERMIT_PREFIX}${permit}`,
  label: PERMIT_LABELS[permit],
  on: false,
}));

const answersOf = ({ card }: Request): string[] => (card.actions ?? []).map(({ id }) => id);

/** Without an `approve`, nothing on the card is a yes. */
function cardOf(text: string, approve: string | null, deny: string): CardWish {
  const [approveId, denyId] = ASK_ANSWERS;
  return {
    icon: "hand.raised.fill",
    text,
    owner: ASK_OWNER,
    timeoutMs: 0,
    actions: [
      ...(approve === null ? [] : [{ id: approveId, label: approve }]),
      { id: denyId, label: deny },
    ],
  };
}
