/**
 * NAME     contract: what every prompt knows about the user
 * PURPOSE  Gives access to the loaded documents and persona.
 * SCOPE    Types only; the `knowledge` feature.
 */
import type { FolderStep } from "#main/answer/folder-ask.ts";
import type { Parts } from "../core/parts.ts";
import type { AudioSide, MeetingEars } from "../notetaker/capture/audio-feed.ts";
import type { ContextLoaders, ContextReload } from "./context-reload.ts";

export interface Knowledge {
  readonly context: ContextReload;
  /** Takes each frame of the main window's microphone and of the system's sound. */
  readonly pushAudio: (side: AudioSide, frame: unknown) => void;
  readonly parts: Parts<KnowledgeParts>;
}

export interface KnowledgeParts extends Partial<ContextLoaders> {
  /** What the Notetaker knows about the current meeting. */
  getMeetingContext: () => string;
  /** The reply to a video request while videos cannot be made; null for any other text. */
  parkedVideo: (words: string) => string | null;
  folderStep?: FolderStep;
  meetingEars?: MeetingEars;
}
