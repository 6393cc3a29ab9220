/**
 * NAME     notes-page: serves the Notes page its discussion and the saved ones
 * PURPOSE  The page reads and writes only what belongs to the signed-in account.
 * SCOPE    registerNotesPage, for wire.ts.
 */
import type { AutoRecap } from "#main/notetaker/auto-recap.ts";
import { registerNotesIpc } from "#main/notetaker/ipc/notes.ts";
import { registerSessionContextIpc } from "#main/notetaker/ipc/session-context.ts";
import { registerSessionsIpc } from "#main/notetaker/ipc/sessions.ts";
import { registerTranscriptRecordIpc } from "#main/notetaker/ipc/transcript-record.ts";
import type { MeetingIndex } from "#main/notetaker/meeting-index.ts";
import type { Neighbours } from "#main/notetaker/neighbours.ts";
import type { Discussions } from "#main/notetaker/recording/discussion.ts";
import type { Records } from "#main/notetaker/recording/records.ts";
import type { SessionFiles } from "#main/notetaker/session-files.ts";
import type { Sessions } from "#main/notetaker/sessions.ts";
import { reportRefusal } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import type { Knowledge } from "../knowledge/contract.ts";

interface NotesPage {
  discussions: Discussions;
  recap: AutoRecap;
  files: SessionFiles;
  parts: Neighbours;
  sessions: Sessions;
  records: Records;
  meetingIndex: MeetingIndex;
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
    requestRecap(discussion) {
      page.records.allowSummary(discussion.id);
      recap.requestRecap(discussion);
    },
    reportRefusal: (error) => reportRefusal(error, core),
    markResumeAsked: discussions.markResumeAsked,
    settings: () => core.settings.getSettings(),
    createProvider: core.models.createProvider,
  });
  registerSessionContextIpc({ ...shared, warmProvider });
  registerSessionsIpc(shared);
  registerTranscriptRecordIpc({ ...shared, capturing: core.status.inMeeting });

  knowledge.parts.contribute({ getMeetingContext: files.getMeetingContext });
  core.onAccountMove("forget", () => files.setMeetingContext(""));
  core.onAccountMove("enter", () => {
    files.loadMeetingContext();
    warmProvider();
  });
  files.loadMeetingContext();
}
