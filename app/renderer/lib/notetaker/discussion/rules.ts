/**
 * NAME     rules: what a capture start, a load or a dismissal does to the page's discussion
 * PURPOSE  One capture is one saved discussion, and nothing typed before a start is lost by it.
 * SCOPE    Pure. A discussion is never changed in place.
 */
import type { SavedSession, SpeakerSuggestion } from "#bridge/types/notes.ts";

export interface Exchange {
  question: string;
  answer: string;
  feature: string;
}

export interface PageDiscussion {
  /** Null until a save has answered. */
  id: string | null;
  startedAt: number;
  captured: boolean;
  stopped: boolean;
  /** Brought back from a saved record, whose start it shares. */
  restored?: true;
  stoppedAt?: number;
  /** The exchanges that the page held at the stop. */
  heldExchanges?: readonly Exchange[];
  dismissed?: readonly SpeakerSuggestion[];
}

export interface CaptureStart {
  /** False when the main process resumes the discussion that it stopped by itself. */
  fresh?: boolean;
  startedAt?: number;
}

export interface StartVerdict {
  discussion: PageDiscussion;
  clearPanes: boolean;
  /** Save the held discussion once more, with what the panes hold now, before anything changes. */
  saveHeld?: true;
}

export function onCaptureStart(
  held: PageDiscussion | null,
  start: CaptureStart,
  now: number,
  { asks = 0 } = {},
): StartVerdict {
  const running = {
    startedAt: [start.startedAt].find(Number.isFinite) ?? now,
    captured: true,
    stopped: false,
  };
  const discussion = { id: null, ...running };
  if (!held) return { discussion, clearPanes: false };
  if (isResume(held, start)) {
    const { heldExchanges: _exchanges, stoppedAt: _stoppedAt, ...resumed } = held;
    return { discussion: { ...resumed, captured: true, stopped: false }, clearPanes: false };
  }
  if (!held.captured && held.id === null && asks === 0) {
    const { restored: _restored, ...adopted } = held;
    return { discussion: { ...adopted, ...running }, clearPanes: false };
  }
  // Thoughts typed since the last autosave would otherwise go with the panes.
  return { discussion, clearPanes: held.captured, saveHeld: true };
}

export function isResume(held: PageDiscussion, start: CaptureStart): boolean {
  return start.fresh === false && held.captured && held.stopped;
}

/**
 * The page never had the transcript of the record that a marker names, so it starts without that record's id. It also
 * starts at its own time: what is written now would otherwise be filed under the day of a restored discussion, whose
 * record is complete.
 */
export function onPageLoad(marker: PageDiscussion | null, now: number): PageDiscussion {
  const fresh = { id: null, startedAt: now, captured: false, stopped: false };
  return marker?.restored && marker.id === null
    ? { ...fresh, startedAt: marker.startedAt, restored: true }
    : fresh;
}

/** Says which discussion writes a saved record. Matching is by id alone, since a restored discussion borrows its start. */
export function heldBy(
  { id }: Pick<SavedSession, "id">,
  page: PageDiscussion,
  previous: PageDiscussion | null,
): "page" | "before" | null {
  if (page.id === id) return "page";
  return previous?.id === id ? "before" : null;
}

/** Says whether the record already holds the text of each pane. */
export function keptPanesHeld(
  record: Pick<SavedSession, "notes" | "aiNotes"> | null,
  { thoughts, summary }: { thoughts: string; summary: string },
): { thoughts: boolean; summary: boolean } {
  return {
    thoughts: record?.notes.trim() === thoughts.trim(),
    summary: record?.aiNotes.trim() === summary.trim(),
  };
}

export function withDismissal(
  discussion: PageDiscussion,
  suggestion: SpeakerSuggestion,
): PageDiscussion {
  return { ...discussion, dismissed: [...(discussion.dismissed ?? []), suggestion] };
}

export function stillSuggested(
  { dismissed = [] }: PageDiscussion,
  list: readonly SpeakerSuggestion[],
): SpeakerSuggestion[] {
  const key = ({ label, name }: SpeakerSuggestion) => `${label}\n${name.toLowerCase()}`;
  const gone = new Set(dismissed.map(key));
  return list.filter((suggestion) => !gone.has(key(suggestion)));
}
