/**
 * NAME     operator-bridge: shows the steps that an edit needs inside an editor, and runs them once approved
 * PURPOSE  Nothing starts before the user's own answer on the card, and one offer drives the input at a time.
 * SCOPE    VideoOperatorBridge. Pure: the card, the run and the reports are handed in.
 * NOTES    The main process judges how the steps went. What is reported here decides nothing.
 */
import { attempt } from "../../common/attempt.ts";
import { isRecord } from "../../common/records.ts";
import { ID_RE, type Offer, type OfferedStep, readOffer } from "./read-offer.ts";

export const OUTCOMES = [
  "done",
  "failed",
  "stopped",
  "still-running",
  "plan-changed",
  "not-ready",
  "declined",
  "dismissed",
  "withdrawn",
  "superseded",
  "busy",
  "refused",
  "unknown",
] as const;
export type Outcome = (typeof OUTCOMES)[number];
export type Via = "card" | "notch";

export interface ReviewCard {
  task: string;
  plan: readonly OfferedStep[];
  offerId: string;
  onApprove: (via?: Via) => void;
  onCancel: (why?: "replaced") => void;
}
export interface EndReport {
  offerId: string;
  sessionId: string | null;
  outcome: Outcome;
  reason?: string;
  via?: Via;
}
export interface BridgeDeps {
  /** Rejects when the card can't be shown. */
  showReview: (card: ReviewCard) => Promise<unknown>;
  /** Brings the editor to the front. */
  before: (offer: { offerId: string }) => Promise<unknown>;
  runApprovedPlan: (
    task: string,
    plan: readonly OfferedStep[],
    options: { onSession: (session: unknown) => void },
  ) => Promise<unknown>;
  execVeto: (sessionId: string) => unknown;
  started: (report: { offerId: string; sessionId: string; via: Via }) => unknown;
  ended: (report: EndReport) => unknown;
  /** Takes the card down where no running plan will take its place. */
  closeReview: (offerId: string) => unknown;
}

interface Entry extends Offer {
  state: "offered" | "preparing" | "running" | "ended";
  sessionId: string | null;
  stopAsked: boolean;
  via: Via | null;
}

const SEEN_MAX = 64;
const TOKEN_RE = /^[a-z\d][\w-]{0,63}$/i;

type Answer = { ok: true; [more: string]: unknown } | { ok: false; reason: string };

const reasonOf = (answer: unknown): string | null => {
  const reason = isRecord(answer) ? answer["reason"] : null;
  return typeof reason === "string" && TOKEN_RE.test(reason) ? reason.toLowerCase() : null;
};

export class VideoOperatorBridge {
  readonly #deps: BridgeDeps;
  readonly #seen: string[] = [];
  #current: Entry | null = null;

  constructor(deps: BridgeDeps) {
    this.#deps = deps;
  }

  async offer(message: unknown): Promise<Answer> {
    const offer = readOffer(message);
    const offerId = isRecord(message) ? message["offerId"] : null;
    if (!offer) {
      const isNew = typeof offerId === "string" && ID_RE.test(offerId) && this.#isNew(offerId);
      if (isNew)
        this.#report({ offerId, sessionId: null, outcome: "refused", reason: "malformed-offer" });
      return { ok: false, reason: "malformed" };
    }
    if (!this.#isNew(offer.offerId)) return { ok: false, reason: "duplicate" };
    const before = this.#current;
    if (before && before.state !== "offered") {
      this.#report({ offerId: offer.offerId, sessionId: null, outcome: "busy" });
      return { ok: false, reason: "busy" };
    }
    if (before) this.#finish(before, "superseded");
    const entry: Entry = {
      ...offer,
      state: "offered",
      sessionId: null,
      stopAsked: false,
      via: null,
    };
    this.#current = entry;
    try {
      await this.#deps.showReview({
        task: entry.task,
        plan: structuredClone(entry.plan),
        offerId: entry.offerId,
        onApprove: (via) => void this.#approve(entry, via),
        onCancel: (why) => {
          if (this.#isOffered(entry)) {
            this.#finish(entry, why === "replaced" ? "dismissed" : "declined");
          }
        },
      });
    } catch {
      if (this.#isOffered(entry)) this.#finishUnrun(entry, "refused", "no-card");
      return { ok: false, reason: "no-card" };
    }
    return { ok: true, offerId: entry.offerId };
  }

  /** Stops the current offer, or the named one. */
  stop(message?: unknown): Answer {
    const offerId = isRecord(message) ? message["offerId"] : undefined;
    const isMalformed =
      (message !== undefined && !isRecord(message)) ||
      (offerId !== undefined && !(typeof offerId === "string" && ID_RE.test(offerId)));
    if (isMalformed) return { ok: false, reason: "malformed" };
    const entry = this.#current;
    if (!entry || (offerId !== undefined && offerId !== entry.offerId)) {
      return { ok: false, reason: "no-offer" };
    }
    if (entry.state === "offered") {
      this.#finishUnrun(entry, "withdrawn");
      return { ok: true, withdrawn: true };
    }
    entry.stopAsked = true;
    if (entry.state === "preparing") {
      this.#finishUnrun(entry, "stopped"); // the editor may never come forward
      return { ok: true, stopped: true };
    }
    const { sessionId } = entry;
    if (!sessionId) return { ok: true, pending: true };
    attempt(() => this.#deps.execVeto(sessionId));
    return { ok: true, vetoed: true };
  }

  current(): Pick<Entry, "offerId" | "state" | "sessionId"> | null {
    const entry = this.#current;
    return entry && { offerId: entry.offerId, state: entry.state, sessionId: entry.sessionId };
  }

  #isNew(offerId: string): boolean {
    if (this.#seen.includes(offerId)) return false;
    this.#seen.push(offerId);
    if (this.#seen.length > SEEN_MAX) this.#seen.shift();
    return true;
  }

  #isOffered(entry: Entry): boolean {
    return this.#current === entry && entry.state === "offered";
  }

  async #approve(entry: Entry, via?: Via): Promise<void> {
    if (!this.#isOffered(entry)) return;
    entry.state = "preparing";
    entry.via = via === "notch" ? "notch" : "card";
    const { offerId, task, plan } = entry;
    const failed = { ok: false, reason: "error" };
    const ready = await this.#deps.before({ offerId }).catch(() => failed);
    if (this.#current !== entry) return; // stopped meanwhile
    if (!isRecord(ready) || ready["ok"] !== true) {
      return this.#finishUnrun(entry, "not-ready", reasonOf(ready) ?? "not-ready");
    }
    entry.state = "running";
    const onSession = (session: unknown) => this.#takeSession(entry, session);
    const result = await this.#deps
      .runApprovedPlan(task, structuredClone(plan), { onSession })
      .catch(() => failed);
    if (isRecord(result)) onSession(result["session"]);
    this.#finish(entry, ...outcomeOf(entry, result));
  }

  #takeSession(entry: Entry, given: unknown): void {
    const id = isRecord(given) ? given["id"] : given;
    const isNumber = typeof id === "number" && Number.isInteger(id) && id >= 0;
    const sessionId = isNumber ? String(id) : typeof id === "string" && ID_RE.test(id) ? id : null;
    if (!sessionId || entry.state !== "running" || entry.sessionId) return;
    entry.sessionId = sessionId;
    const { offerId, via } = entry;
    attempt(() => this.#deps.started({ offerId, sessionId, via: via ?? "card" }));
    if (entry.stopAsked) attempt(() => this.#deps.execVeto(sessionId));
  }

  #finishUnrun(entry: Entry, outcome: Outcome, reason?: string): void {
    attempt(() => this.#deps.closeReview(entry.offerId));
    this.#finish(entry, outcome, reason);
  }

  #finish(entry: Entry, outcome: Outcome, reason?: string): void {
    if (entry.state === "ended") return;
    entry.state = "ended";
    if (this.#current === entry) this.#current = null;
    const { offerId, sessionId, via } = entry;
    this.#report({ offerId, sessionId, outcome, ...(reason && { reason }), ...(via && { via }) });
  }

  #report(report: EndReport): void {
    attempt(() => this.#deps.ended(report));
  }
}

function outcomeOf(entry: Entry, result: unknown): [Outcome, string?] {
  if (!isRecord(result)) return [entry.stopAsked ? "stopped" : "unknown"];
  if (result["ok"] === true) return ["done"];
  const reason = reasonOf(result);
  if (reason === "still-running") return ["still-running"];
  if (reason === "stopped" || entry.stopAsked) return ["stopped"];
  if (reason === "plan-changed" || reason === "needs-approval") return ["plan-changed", reason];
  return ["failed", reason ?? "error"];
}
