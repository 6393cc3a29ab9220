/**
 * NAME     contract: decides where the words of a turn go
 * PURPOSE  A feature that takes turns adds a step, or supplies its interface, without editing routing.
 * SCOPE    Types only; the `routing` feature.
 */
import type { Neighbours } from "#main/moxel/routing/neighbours.ts";
import type { WordRules } from "#main/moxel/routing/steps/classify.ts";
import type { Steps } from "#main/moxel/routing/turn/routed-turn.ts";
import type { TurnOffersDeps } from "#main/moxel/routing/turn/turn-offers.ts";
import type { HeardTurn } from "#main/moxel/talk/hold/heard-turn.ts";
import type { Parts } from "../core/parts.ts";

export interface Routing {
  readonly rules: WordRules;
  readonly routeTurn: (heard: HeardTurn) => Promise<void>;
  /** By the names in STEP_ORDER. A contributed `task` or `video` step replaces the one that declines. */
  readonly steps: Parts<Steps>;
  /** The system's default apps, for reading which app a request names. */
  readonly defaultApps: () => DefaultApps;
  readonly parts: Parts<RoutingParts>;
}

export interface DefaultApps {
  defaultBrowser: string | null;
  defaultMail: string | null;
}

export interface RoutingParts extends Neighbours, Pick<TurnOffersDeps, "stopRuns" | "changeRun"> {
  /** Work other than the notes that "wrap it up" could mean. */
  otherWorkUnderWay: () => boolean;
  /** Tells the user that video editing is switched off. By default, in a notice. */
  tellVideoOff: (line: string) => unknown;
}
