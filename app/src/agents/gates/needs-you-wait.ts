/**
 * NAME     needs-you-wait: stops a long job that is waiting for the user when a new request arrives
 * PURPOSE  A new request means that the user has moved on, so the waiting job stops silently.
 * SCOPE    Exports createNeedsYouWait. The app has one instance.
 * NOTES    The only gate with state. It never answers a card or starts a run.
 */
import { systemClock } from "#main/shared/clock.ts";
import type { Clock } from "#main/shared/clock.ts";

/** How long a new request waits for the stopped job to settle. */
export const SETTLE_MS = 3000;
/** A run that ends within this time is assumed to be the job just closed. */
export const QUIET_MS = 5000;

/** Card kinds during which the job sends no input. */
const WAIT_KINDS: ReadonlySet<string> = new Set(["needs-you", "pause", "open-app", "stuck"]);

export interface WaitingSession<Status = string> {
  readonly id: string;
  /** "computer" for a job. */
  readonly kind: string;
  readonly status: Status;
  /** Settles when the run has ended. */
  done(): Promise<unknown>;
}

export interface SessionRegistry<Status = string> {
  listSessions(): readonly WaitingSession<Status>[];
  canVeto(status: Status): boolean;
  vetoSession(id: string): boolean;
}

export interface NeedsYouWait {
  /** Tracks a job's card while it is shown. Returns the card's answer unchanged. */
  watch<T>(kind: string, asked: Promise<T>): Promise<T>;
  waiting(): boolean;
  /** True when the request closes the waiting card. A plain stop request is left to the normal stop path. */
  closesFor(words: string, isStopRequest?: (words: string) => boolean): boolean;
  /** True once the waiting job has stopped, false when there was none to stop. */
  close(): Promise<boolean>;
  /** For a run whose user has already said what to change: its end doesn't ask that. */
  quietNext(): void;
  /** Returns the line to say when a run ends. Empty, once, for the job just closed. */
  quietLine(line: string, stopLine: string): string;
  quietNotice(message: string | null | undefined, stopLine: string): string;
  /** True when the ended run's task may be kept for a follow-up answer. */
  keepsNote(): boolean;
}

export function createNeedsYouWait<Status>({
  sessions,
  clock = systemClock,
  settleMs = SETTLE_MS,
}: {
  sessions?: SessionRegistry<Status> | null;
  clock?: Clock;
  settleMs?: number;
}): NeedsYouWait {
  let waiting: symbol | null = null;
  let closing: Promise<boolean> | null = null;
  let closedAt = Number.NEGATIVE_INFINITY;
  const owed = new Set<"line" | "notice" | "note">();

  const isOwed = (part: "line" | "notice" | "note"): boolean =>
    owed.has(part) && clock.monotonic() - closedAt <= QUIET_MS;

  async function settled(stopped: readonly WaitingSession<Status>[]): Promise<boolean> {
    let cancel = (): void => {};
    const bound = new Promise<void>((pass) => {
      cancel = clock.after(Number.isFinite(settleMs) ? settleMs : SETTLE_MS, pass);
    });
    await Promise.race([Promise.allSettled(stopped.map(async (one) => one.done())), bound]);
    cancel();
    closing = null;
    return true;
  }

  return {
    watch(kind, asked) {
      if (!WAIT_KINDS.has(kind)) return asked;
      const token = Symbol(kind);
      waiting = token;
      return asked.finally(() => {
        if (waiting === token) waiting = null;
      });
    },
    waiting: () => waiting !== null,
    closesFor: (words, isStopRequest) => waiting !== null && isStopRequest?.(words) !== true,
    close() {
      if (closing) return closing;
      if (waiting === null || !sessions) return Promise.resolve(false);
      const live = sessions
        .listSessions()
        .filter(({ kind, status }) => kind === "computer" && sessions.canVeto(status));
      if (live.length === 0) return Promise.resolve(false);
      closedAt = clock.monotonic();
      for (const part of ["line", "notice", "note"] as const) owed.add(part);
      for (const { id } of live) sessions.vetoSession(id);
      closing = settled(live);
      return closing;
    },
    quietNext() {
      closedAt = clock.monotonic();
      owed.add("line").add("notice").delete("note");
    },
    quietLine(line, stopLine) {
      if (line !== stopLine || !isOwed("line")) return line;
      owed.delete("line");
      return "";
    },
    quietNotice(message, stopLine) {
      const text = message ?? "";
      if (!text.startsWith(stopLine) || !isOwed("notice")) return text;
      owed.delete("notice");
      return "";
    },
    keepsNote() {
      if (!isOwed("note")) return true;
      owed.delete("note");
      return false;
    },
  };
}
