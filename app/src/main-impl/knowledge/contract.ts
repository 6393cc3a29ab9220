/**
 * NAME     contract: what every prompt knows about the user
 * PURPOSE  Gives access to the loaded documents and persona.
 * SCOPE    Types only; the `knowledge` feature.
 */
import type { FolderStep } from "#main/answer/folder-ask.ts";
import type { Extractor } from "#main/projects/extract-text.ts";
import type { Parts } from "../core/parts.ts";
import type { AudioSide, MeetingEars } from "../notetaker/capture/audio-feed.ts";
import type { ContextLoaders, ContextReload } from "./context-reload.ts";

export interface Knowledge {
  readonly context: ContextReload;
  /** Takes each frame of the main window's microphone and of the system's sound. */
  readonly material: Material;
  readonly pushAudio: (side: AudioSide, frame: unknown) => void;
  readonly parts: Parts<KnowledgeParts>;
}

/** The user's documents, as a prompt includes them. */
export interface Material {
  /** Sent with every question. */
  text(): string;
  /** The passages that bear on a question. */
  excerptsFor(question: string): string;
  /** Both. */
  forQuestion(question: string): string;
}

export interface ProjectMaterial {
  /** Search the knowledge folder too. */
  searchGeneral: boolean;
  text: string;
  excerptsFor: (question: string) => string;
}

export interface KnowledgeParts extends Partial<ContextLoaders> {
  loadPersona: ContextLoaders["loadPersona"];
  defaultKnowledgeDir: () => string;
  /** What the Notetaker knows about the current meeting. */
  getMeetingContext: () => string;
  /** The reply to a video request while videos cannot be made; null for any other text. */
  parkedVideo: (words: string) => string | null;
  /** The project in use. */
  project: () => ProjectMaterial | null;
  /** Reads a document that is not plain text. */
  extractDocument: Extractor;
  /** Whether a file is named like a credential store. */
  looksSecret: (name: string) => boolean;
  folderStep?: FolderStep;
  meetingEars?: MeetingEars;
}
