/**
 * NAME     lane-transition: the state table of an edit
 * PURPOSE  Work is paid for only by a yes to exactly the price that was shown, whatever arrives late.
 * SCOPE    transition, isLive and isBeingMade. The lane steps its runs through this table alone.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";

/**
 * The one source of state names: RunState is derived from it, transition checks a given state
 * against it, and LIVE is filtered from it.
 */
export const RUN_STATES = [
  "idle",
  "intake",
  "analysing",
  "planned",
  "awaiting-approval",
  "revising",
  "reading",
  "awaiting-price",
  "awaiting-storyboard",
  "running",
  "asking",
  "verifying",
  "budget",
  "awaiting-broll",
  "delivering",
  "waiting-for-you",
  "importing",
  "awaiting-operator",
  "rendering",
  "qc",
  "stopping",
  "interrupted",
  "stopped",
  "failed",
  "blocked",
  "delivered",
  "delivered-with-gaps",
] as const;
export type RunState = (typeof RUN_STATES)[number];

/**
 * LIVE is whatever is not listed here, so a new state counts as live until it is added.
 */
const NOT_LIVE: readonly RunState[] = [
  "idle",
  "stopped",
  "failed",
  "blocked",
  "delivered",
  "delivered-with-gaps",
];
const LIVE: ReadonlySet<string> = new Set(RUN_STATES.filter((state) => !NOT_LIVE.includes(state)));

/** Before the first yes of an edit or of a change to one. */
const BEFORE_YES: readonly RunState[] = [
  "intake",
  "analysing",
  "planned",
  "awaiting-approval",
  "revising",
];
/**
 * States where a film waits for a yes. A decline or a stop ends it, while an interrupt parks it as
 * interrupted.
 */
const FILM_GATES: readonly RunState[] = ["awaiting-price", "awaiting-storyboard"];
/**
 * A stop here leads to stopping, not to stopped; the later stopped event completes it. An
 * interrupt in that time also ends in stopped.
 */
const JOB_RUNS: readonly RunState[] = ["running", "asking", "budget", "verifying"];
/**
 * Stop and interrupt treat these like the states of a running job, but fail has no row for them.
 */
const DELIVERY: readonly RunState[] = [
  "delivering",
  "waiting-for-you",
  "importing",
  "awaiting-operator",
  "rendering",
  "qc",
];
/**
 * Leaves out awaiting-broll and stopping, which are live but not being made.
 */
const BEING_MADE: ReadonlySet<unknown> = new Set([...JOB_RUNS, ...DELIVERY]);
/**
 * No longer live, yet import-later and export-later lead from here back to importing and
 * delivering.
 */
const DONE: readonly RunState[] = ["delivered", "delivered-with-gaps"];

/** What a yes is held against. */
export interface RunGuard {
  plan?: { hash: string | null; credits: number | null } | null;
  /** A film's price or storyboard. */
  gate?: { hash: string | null; credits: number | null } | null;
  /**
   * Hash of the set that a broll-answer has to name.
   */
  brollHash?: string | null;
  /** What was paid for can go on. */
  isKept?: boolean;
}

export type Transition = { ok: true; to: RunState } | { ok: false; why: string };

/**
 * For a target that depends on more than the current state. It gives the next state, or a reason
 * that transition passes on as the refusal.
 */
type Decide = (
  event: UnknownRecord,
  guard: RunGuard,
  state: RunState,
) => RunState | { why: string };
type Row = readonly [from: readonly RunState[], to: RunState | Decide];

/**
 * The phase in a resume event picks the state to go on in; a phase that is not listed is refused.
 */
const RESUMED: ReadonlyMap<unknown, RunState> = new Map([
  ["run", "running"],
  ["deliver", "delivering"],
  ["read", "reading"],
]);

/**
 * Maps an event name to its rows, and the first row whose list holds the current state decides. A
 * state should thus stand in one row per event, or the later row is never reached. An interrupted
 * edit can resume at once, while a failed or stopped one needs isKept as well. finish gives
 * delivered only when gaps is exactly 0 and unverified is 0 or absent, so a missing gaps count
 * ends as delivered-with-gaps.
 */
const ROWS: ReadonlyMap<string, readonly Row[]> = new Map<string, readonly Row[]>([
  ["request", [[["idle"], "intake"]]],
  ["located", [[["intake"], "analysing"]]],
  ["analysed", [[["analysing"], "planned"]]],
  ["card-shown", [[["planned"], "awaiting-approval"]]],
  // A change to a delivered edit is read before its card.
  ["revise", [[["idle"], "revising"]]],
  ["revised", [[["revising"], "planned"]]],
  [
    "approve",
    [
      [["awaiting-approval"], (event, { plan }) => paidBy(event, plan)],
      [
        FILM_GATES,
        (event, { gate }) => (isUnheard(event) ? { why: "not-heard" } : paidBy(event, gate)),
      ],
    ],
  ],
  ["decline", [[["awaiting-approval", ...FILM_GATES], "stopped"]]],
  ["ask", [[["running"], "asking"]]],
  ["asked", [[["asking"], "running"]]],
  ["verify", [[["running"], "verifying"]]],
  ["verified", [[["verifying"], "running"]]],
  ["budget-ask", [[["running"], "budget"]]],
  ["budget-yes", [[["budget"], (event) => (isYes(event) ? "running" : { why: "not-approved" })]]],
  ["budget-no", [[["budget"], "stopped"]]],
  ["job-done", [[["running"], "delivering"]]],
  [
    "fail",
    [
      [
        [
          "intake",
          "analysing",
          "awaiting-approval",
          "revising",
          "reading",
          ...FILM_GATES,
          ...JOB_RUNS,
        ],
        "failed",
      ],
    ],
  ],
  ["block", [[["intake", "analysing", "reading"], "blocked"]]],
  [
    "stop",
    [
      [[...BEFORE_YES, ...FILM_GATES, "interrupted"], "stopped"],
      [[...JOB_RUNS, ...DELIVERY], "stopping"],
      [["reading", "awaiting-broll"], "interrupted"],
    ],
  ],
  ["stopped", [[["stopping", ...JOB_RUNS], "stopped"]]],
  [
    "interrupt",
    [
      // Carrying on brings a film's card back; its runner has forgotten the price.
      [[...JOB_RUNS, ...DELIVERY, "awaiting-broll", "reading", ...FILM_GATES], "interrupted"],
      // The clips of a film are read, and its job is not planned yet.
      [["analysing"], ({ isRead }) => (isRead === true ? "interrupted" : "stopped")],
      [[...BEFORE_YES, "stopping"], "stopped"],
    ],
  ],
  [
    "resume",
    [
      [["interrupted"], ({ phase }) => RESUMED.get(phase) ?? { why: "unknown-phase" }],
      [
        ["failed", "stopped"],
        ({ phase }, { isKept }) =>
          isKept ? (RESUMED.get(phase) ?? { why: "unknown-phase" }) : { why: "not-resumable" },
      ],
    ],
  ],
  ["import-ask", [[["delivering"], "waiting-for-you"]]],
  [
    "import-yes",
    [
      [["waiting-for-you"], "importing"],
      [["delivering"], ({ via }) => (via === "setting" ? "importing" : { why: "not-asked" })],
    ],
  ],
  ["import-no", [[["waiting-for-you"], "delivering"]]],
  ["import-later", [[DONE, "importing"]]],
  ["export-later", [[DONE, "delivering"]]],
  ["import-result", [[["importing"], "delivering"]]],
  ["operate", [[["delivering"], "awaiting-operator"]]],
  ["operated", [[["awaiting-operator"], "rendering"]]],
  ["operate-no", [[["awaiting-operator"], "delivering"]]],
  ["rendered", [[["rendering"], "qc"]]],
  ["qc-done", [[["qc"], "delivering"]]],
  [
    "finish",
    [
      [
        ["delivering"],
        ({ gaps, unverified }) => (gaps === 0 && !unverified ? "delivered" : "delivered-with-gaps"),
      ],
    ],
  ],
  ["read-start", [[["intake"], "reading"]]],
  ["read", [[["reading"], "analysing"]]],
  ["organise", [[["analysing"], "running"]]],
  ["index", [[["analysing"], "running"]]],
  ["price-shown", [[["running"], "awaiting-price"]]],
  ["board-shown", [[["running", "awaiting-storyboard"], "awaiting-storyboard"]]],
  ["sort-only", [[["awaiting-price"], "running"]]],
  ["broll-shown", [[["running", "awaiting-broll"], "awaiting-broll"]]],
  ["broll-answer", [[["awaiting-broll"], brollAnswered]]],
]);

/**
 * Taken from the keys of the table, so a new event appears here by itself.
 */
export const RUN_EVENTS: readonly string[] = [...ROWS.keys()];

/** True while the edit can still go on, also when it is parked. */
export function isLive(state: unknown): boolean {
  return typeof state === "string" && LIVE.has(state);
}

/** After the yes: the edit is being made or delivered. */
export function isBeingMade(state: unknown): boolean {
  return BEING_MADE.has(state);
}

/**
 * Changes nothing itself: the caller keeps the state and must take over the returned one. Bad
 * input gives a refusal and not an exception, and without a guard a yes to a price fails.
 */
export function transition(state: unknown, given: unknown, guard: RunGuard = {}): Transition {
  const event = isRecord(given) ? given : {};
  const { type } = event;
  const rows = typeof type === "string" ? ROWS.get(type) : undefined;
  // Finding the name in the list also narrows the unknown value to a RunState.
  const from = RUN_STATES.find((known) => known === state);
  // The event is judged first, so when both are unknown the answer is unknown-event.
  if (!rows || !from) return { ok: false, why: rows ? "unknown-state" : "unknown-event" };
  // With no matching row the empty array leaves the target undefined, and the refusal below names
  // the current state.
  const [, to] = rows.find(([states]) => states.includes(from)) ?? [];
  if (!to) return { ok: false, why: `not-while-${from}` };
  // A fixed target is taken as it is; a function is asked with the event and the guard.
  const decided = typeof to === "string" ? to : to(event, guard, from);
  return typeof decided === "string" ? { ok: true, to: decided } : { ok: false, why: decided.why };
}

/**
 * A typed yes or one by a setting does not count. The setting has its own check in import-yes.
 */
const isYes = ({ via }: UnknownRecord): boolean => via === "click" || via === "voice";
/** A spoken yes counts only once the question was heard in full. */
const isUnheard = ({ via, heard }: UnknownRecord): boolean => via === "voice" && heard !== true;

/**
 * The yes must name the same hash and the same credits as the price on record. For a plan with
 * hash a and 12 credits, another hash gives other-plan, and hash a with 11 credits gives
 * other-price.
 */
function paidBy(event: UnknownRecord, price: RunGuard["plan"]): RunState | { why: string } {
  if (!isYes(event)) return { why: "not-approved" };
  // A missing price or hash is refused before the comparison, so two absent hashes can't count as
  // a match.
  if (!price?.hash || event["plan_hash"] !== price.hash) return { why: "other-plan" };
  // A price of 0 credits is valid and can be matched, while null means there is no price to agree
  // to. The comparison is strict, so "12" is not 12.
  return price.credits !== null && event["credits"] === price.credits
    ? "running"
    : { why: "other-price" };
}

/**
 * Like paidBy but without credits: the answer is held against the hash of the set alone, and a
 * voice answer must have been heard.
 */
function brollAnswered(event: UnknownRecord, { brollHash }: RunGuard): RunState | { why: string } {
  if (!isYes(event)) return { why: "not-approved" };
  if (isUnheard(event)) return { why: "not-heard" };
  // With no hash in the guard each answer is refused as other-set.
  return brollHash && event["set_hash"] === brollHash ? "running" : { why: "other-set" };
}
