/**
 * NAME     sessions: the account's saved discussions, one sealed file each
 * PURPOSE  A record is sealed or not written. One that cannot be read is still listed, so that it can be deleted.
 * SCOPE    Exports createSessions, for the Notes page's channels and the search across meetings.
 * NOTES    An older build's plain record is sealed the first time it is read.
 */
import { randomInt } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { SavedSession, SessionSaveAnswer, SessionSummary } from "#bridge/types/notes.ts";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { isRecord, parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { discussionTitle } from "#page/lib/notetaker/meeting-markdown.ts";
import { createRecapStore } from "./recap-store.ts";
import { keepSuggestions } from "./speaker-suggest.ts";

export const ID_RE = /^[A-Za-z0-9.-]{1,100}$/;
const RECORD_NAME = /^(.*)\.json(?:\.enc)?$/;
const STAMP = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)/;
/** Leaves room for the nonce within the 100 characters of an id. */
const MAX_ID_PREFIX = 80;
const DEFAULT_PROFILE = "default";

export interface Sessions {
  getSessionDir(): string;
  /** Returns the id for a record of a discussion that begins now. Nothing is written yet. */
  readonly newId: (createdAt: string, profile?: string) => string;
  /** A record that carries an earlier save's id rewrites that save. Throws when the write fails. */
  saveSession(record: UnknownRecord): SessionSaveAnswer;
  /** Newest first. Reads no file. */
  listIds(limit: number): string[];
  /** Newest first. */
  listSessions(limit?: number): SessionSummary[];
  loadSession(id: string): SavedSession | null;
  /** Also true for a record that can't be read now. */
  has(id: string): boolean;
  deleteSession(id: string): boolean;
}

/** `baseDir` is called at every operation: the current account's folder, else the user data folder. */
export function createSessions({
  secureStore,
  baseDir,
}: {
  secureStore: SecureStore;
  baseDir: () => string;
}): Sessions {
  const sealedFiles = createRecapStore(secureStore);
  let saveCount = 0;

  /** Even the number and times of the files say something about meetings, so the mode is restored at every use. */
  function getSessionDir(): string {
    const folder = join(baseDir(), "sessions");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    attempt(() => chmodSync(folder, 0o700));
    return folder;
  }

  function pathsOf(id: string) {
    const plain = join(getSessionDir(), `${sanitize(id)}.json`);
    return { plain, sealed: `${plain}.enc` };
  }

  function newId(createdAt: string, profile = DEFAULT_PROFILE): string {
    const nonce =
      (saveCount++).toString(36) +
      randomInt(36 ** 3)
        .toString(36)
        .padStart(3, "0");
    return `${sanitize(`${idStamp(createdAt)}-${profile}`).slice(0, MAX_ID_PREFIX)}-${nonce}`;
  }

  function saveSession(given: UnknownRecord): SessionSaveAnswer {
    const now = new Date().toISOString();
    const createdAt = toText(given["createdAt"]) || now;
    const profile = toText(given["profile"]) || DEFAULT_PROFILE;
    const id =
      typeof given["id"] === "string" && ID_RE.test(given["id"])
        ? given["id"]
        : newId(createdAt, profile);
    const record = toSession({
      ...given,
      id,
      createdAt,
      profile,
      endedAt: toText(given["endedAt"]) || now,
    });
    const { sealed } = pathsOf(id);
    if (!secureStore.isEncryptionAvailable())
      return { ...record, persisted: false, reason: "secure-storage-unavailable" };
    writeFileAtomicSync(sealed, secureStore.encryptString(JSON.stringify(record, null, 2)));
    return { ...record, persisted: true };
  }

  function loadSession(id: string): SavedSession | null {
    const { plain, sealed } = pathsOf(id);
    const isSealed = existsSync(sealed);
    const stored = parseRecord(
      isSealed ? sealedFiles.readRecap(sealed) : (attempt(() => readFileSync(plain, "utf8")) ?? ""),
    );
    if (!stored) return null;
    // The plain file goes only once a sealed copy is known to be good.
    if (isSealed || sealedFiles.writeRecap(sealed, JSON.stringify(stored)))
      attempt(() => rmSync(plain, { force: true }));
    return { ...stored, ...toSession({ ...stored, id: sanitize(id) }) };
  }

  function listIds(limit: number): string[] {
    const names = attempt(() => readdirSync(getSessionDir())) ?? [];
    const ids = new Set(names.flatMap((name) => RECORD_NAME.exec(name)?.[1] ?? []));
    // An id begins with the time of its discussion.
    return [...ids].sort().reverse().slice(0, limit);
  }

  function listSessions(limit = 50): SessionSummary[] {
    return listIds(limit)
      .map((id) => {
        const record = loadSession(id);
        return {
          ...summarize(id, record),
          ...(!record && mayOpenLater(id) && ({ locked: true } as const)),
        };
      })
      .sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
  }

  function mayOpenLater(id: string): boolean {
    const { plain, sealed } = pathsOf(id);
    const bytes = attempt(() => readFileSync(existsSync(sealed) ? sealed : plain));
    return !bytes || attempt(() => secureStore.isEncryptionAvailable()) !== true;
  }

  const has = (id: string) => Object.values(pathsOf(id)).some((path) => existsSync(path));

  function deleteSession(id: string): boolean {
    const files = Object.values(pathsOf(id)).filter((path) => existsSync(path));
    for (const path of files) attempt(() => rmSync(path));
    return files.length > 0 && !files.some((path) => existsSync(path));
  }

  return {
    getSessionDir,
    newId,
    saveSession,
    listIds,
    listSessions,
    loadSession,
    has,
    deleteSession,
  };
}

/** How the id of a discussion begins. */
function idStamp(createdAt: string): string {
  return createdAt.replaceAll(":", "-").replace(/(\.\d+)?Z$/, "");
}

/** Every file name is built through this, so no separator can reach a path. */
export function sanitize(text: string): string {
  return text.replace(/[^A-Za-z0-9.-]/g, "");
}

function toSession(fields: UnknownRecord): SavedSession {
  const { transcript, exchanges, meta } = fields;
  const speakerSuggestions = keepSuggestions(fields["speakerSuggestions"]);
  return {
    id: toText(fields["id"]),
    createdAt: toText(fields["createdAt"]),
    endedAt: toText(fields["endedAt"]),
    profile: toText(fields["profile"]),
    title: toText(fields["title"]),
    transcript: Array.isArray(transcript) ? transcript : [],
    exchanges: Array.isArray(exchanges) ? exchanges : [],
    notes: toText(fields["notes"]),
    aiNotes: toText(fields["aiNotes"]),
    meta: isRecord(meta) ? meta : {},
    ...(speakerSuggestions.length > 0 && { speakerSuggestions }),
    ...(fields["isSummaryEdited"] === true && { isSummaryEdited: true }),
  };
}

function summarize(id: string, record: SavedSession | null): SessionSummary {
  if (!record) {
    const createdAt = STAMP.exec(id)?.slice(1).join(":") ?? "";
    return {
      id,
      createdAt,
      profile: "",
      turnCount: 0,
      exchangeCount: 0,
      title: "",
      unreadable: true,
    };
  }
  const { createdAt, profile, transcript, exchanges } = record;
  return {
    id,
    createdAt,
    profile,
    turnCount: transcript.length,
    exchangeCount: exchanges.length,
    title: discussionTitle(record),
  };
}

/** Returns the user's own day. In UTC, an evening's meeting in America is on the next one. */
export function dayOf(createdAt: string): string {
  const date = new Date(createdAt);
  const local = date.getTime() - date.getTimezoneOffset() * 60_000;
  return Number.isNaN(local) ? "" : new Date(local).toISOString().slice(0, 10);
}
