/**
 * NAME     heard-turn: what the release of a talk hold hands to the routing
 * PURPOSE  The hold knows nothing of lanes, and the routing nothing of microphones.
 * SCOPE    Types only. chord-release.ts makes the record.
 */
import type { Question } from "#main/moxel/question/question.ts";

/**
 * A settled hold that is still the current turn. By now the microphone is closed, a bad hearing has been reported, the
 * words are in the main window, `armTurn` has run and the status band shows "thinking".
 */
export interface HeardTurn {
  /** Without words after a tap, silence or a failure: forgo a waiting question, and the hold then ends the turn. */
  readonly question: Question;
  /** Part of what was said is missing from the words, and may have changed their meaning. */
  readonly isIncomplete: boolean;
  /** True once a newer turn has begun. Check it after every await, and then do nothing more. */
  readonly isStale: () => boolean;
  /** When the hold began and when the keys came up, in ms since 1970. */
  readonly heldSince: number;
  readonly releasedAt: number;
  /** How long the keys were down. */
  readonly durationMs: number;
  /** The id of the app that was in front when the keys came up. Null if it is not known. */
  readonly overApp: string | null;
  /** The turn's id in the staging turn log. */
  readonly logTurn: string | null;
}

/** Offers the words, classifies them and commits the turn. If it rejects, the hold reports that and ends the turn. */
export type RouteTurn = (heard: HeardTurn) => Promise<unknown>;

/** Ends a turn that the engine does not answer: marks its route, idles the band, drops its screenshots and pin. */
export type EndHandledTurn = (route?: string, reason?: string) => void;
