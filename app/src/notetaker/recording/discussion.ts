/**
 * NAME     discussion: one stretch of note-taking, and everything that belongs to it alone
 * PURPOSE  What an earlier recording still has in flight can never reach a later discussion.
 * SCOPE    Discussion; createDiscussions, which knows the current one and opens the next.
 */
import type {
  AutoEndReason,
  SavedSession,
  SpeakerSuggestion,
  TranscriptTurn,
} from "#bridge/types/notes.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createAskLimit } from "../gates/ask-limit.ts";
import {
  type PendingResume,
  pendingResume,
  resumeAskLive,
  resumeHolds,
  resumeLive,
  startKind,
} from "../gates/discussion-start.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { SpeakerRenames } from "../speaker-renames.ts";
import { readTurn, Transcript } from "../transcript.ts";

export class Discussion {
  /** The id of its record. Empty for a blank one, which has no record. */
  readonly id: string;
  /** 0 for one that was not recorded in this run. */
  readonly startedAt: number;
  readonly transcript = new Transcript();
  readonly renames = new SpeakerRenames();
  /** The names from the call's window under which the page shows turns. They are not stored. */
  readonly screenNames = new WeakMap<TranscriptTurn, string>();
  /** What the user calls the people whom the call's window names. */
  readonly screenRenames = new SpeakerRenames();
  /** Limits the questions about it. */
  readonly questions = createAskLimit();
  /** The names of the people invited to the meeting. */
  invited: readonly string[] = [];
  /** What the model has written of it and the record does not hold yet. */
  summary: { notes: string; speakers: readonly SpeakerSuggestion[] } | null = null;
  /** Suggested names that the user did not want. */
  readonly dismissed: SpeakerSuggestion[] = [];
  /** The live cues' last digest of the meeting, kept when they stop. */
  digest = "";

  constructor(startedAt: number, id = "") {
    this.startedAt = startedAt;
    this.id = id;
  }

  /**
   * Gives a speaker of the far side a new name, also for later turns. `shown`: only the one whom the call's window names so.
   * Returns whether any turn has changed.
   */
  rename(from: string, to: string, shown = ""): boolean {
    if (!SpeakerRename.canRename(from, to)) return false;
    const { screenNames, screenRenames, renames } = this;
    const theirs = this.transcript.turns.filter(
      (turn) =>
        turn.channel !== "you" &&
        turn.speaker === from &&
        (shown === "" || screenNames.get(turn) === shown),
    );
    const name = SpeakerRename.cleanName(to);
    for (const turn of theirs) turn.speaker = name;
    if (theirs.length > 0 && shown) screenRenames.record(shown, name);
    else if (theirs.length > 0) renames.record(from, name);
    return theirs.length > 0;
  }

  hasDismissed({ label, name }: SpeakerSuggestion): boolean {
    const isIt = (other: SpeakerSuggestion) =>
      other.label === label && other.name.toLowerCase() === name.toLowerCase();
    return this.dismissed.some(isIt);
  }

  /** Drops what was said. */
  clear(): void {
    this.transcript.clear();
    this.renames.clear();
    this.screenRenames.clear();
    this.questions.reset();
    this.summary = null;
    this.invited = [];
    this.digest = "";
  }
}

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  /** Returns the id for the record of a discussion that begins now. */
  newId: (createdAt: string) => string;
  send: Send;
  /** The apps that use the microphone now. */
  micKeys: () => readonly string[];
  ntInvitedNames: (startedAt: number) => readonly string[];
}

export interface Discussions {
  readonly current: () => Discussion;
  /** Opens the discussion of a new recording. Returns false if it continues the previous one. */
  readonly ntOpenDiscussion: () => boolean;
  /** A start was refused, so the discussion before it is the current one again. */
  readonly reopen: (earlier: Discussion) => void;
  /** One that was opened in this run. Its last words and its summary may still arrive. */
  readonly byId: (id: string) => Discussion | undefined;
  /** Makes a saved discussion the current one, or a blank one for null. */
  readonly show: (record: Pick<SavedSession, "id" | "transcript"> | null) => void;
  /** Another account is signed in: drops what was said in all of them. */
  readonly forget: () => void;
  /** Reads the calendar again while no name is known. */
  readonly invitedTo: (discussion: Discussion) => readonly string[];
  /** The user asked, at `at`, for the next start to continue the discussion. */
  readonly markResumeAsked: (at: number) => void;
  /** The Notetaker ended a recording. Returns how long the next start may continue it, in ms. */
  readonly ntSetResume: (reason: AutoEndReason, call: string | null) => number;
  readonly ntDropResume: () => void;
}

/** The last words and the summary of a call can wait for the network while others are recorded. */
const MAX_OPENED = 20;
/** A Resume that the page still shows must not be refused. */
const RESUME_MARGIN_MS = 500;

export function createDiscussions(deps: Deps): Discussions {
  const { clock, send, micKeys, ntInvitedNames } = deps;
  let current = new Discussion(0);
  /** Newest first. */
  let opened: readonly Discussion[] = [];
  let latestStart = 0;
  let resume: PendingResume | null = null;
  let cancelResume = () => {};
  let resumeAskedAt = 0;

  const byId = (id: string) => opened.find((discussion) => discussion.id === id);

  function open(discussion: Discussion): void {
    current = discussion;
    if (discussion.id !== "") opened = [discussion, ...opened].slice(0, MAX_OPENED);
  }

  function forgetResume(): boolean {
    const was = resume !== null;
    cancelResume();
    resume = null;
    return was;
  }

  function invitedTo(discussion: Discussion): readonly string[] {
    if (discussion.invited.length === 0 && discussion.startedAt > 0)
      discussion.invited = ntInvitedNames(discussion.startedAt);
    return discussion.invited;
  }

  function ntDropResume(): void {
    if (forgetResume()) send("notetaker:resume-expired");
  }

  return {
    current: () => current,
    invitedTo,
    ntDropResume,
    ntOpenDiscussion() {
      const now = clock.now();
      const isFresh =
        startKind({
          resumeAsked: resumeAskLive(resumeAskedAt, now),
          resumable: resumeLive(resume, now) && resumeHolds(resume, micKeys()),
        }) === "fresh";
      resumeAskedAt = 0;
      forgetResume();
      if (!isFresh) return false;
      // Two starts within a millisecond are two discussions.
      latestStart = Math.max(now, latestStart + 1);
      open(new Discussion(latestStart, deps.newId(new Date(latestStart).toISOString())));
      return true;
    },
    reopen: (earlier) => void (current = earlier),
    byId,
    show(record) {
      ntDropResume();
      const known = record && byId(record.id);
      if (known) return void (current = known);
      open(new Discussion(0, record?.id));
      for (const turn of record?.transcript.flatMap(readTurn) ?? []) current.transcript.add(turn);
    },
    forget() {
      ntDropResume();
      for (const discussion of opened) discussion.clear();
      opened = [];
      current = new Discussion(0);
    },
    markResumeAsked: (at) => void (resumeAskedAt = at),
    ntSetResume(reason, call) {
      forgetResume();
      const onMic = call !== null && micKeys().includes(call);
      resume = pendingResume(reason, clock.now(), call, { onMic });
      if (!resume) return 0;
      cancelResume = clock.after(resume.ms + RESUME_MARGIN_MS, ntDropResume);
      return resume.ms;
    },
  };
}
