/**
 * NAME     discussion: one stretch of note-taking, and everything that belongs to it alone
 * PURPOSE  What an earlier recording still has in flight can never reach a later discussion.
 * SCOPE    Discussion; createDiscussions, which knows the current one and opens the next.
 */
import type { AutoEndReason, TranscriptTurn } from "#bridge/types/notes.ts";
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
import { SpeakerRenames } from "../speaker-renames.ts";
import { Transcript } from "../transcript.ts";

export class Discussion {
  /** Names the discussion towards the page. 0 for one that was not recorded in this run. */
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
  /** The live cues' last digest of the meeting, kept when they stop. */
  digest = "";

  constructor(startedAt: number) {
    this.startedAt = startedAt;
  }

  /** Drops what was said. */
  clear(): void {
    this.transcript.clear();
    this.renames.clear();
    this.screenRenames.clear();
    this.questions.reset();
    this.invited = [];
    this.digest = "";
  }
}

interface Deps {
  clock: Pick<Clock, "now" | "after">;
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
  /** The page has left the recorded discussion for a blank one, or for a saved one with these turns. */
  readonly replace: (turns: readonly Partial<TranscriptTurn>[]) => void;
  /** Reads the calendar again while no name is known. */
  readonly invitedTo: (discussion: Discussion) => readonly string[];
  /** The user asked, at `at`, for the next start to continue the discussion. */
  readonly markResumeAsked: (at: number) => void;
  /** The Notetaker ended a recording. Returns how long the next start may continue it, in ms. */
  readonly ntSetResume: (reason: AutoEndReason, call: string | null) => number;
  readonly ntDropResume: () => void;
}

/** A Resume that the page still shows must not be refused. */
const RESUME_MARGIN_MS = 500;

export function createDiscussions({ clock, send, micKeys, ntInvitedNames }: Deps): Discussions {
  let current = new Discussion(0);
  let latestStart = 0;
  let resume: PendingResume | null = null;
  let cancelResume = () => {};
  let resumeAskedAt = 0;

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
      current = new Discussion(latestStart);
      return true;
    },
    reopen: (earlier) => void (current = earlier),
    replace(turns) {
      ntDropResume();
      current = new Discussion(0);
      for (const turn of turns) current.transcript.add(turn);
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
