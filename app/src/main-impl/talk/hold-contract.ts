/**
 * NAME     hold-contract: push-to-talk, from the held keys to the settled words
 * PURPOSE  The routing takes over once the words are known: it contributes `routeTurn`.
 * SCOPE    Types only; the `hold` feature, implemented by `wire-hold.ts`.
 */
import type { RunHold } from "#main/moxel/routing/tasks/agent.ts";
import type { EndHandledTurn, RouteTurn } from "#main/moxel/talk/hold/heard-turn.ts";
import type { Parts } from "../core/parts.ts";

export interface Hold {
  readonly endHandledTurn: EndHandledTurn;
  /** True while a hold's microphone is open. */
  readonly isHolding: () => boolean;
  /** True from the end of a hold until its words are known. */
  readonly isTranscribing: () => boolean;
  readonly parts: Parts<HoldParts>;
}

export interface HoldParts {
  routeTurn: RouteTurn;
  /** Pauses a live computer-use run while the user speaks. The routing releases it once the words are no stop. */
  runHold?: RunHold;
  /** Stops the live runs if the words say so, although a newer turn has begun since. */
  hearLateStop: (words: string) => void;
  /** Ends a hands-free conversation. Returns whether there was one. */
  endConversation: () => boolean;
  /** A talk hold or a dictation has stopped the native capture, which a recording may need to start again. */
  nativeCaptureStopped: () => void;
}
