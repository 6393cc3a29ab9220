/**
 * NAME     notes: starts and stops the Notetaker by voice
 * PURPOSE  "Take notes" is a command, not a question for the model or a task for the agent.
 * SCOPE    notesStep
 */
import { ROUTING_LINES } from "../lines.ts";
import type { Neighbours } from "../neighbours.ts";
import { notesCommand, notesStopWhileRecording } from "../talk-intent/index.ts";
import type { Step } from "../turn/routed-turn.ts";

const ENDS_CALL_RE = /\b(?:end|close|finish) (?:the|this|my|our) (?:[a-z]+ )?(?:call|meeting)\b/i;

export function notesStep(deps: {
  neighbours: Pick<Neighbours, "notetaker">;
  /** While other work runs, "wrap it up" may mean that work. */
  otherWorkUnderWay: () => boolean;
  say: (line: string) => void;
}): Step {
  return ({ question: { words } }) => {
    const { notetaker } = deps.neighbours;
    const isWindUp =
      notetaker?.isRecording() &&
      notesStopWhileRecording(words, { otherWork: deps.otherWorkUnderWay() });
    const command = isWindUp ? "stop" : notesCommand(words);
    if (!command) return null;
    if (notetaker) notetaker.notesByVoice(command);
    else deps.say(ROUTING_LINES.noNotes);
    // The notes end with the call, which the turn goes on to leave.
    if (notetaker && command === "stop" && ENDS_CALL_RE.test(words)) return null;
    return { route: "notes", reason: notetaker ? command : "unavailable" };
  };
}
