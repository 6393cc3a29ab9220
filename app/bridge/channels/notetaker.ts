/**
 * NAME     notetaker: channels of meeting notes, their transcript and saved discussions
 * PURPOSE  Work that belongs to an account carries its epoch, so that none is saved under another.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import { request, toMain, toOverlays } from "./kinds.ts";

export const notetakerChannels = {
  "notes:get": request("ov.notesGet"),
  "notes:set": request<[text: string, epoch: number]>("ov.notesSet"),
  "notes:auto-recap-get": request("ov.autoRecapGet"),
  "notes:auto-recap-clear": request<[epoch: number]>("ov.autoRecapClear"),
  "notes:recap-now": request("ov.recapNow"),
  "notes:resume-next": request("ov.notesResumeNext"),
  "meeting:ask":
    request<[{ question: string; summary?: string; thoughts?: string }]>("ov.meetingAsk"),
  "meeting:status": request("ov.meetingStatus"),
  "meeting:set": request<[text: string]>("ov.meetingSet"),
  "meeting:clear": request("ov.meetingClear"),
  "session:list": request("ov.sessionList"),
  "session:load": request<[id: string]>("ov.sessionLoad"),
  "session:save": request<[record: unknown]>("ov.sessionSave"),
  "session:delete": request<[id: string]>("ov.sessionDelete"),
  "session:epoch": request("ov.sessionEpoch"),
  "speech:history": request("ov.ntTranscriptGet"),
  "speech:rename-speaker": request<[from: string, to: string]>("ov.ntRenameSpeaker"),
  "speech:edit-turn": request<[at: number, channel: string, text: string]>("ov.speechEditTurn"),
  "speech:clear": request("ov.speechClear"),
  "commitments:open": request<[query: unknown]>("ov.commitmentsOpen"),
};

export const notetakerPushes = {
  "speech:turn": toMain(),
  "speech:turn-corrected": toMain(),
  "notes:auto-recap": toMain(),
  "notetaker:open": toMain<void>(),
  "notetaker:auto-ended": toMain<{ reason: string; resumeMs: number }>(),
  "notetaker:resume-expired": toMain<void>(),
  "meeting:join-url": toMain(),
  "overlay:cue": toOverlays<{ text: string } | { cleared: true }>(),
};
