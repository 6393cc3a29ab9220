/**
 * NAME     walkthrough: applies a turn's words to the walkthrough that is under way
 * PURPOSE  "Stop" ends it and "go back" steers it. Any other question is answered knowing how far the user got.
 * SCOPE    walkthroughStep
 */
import { parseCommand } from "#main/dictation/dictation-commands.ts";
import { isStopRequest } from "#main/moxel/gates/after-stop/stop-words.ts";
import { normalize } from "../talk-intent/index.ts";
import type { RoutedTurn, Step } from "../turn/routed-turn.ts";

const COMMANDS = ["next", "skip", "back", "undo", "repeat", "stop"] as const;

export interface WalkthroughDeps {
  /** Returns true if a guided session took the command. */
  steerSession: (how: (typeof COMMANDS)[number]) => boolean;
  /** Returns true if the words stopped the steps of an answer. */
  walkStopTurn: (words: string) => boolean;
  /** The steps of an answer, while they are live. */
  liveWalk: () => RoutedTurn["walk"] | null;
}

export function walkthroughStep(deps: WalkthroughDeps): Step {
  return (turn) => {
    const { transcript } = turn;
    const action = isStopRequest(transcript)
      ? "wt-stop"
      : parseCommand(normalize(transcript).text)?.action;
    const command = COMMANDS.find((how) => action === `wt-${how}`);
    if (command && deps.steerSession(command)) return { route: "walk", reason: command };
    if (deps.walkStopTurn(transcript)) return { route: "walk", reason: "stop" };
    // Read now, because the acknowledgement's scene replaces the walkthrough's.
    const walk = deps.liveWalk();
    if (walk) turn.walk = walk;
    return null;
  };
}
