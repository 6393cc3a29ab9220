/**
 * NAME     records: writes the records of discussions
 * PURPOSE  The process that hears a call saves it, whatever happens to the window's page. The page adds what the user
 *          typed and asked.
 * SCOPE    createRecords, for the Notetaker's wire.
 * NOTES    A record that can't be read now is left as it is, and tried again.
 */
import type {
  SavedSession,
  SessionSaveAnswer,
  TranscriptTurn,
  UnsavedReason,
} from "#bridge/types/notes.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { titleFromSummary } from "#page/lib/notetaker/discussion/title.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import type { Sessions } from "../sessions.ts";
import type { Discussion, Discussions } from "./discussion.ts";

/** Words are in the record within 5 seconds, also on a busy computer. */
const SAVE_MS = 3_000;

interface Deps {
  clock: Pick<Clock, "now" | "after">;
  sessions: Pick<Sessions, "has" | "loadSession" | "saveSession" | "deleteSession">;
  discussions: Pick<Discussions, "byId">;
  isRecording: (discussion: Discussion) => boolean;
  /** The model provider in use, which a new record names. */
  provider: () => string;
  /** A record was written. `isNews`: it is new, or has another summary. */
  saved: (id: string, isNews: boolean) => void;
  /** Called once, until a record can be written again. Records are tried again by themselves. */
  unsaved: (why: UnsavedReason) => void;
}

export interface Records {
  /** Call when the words, the names or the summary of a discussion have changed. They are saved within a few seconds. */
  readonly changed: (discussion: Discussion) => void;
  /** Saves now what has changed. Returns false if some of it could not be saved. */
  readonly save: () => boolean;
  /**
   * Adds what the page holds: thoughts, questions and the user's own summary. They never replace the words of a call. A
   * discussion without a record gets one from all that is given, as when the user takes a deletion back.
   */
  readonly add: (given: UnknownRecord) => SessionSaveAnswer;
  /**
   * Gives a speaker of the far side a new name. `shown`: the name from the call's window. "Them" stands for many people,
   * and only this one gets the new name. Returns false if the record can't be changed now.
   */
  readonly rename: (id: string, from: string, to: string, shown?: string) => boolean;
  /** The user does not want the name that is suggested for this speaker. */
  readonly dismiss: (id: string, label: string) => boolean;
  /** A later summary may replace what the user has changed in this one. */
  readonly allowSummary: (id: string) => void;
  /** Deletes the record. What still arrives for it is not saved unless the page brings the record back. */
  readonly remove: (id: string) => boolean;
  readonly isRemoved: (id: string) => boolean;
  /** Another account is signed in. */
  readonly forget: () => void;
}

export function createRecords(deps: Deps): Records {
  const { clock, sessions, discussions } = deps;
  const unsaved = new Set<Discussion>();
  const removed = new Set<string>();
  let cancelSave: (() => void) | null = null;
  let isUnsavedTold = false;

  function changed(discussion: Discussion): void {
    if (discussion.id === "" || removed.has(discussion.id)) return;
    unsaved.add(discussion);
    cancelSave ??= clock.after(SAVE_MS, save);
  }

  function save(): boolean {
    cancelSave?.();
    cancelSave = null;
    for (const discussion of unsaved)
      if (attempt(() => write(discussion))) unsaved.delete(discussion);
    if (unsaved.size > 0) cancelSave = clock.after(SAVE_MS, save);
    return unsaved.size === 0;
  }

  function write(discussion: Discussion): boolean {
    const { id, transcript, summary } = discussion;
    if (removed.has(id)) return true;
    const stored = read(id);
    if (!stored && transcript.length === 0 && !summary) return true;
    const { notes: aiNotes = "", speakers = [] } = summary ?? {};
    const { persisted } = store(stored, {
      ...(stored ?? begun(discussion)),
      ...(deps.isRecording(discussion) && { endedAt: new Date(clock.now()).toISOString() }),
      ...(transcript.length > 0 && { transcript: transcript.recent() }),
      ...(summary && { speakerSuggestions: [...speakers] }),
      ...(summary && !stored?.isSummaryEdited && { aiNotes, title: titleFromSummary(aiNotes) }),
    });
    if (persisted) discussion.summary = null;
    return persisted;
  }

  /** Returns null if there is no record. Throws if it can't be read now. */
  function read(id: string): SavedSession | null {
    const stored = sessions.loadSession(id);
    if (stored || !sessions.has(id)) return stored;
    tell("unreadable");
    throw new Error("a record can't be read now");
  }

  function store(before: SavedSession | null, record: UnknownRecord): SessionSaveAnswer {
    try {
      const saved = sessions.saveSession({ meta: { provider: deps.provider() }, ...record });
      if (!saved.persisted) tell(saved.reason);
      else {
        isUnsavedTold = false;
        deps.saved(saved.id, before?.aiNotes !== saved.aiNotes);
      }
      return saved;
    } catch (error) {
      tell("write-failed");
      throw error;
    }
  }

  function tell(why: UnsavedReason): void {
    if (!isUnsavedTold) deps.unsaved(why);
    isUnsavedTold = true;
  }

  /** `change` returns null if there is nothing to change. Returns false if the record can't be changed now. */
  function edit(id: string, change: (stored: SavedSession) => SavedSession | null): boolean {
    const isDone = attempt(() => {
      const stored = read(id);
      const record = stored && change(stored);
      return !record || store(stored, { ...record }).persisted;
    });
    return isDone === true;
  }

  function add(given: UnknownRecord): SessionSaveAnswer {
    const id = toText(given["id"]);
    const stored = id === "" ? null : read(id);
    const live = discussions.byId(id);
    const own = ownFields(given);
    const saved = store(stored, { ...(live && begun(live)), ...given, ...stored, ...own });
    if (live && "aiNotes" in own && stored) live.summary = null; // the user has changed that one
    removed.delete(id);
    if (live && !stored) changed(live);
    return saved;
  }

  return {
    changed,
    save,
    add,
    rename(id, from, to, shown = "") {
      const live = discussions.byId(id);
      if (live?.rename(from, to, shown)) changed(live);
      return shown !== "" || edit(id, (stored) => renamed(stored, from, to));
    },
    dismiss: (id, label) =>
      edit(id, (stored) => {
        const { speakerSuggestions = [] } = stored;
        const theirs = speakerSuggestions.filter((suggestion) => suggestion.label === label);
        discussions.byId(id)?.dismissed.push(...theirs);
        return SpeakerRename.dismissRecord(stored, label);
      }),
    allowSummary: (id) =>
      void edit(id, ({ isSummaryEdited, ...stored }) => (isSummaryEdited ? stored : null)),
    remove(id) {
      const isDeleted = sessions.deleteSession(id);
      if (isDeleted || !sessions.has(id)) removed.add(id);
      return isDeleted;
    },
    isRemoved: (id) => removed.has(id),
    forget() {
      unsaved.clear();
      removed.clear();
    },
  };
}

function begun({ id, startedAt }: Discussion): UnknownRecord {
  return { id, ...(startedAt > 0 && { createdAt: new Date(startedAt).toISOString() }) };
}

function renamed(stored: SavedSession, from: string, to: string): SavedSession | null {
  const { speakerSuggestions = [], ...rest } = stored;
  const transcript = stored.transcript.filter(isTurn);
  return SpeakerRename.renameRecord({ ...rest, speakerSuggestions, transcript }, from, to);
}

/** Older builds stored what the page sent them. */
function isTurn(turn: unknown): turn is TranscriptTurn {
  return isRecord(turn) && typeof turn["text"] === "string" && typeof turn["speaker"] === "string";
}

/** What only the page knows. A field that it leaves out stays as it is. */
function ownFields({ notes, exchanges, aiNotes, isSummaryEdited }: UnknownRecord): UnknownRecord {
  return {
    ...(typeof notes === "string" && { notes }),
    ...(Array.isArray(exchanges) && { exchanges }),
    ...(typeof aiNotes === "string" && {
      aiNotes,
      title: titleFromSummary(aiNotes),
      isSummaryEdited: isSummaryEdited === true && aiNotes.trim() !== "",
    }),
  };
}
