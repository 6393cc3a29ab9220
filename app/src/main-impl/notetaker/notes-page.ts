/**
 * NAME     notes-page: serves the Notes page its discussion and the saved ones
 * PURPOSE  The page reads and writes only what belongs to the signed-in account.
 * SCOPE    registerNotesPage, for wire.ts.
 */
import type { AutoRecap } from "#main/notetaker/auto-recap.ts";
import { registerNotesIpc } from "#main/notetaker/ipc/notes.ts";
import { registerSessionContextIpc } from "#main/notetaker/ipc/session-context.ts";
import { registerSessionsIpc, type UnsavedReason } from "#main/notetaker/ipc/sessions.ts";
import { registerTranscriptRecordIpc } from "#main/notetaker/ipc/transcript-record.ts";
import type { MeetingIndex } from "#main/notetaker/meeting-index.ts";
import type { Neighbours } from "#main/notetaker/neighbours.ts";
import type { Discussions } from "#main/notetaker/recording/discussion.ts";
import type { MissedWords } from "#main/notetaker/recording/missed-words.ts";
import type { SessionFiles } from "#main/notetaker/session-files.ts";
import type { Sessions } from "#main/notetaker/sessions.ts";
import { reportRefusal } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import type { Knowledge } from "../knowledge/contract.ts";

const UNSAVED: Readonly<Record<UnsavedReason, string>> = {
  "write-failed":
    "Your discussion couldn’t be saved. Make room on the disk, and I’ll save it by myself.",
  "secure-storage-unavailable":
    "Your discussion couldn’t be saved, because this computer can’t encrypt it right now. Keep Ottervale open, and I’ll try again.",
};

interface NotesPage {
  discussions: Discussions;
  recap: AutoRecap;
  files: SessionFiles;
  parts: Neighbours;
  sessions: Sessions;
  meetingIndex: MeetingIndex;
  noteSave: MissedWords["noteSave"];
}

export function registerNotesPage(core: Core, knowledge: Knowledge, page: NotesPage): void {
  const { discussions, recap, files, parts } = page;
  const warmProvider = () => knowledge.context.warmProvider();
  const shared = {
    ...core,
    ...page,
    discussion: discussions.current,
    getEpoch: () => core.state.accountEpoch,
  };
  registerNotesIpc({
    ...shared,
    neighbours: parts,
    requestRecap: recap.requestRecap,
    reportRefusal: (error) => reportRefusal(error, core),
    markResumeAsked: discussions.markResumeAsked,
    settings: () => core.settings.getSettings(),
    createProvider: core.models.createProvider,
  });
  registerSessionContextIpc({ ...shared, warmProvider });
  registerSessionsIpc({
    ...shared,
    unsaved(why) {
      if (!core.state.notchMode) return true; // the visible main window shows it with a button
      core.send("notice", { message: UNSAVED[why], kind: "error" });
      return true;
    },
  });
  registerTranscriptRecordIpc({ ...shared, capturing: core.status.inMeeting });

  knowledge.parts.contribute({ getMeetingContext: files.getMeetingContext });
  core.onAccountMove("forget", () => files.setMeetingContext(""));
  core.onAccountMove("enter", () => {
    files.loadMeetingContext();
    warmProvider();
  });
  files.loadMeetingContext();
}
