/**
 * NAME     projects: the user's projects, as the Projects page shows them
 * PURPOSE  The page and the main process agree on these records.
 * SCOPE    Types only
 */
export interface ProjectRecord {
  id: string;
  name: string;
  /** One character. */
  icon?: string;
  /** What Moxel should know about the project. */
  instructions: string;
  /** Search the knowledge folder too. */
  searchGeneral: boolean;
  /** At most one project is in use. */
  active: boolean;
  fileCount: number;
  /** Documents whose text could be read. */
  indexedCount: number;
}

export interface ProjectList {
  projects: ProjectRecord[];
  activeId: string | null;
}

export type Unreadable = "no-tool" | "empty" | "failed" | "unsupported" | "locked";

export interface ProjectFile {
  id: string;
  name: string;
  /** Size of the user's own file. */
  bytes: number;
  extract: { ok: true } | { ok: false; reason: Unreadable };
}

export interface AddedFiles {
  added: number;
  /** Too large, or named like a credential store. */
  skipped: number;
  /** The user meant the documents in them. */
  folders: number;
  /** The project is full. */
  overLimit: number;
  /** Not picked or dropped by the user. */
  refused: number;
}

/** The fields that the page edits. */
export type ProjectPatch = Partial<Pick<ProjectRecord, "name" | "instructions" | "searchGeneral">>;
