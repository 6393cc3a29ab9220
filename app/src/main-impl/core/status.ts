/**
 * NAME     status: what the app is doing right now
 * PURPOSE  Any feature can ask about another's activity without depending on it.
 * SCOPE    `core.status` and `core.busy`. The feature that knows an answer contributes it.
 * NOTES    Queries only. Commands belong in the contract of the feature that carries them out.
 */
import type { PushChannel } from "#bridge/channels.ts";
import type { State } from "../state.ts";
import { createParts, type Parts } from "./parts.ts";

export interface Status {
  /** The input helper runs and reports every click, so a card can be answered. */
  inputTapAlive: () => boolean;
  /** An area can be selected on an overlay, so a press there is no click on a card. */
  selectionHolds: () => boolean;
  /** A reply would be audible: there is a voice, the speakers are on, and no call is being recorded. */
  ttsWillSpeak: () => boolean;
  /** A line of a lesson is still waiting to be spoken. */
  narrationPending: () => boolean;
  dictating: () => boolean;
  /** When the talk chord was last pressed, on the monotonic clock; 0 if never. */
  talkHeldAt: () => number;
  /** The user has lately begun to type in the main window's question box, and has not sent it yet. */
  typingInWindow: () => boolean;
  /** The Notetaker is recording a call. */
  inMeeting: () => boolean;
  /** Another app is using the microphone. False while that is not watched. */
  othersOnMicrophone: () => boolean;
  /** This run can edit videos. */
  videoEditing: () => boolean;
  /** A macOS development run shows native panels and no page windows. */
  nativeOnlyActive: () => boolean;
  /** True for a push that the hidden page does not receive in native-only mode. */
  nativeOnlyDrops: (channel: PushChannel) => boolean;
  /** The native surfaces that these settings lack. Native-only mode needs the list to be empty. */
  nativeOnlyMissingPrerequisites: (prospective: object) => readonly string[];
}

/** Kinds of work that a restart would interrupt. */
export type BusyReason = "notes" | "export" | "task" | "edit" | "answer" | "dictation";
export type Busy = Record<BusyReason, () => boolean>;

const no = (): boolean => false;

export function createStatus(): Parts<Status> {
  return createParts<Status>("status", {
    inputTapAlive: no,
    selectionHolds: no,
    ttsWillSpeak: no,
    narrationPending: no,
    dictating: no,
    talkHeldAt: () => 0,
    typingInWindow: no,
    inMeeting: no,
    othersOnMicrophone: no,
    videoEditing: no,
    nativeOnlyActive: no,
    nativeOnlyDrops: no,
    nativeOnlyMissingPrerequisites: () => ["native surfaces"],
  });
}

export function createBusy(state: Pick<State, "busy">): Parts<Busy> {
  const answer = () => state.busy;
  return createParts<Busy>("busy", {
    notes: no,
    export: no,
    task: no,
    edit: no,
    answer,
    dictation: no,
  });
}
