/**
 * NAME     notetaker: channels of meeting notes, their transcript and saved discussions
 * PURPOSE  Work that belongs to an account carries its epoch, so that none is saved under another.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type {
  AutoEndReason,
  AutoRecap,
  CorrectedTurn,
  LiveTurn,
  MeetingAnswer,
  MeetingContext,
  MeetingContextSaved,
  NotesSaved,
  OpenCommitment,
  RecapRequested,
  SavedSession,
  SessionSaveAnswer,
  SessionSummary,
  TranscriptTurn,
} from "../types/notes.ts";
import { request, toMain, toOverlays } from "./kinds.ts";

export const notetakerChannels = {
  "notes:get": request<[], string>("ov.notesGet"),
  "notes:set": request<[text: string, epoch: number], NotesSaved>("ov.notesSet"),
  "notes:recap-now": request<[], RecapRequested>("ov.recapNow"),
  "notes:resume-next": request<[], boolean>("ov.notesResumeNext"),
  "meeting:ask": request<
    [{ question: string; summary?: string; thoughts?: string }],
    MeetingAnswer
  >("ov.meetingAsk"),
  "meeting:status": request<[], MeetingContext | null>("ov.meetingStatus"),
  "meeting:set": request<[text: string], MeetingContextSaved>("ov.meetingSet"),
  "meeting:clear": request<[], { bytes: number } | null>("ov.meetingClear"),
  "session:list": request<[limit?: number], SessionSummary[]>("ov.sessionList"),
  "session:load": request<[id: string], SavedSession | null>("ov.sessionLoad"),
  "session:save": request<
    [notes: unknown],
    SessionSaveAnswer | { persisted: false; reason: "account-changed" } | null
  >("ov.sessionSave"),
  "session:rename-speaker": request<
    [id: string, from: string, to: string, shown?: string],
    boolean
  >("ov.ntRenameSpeaker"),
  "session:dismiss-name": request<[id: string, label: string], boolean>("ov.ntDismissName"),
  "session:delete": request<[id: string], boolean>("ov.sessionDelete"),
  "session:epoch": request<[], number | null>("ov.sessionEpoch"),
  "speech:history": request<[], TranscriptTurn[]>("ov.ntTranscriptGet"),
  "speech:edit-turn": request<[at: number, channel: string, text: string], { ok: boolean }>(
    "ov.speechEditTurn",
  ),
  "speech:clear": request<[], { ok: boolean }>("ov.speechClear"),
  "speech:restore": request<[id: string], { ok: boolean }>("ov.speechRestore"),
  "commitments:open": request<[query: unknown], OpenCommitment[]>("ov.commitmentsOpen"),
};

export const notetakerPushes = {
  "speech:turn": toMain<LiveTurn>(),
  "speech:turn-corrected": toMain<CorrectedTurn>(),
  "notes:auto-recap": toMain<AutoRecap>(),
  /** A discussion joins the list of saved ones, or has another summary. */
  "session:saved": toMain<{ id: string }>(),
  /** The shortcut: starts notes, or stops them. */
  "notetaker:open": toMain<void>(),
  /** Shows the summary of the last discussion. */
  "notetaker:read": toMain<void>(),
  "notetaker:auto-ended": toMain<{ reason: AutoEndReason; resumeMs: number }>(),
  "notetaker:resume-expired": toMain<void>(),
  "meeting:join-url": toMain<{ url: string; host: string; title: string }>(),
  /** The meeting whose link was offered is over. */
  "meeting:join-over": toMain<void>(),
  "overlay:cue": toOverlays<{ text: string } | { cleared: true }>(),
};
