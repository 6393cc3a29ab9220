/**
 * NAME     limits: how long the Operator waits, how often it tries, and what it says at the end
 */
export const LIMITS = {
  /** For a tap on the card. */
  offerMs: 10 * 60_000,
  /** For the steps, from their start. */
  runMs: 5 * 60_000,
  pollMs: 500,
  /** For the window's word that the steps have ended. */
  reportMs: 3000,
  /** Between two checks of a step that isn't proven yet. */
  recheckMs: 5000,
  /** Checks that may fail before the Operator gives up. */
  strikes: 3,
  /** Offers for one need. */
  offers: 3,
  /** For a movie to be written. */
  renderMs: 60 * 60_000,
  /** For its file to appear, beside twice the movie's length. */
  appearMs: 10 * 60_000,
  movieReadMs: 2000,
} as const;
export type Limits = { readonly [Name in keyof typeof LIMITS]: number };

export type OfferStatus = "ok" | "declined" | "failed" | "blocked" | "timeout" | "stopped";

/** How a session's own state ends an offer. Any other state is no end. */
export const SESSION_END: ReadonlyMap<unknown, OfferStatus> = new Map([
  ["done", "ok"],
  ["failed", "failed"],
  ["vetoed", "stopped"],
]);

/** How a card that never started anything ends an offer. Any other end is a failure. */
export const NOT_RUN: ReadonlyMap<unknown, OfferStatus> = new Map([
  ["declined", "declined"],
  ["stopped", "stopped"],
  ["withdrawn", "stopped"],
]);

/** Used for Final Cut Pro only. */
export const LINES = {
  agentOff: "Exporting needs Agent Mode. I'll walk you through it instead.",
  blocked: "I can't do that step in Final Cut from here, so I'll show you how.",
  escalated: "I couldn't confirm that step worked, so I've stopped. Here's what I saw.",
  declined: "Okay, I won't touch Final Cut.",
  stopped: "Stopped. Nothing else will change in Final Cut.",
  verified: "Done, and checked.",
} as const;
