/**
 * NAME     auto-recap: writes a discussion's summary and files it where it belongs
 * PURPOSE  One request runs at a time, and a summary stays with its discussion and account, however late it comes.
 * SCOPE    createAutoRecap, for the Notetaker's wire.
 */
import type { Send } from "#main/app/channel-registry.ts";
import type { ProviderHandle } from "#main/providers/types.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { Settings } from "#main/services/settings/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { recapReady } from "./gates/recap-ready.ts";
import { generateMeetingNotes } from "./meeting-notes.ts";
import type { Discussion } from "./recording/discussion.ts";
import type { SpeakerRenames } from "./speaker-renames.ts";
import { readSuggestions } from "./speaker-suggest.ts";
import { NOTES_LINES } from "./words.ts";

/** How long after a failure the request is made again. */
const RETRY_MS = 300_000;
/** After these, a discussion's summary waits for the computer to wake or the app to start. */
const MAX_TIMED_RETRIES = 3;

interface Deps {
  clock: Pick<Clock, "after">;
  send: Send;
  settings: () => Settings;
  createProvider: (settings: Settings) => Pick<ProviderHandle, "ready" | "stream">;
  sessionId: () => string | null;
  invitedTo: (discussion: Discussion) => readonly string[];
  /** The live cues' digest of the meeting. */
  digestOf: (discussion: Discussion) => string;
  /** Notes of it are being taken, and their end will bring a summary. */
  isRecording: (discussion: Discussion) => boolean;
  /** False for a discussion that the user has deleted. */
  isKept: (discussion: Discussion) => boolean;
  /** Saves the summary in the discussion's record. */
  file: (discussion: Discussion) => void;
  /** The model has answered. `notes` is empty if it found nothing to note. */
  answered: (discussion: Discussion, notes: string) => void;
  /** A summary that the user asked for was not written. */
  failed: (error: unknown) => void;
}

export interface AutoRecap {
  /**
   * Resolves once the summary is filed or given up. A request that runs already for the same text is joined. Returns
   * undefined if there is nothing to summarise, or nobody to do it.
   */
  readonly maybeAutoRecap: (discussion: Discussion) => Promise<void> | undefined;
  /** Writes the summary because the user asks for it, so that a failure is reported. */
  readonly requestRecap: (discussion: Discussion) => void;
  /**
   * Asks again for the summaries that failed, one by one. Waits for a running request first, which may still be
   * answered. Also runs by itself some time after a failure, a few times for each.
   */
  readonly retryFailed: () => Promise<void>;
  /** Drops a summary that is still being written for the previous account. */
  readonly dropRecapForAccount: () => void;
}

interface Run {
  discussion: Discussion;
  text: string;
  abort: AbortController;
  result: Promise<void>;
}

export function createAutoRecap(deps: Deps): AutoRecap {
  let running: Run | null = null;
  /** Discussions that changed, or ended, while another summary was being written. */
  const owed = new Set<Discussion>();
  /** Discussions whose summary the user waits for. */
  const requested = new Set<Discussion>();
  /** Discussions without a summary since their requests failed, and how many did. The user has not been told. */
  const unwritten = new Map<Discussion, number>();
  let cancelRetry = () => {};

  function maybeAutoRecap(discussion: Discussion): Promise<void> | undefined {
    const { transcript } = discussion;
    if (!recapReady(transcript.length).ok) return undefined;
    const settings = deps.settings();
    const provider = attempt(() => deps.createProvider(settings));
    if (!provider?.ready) return undefined;
    const text = transcript.formatWhole();
    if (running) {
      if (running.discussion !== discussion || running.text !== text) owed.add(discussion);
      return running.result;
    }
    const abort = new AbortController();
    const result = write(discussion, text, settings, provider, abort.signal).then(next, next);
    running = { discussion, text, abort, result };
    return result;
  }

  function requestRecap(discussion: Discussion): void {
    requested.add(discussion);
    if (!maybeAutoRecap(discussion) && settleRequest(discussion))
      deps.failed(new GatewayError(401, "auth_required", "Sign in to continue."));
  }

  /** Returns whether the user waits for this result. While the summary is owed, the next run may write it. */
  function settleRequest(discussion: Discussion): boolean {
    return !owed.has(discussion) && requested.delete(discussion);
  }

  /** The caller of the run that has settled waits for the next one too. */
  async function next(): Promise<void> {
    running = null;
    const [discussion] = owed;
    if (!discussion) return;
    owed.delete(discussion);
    await (maybeAutoRecap(discussion) ?? next());
  }

  async function write(
    discussion: Discussion,
    text: string,
    { userName }: Settings,
    provider: Pick<ProviderHandle, "ready" | "stream">,
    signal: AbortSignal,
  ): Promise<void> {
    const invited = deps.invitedTo(discussion);
    const far = discussion.transcript.turns.filter(({ channel }) => channel !== "you");
    const labels = [...new Set(far.map(({ speaker }) => speaker))];
    let speakers: ReturnType<typeof readSuggestions> = [];
    let failure: unknown = null;
    const notes = await generateMeetingNotes(text, {
      clock: deps.clock,
      provider,
      userName,
      digest: deps.digestOf(discussion),
      sessionId: deps.sessionId(),
      signal,
      invited,
      onSpeakers: (line) =>
        void (speakers = readSuggestions(line, { labels, invited, said: text, userName })),
      onFailure: (error) => void (failure = error),
    });
    const isAwaited = settleRequest(discussion);
    if (isAwaited && notes === null) deps.failed(failure);
    if (isAwaited && notes === "") deps.send("notice", { message: NOTES_LINES.tooLittle });
    if (notes !== null) unwritten.delete(discussion);
    else if (!isAwaited && !signal.aborted) noteFailure(discussion);
    if (notes === null || signal.aborted) return;
    if (!notes) return deps.answered(discussion, notes);
    const named = withNewNames(notes, labels, discussion.renames);
    speakers = speakers
      .filter(({ label }) => discussion.renames.labelFor(label) === label)
      .filter((suggestion) => !discussion.hasDismissed(suggestion));
    discussion.summary = { notes: named, speakers };
    deps.file(discussion);
    deps.send("notes:auto-recap", { notes: named, id: discussion.id, speakers });
    deps.answered(discussion, notes);
  }

  function noteFailure(discussion: Discussion): void {
    const failures = (unwritten.get(discussion) ?? 0) + 1;
    unwritten.set(discussion, failures);
    if (failures > MAX_TIMED_RETRIES) return;
    cancelRetry();
    cancelRetry = deps.clock.after(RETRY_MS, () => void retryFailed());
  }

  async function retryFailed(): Promise<void> {
    await running?.result;
    for (const discussion of unwritten.keys())
      if (!deps.isRecording(discussion) && deps.isKept(discussion))
        await maybeAutoRecap(discussion);
  }

  return {
    maybeAutoRecap,
    requestRecap,
    retryFailed,
    dropRecapForAccount() {
      cancelRetry();
      owed.clear();
      requested.clear();
      unwritten.clear();
      running?.abort.abort();
    },
  };
}

/** The user may have named a speaker while the summary was written. */
function withNewNames(notes: string, labels: readonly string[], renames: SpeakerRenames): string {
  return labels.reduce(
    (text, label) => SpeakerRename.renameInText(text, label, renames.labelFor(label), labels),
    notes,
  );
}
