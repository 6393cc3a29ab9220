/**
 * NAME     content-sources: the knowledge folder and the persona, as the Knowledge page shows them
 * PURPOSE  The page and the main process agree on these records.
 * SCOPE    Types only
 */
import type { Refused } from "./skills.ts";

/** What the knowledge folder holds, and what was left out of it. */
export interface KnowledgeStatus {
  /** Null before a folder exists. */
  dir: string | null;
  fileCount: number;
  filesSeen: number;
  bytes: number;
  chunks: number;
  /** Size of what is sent with every question. */
  coreBytes: number;
  hash: string;
  /** Documents that did not fit into what is always sent. They are still searched. */
  skipped: readonly string[];
  evicted: number;
  noCoreFiles: boolean;
  ignored: number;
  skippedBinary: number;
  skippedLarge: number;
  /** Files that hold credentials, by their name or their text. */
  secretSkipped: number;
  symlinkSkipped: number;
  /** The folder was too large, and the rest was left out. */
  overLimit: boolean;
  extracted: number;
  needsTool: number;
  noTextLayer: number;
  extractFailed: number;
  imagesNoTool: number;
  /** PDFs with a password. */
  locked: number;
  /** Documents that are kept only in the cloud. */
  notLocal: number;
  readersInstallable: boolean;
  unsupported: number;
  unsupportedByExt: Readonly<Record<string, number>>;
}

export interface FolderListing {
  path: string;
  /** Null at the top of the disk. */
  parent: string | null;
  folders: { name: string; path: string }[];
  home: string;
}

export interface PersonaSummary {
  dir: string | null;
  fileCount: number;
  bytes: number;
  /** Only the first part is used. */
  truncated: boolean;
}
export interface PersonaStatus extends PersonaSummary {
  files: string[];
}

export type PersonaStyle = "usual" | "friendly" | "brief" | "teacher" | "formal" | "own";

/** How Moxel should speak, as the user filled it in. */
export interface PersonaForm {
  name: string;
  /** The user's work. */
  role: string;
  style: PersonaStyle;
  /** Used with the style "own". */
  styleOwn: string;
  /** Words and names to get right. */
  words: string[];
  always: string;
  never: string;
}

export interface PersonaFormStatus {
  /** Null if none was saved. */
  form: PersonaForm | null;
  /** False while a chosen folder, or nothing, is in use instead. */
  inUse: boolean;
  styles: readonly { id: PersonaStyle; label: string }[];
}
export type PersonaFormSaved =
  | { ok: true; empty: boolean; inUse: boolean; fileCount: number }
  | Refused;
