/**
 * NAME     drop: reads a document that the user dropped on the question box
 * PURPOSE  The next question can be about a document that is not in the knowledge folder.
 * SCOPE    createDropIngest, for the drop channel and for typed questions
 * NOTES    The text is kept in memory only, for a limited time.
 */
import { randomUUID } from "node:crypto";
import { extname, isAbsolute } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { canExtract, extractAsync } from "./extract.ts";
import { fetchAddress } from "./fetch-address.ts";
import { stripHtml } from "./html-text.ts";
import { mailText } from "./mail.ts";
import { isSecretFile, readTextFile } from "./text-file.ts";

export interface DropRequest {
  readonly kind: "file" | "url";
  /** An absolute path or an address. */
  readonly payload: string;
}

export interface DropSession {
  readonly chunks: string[];
  /** In ms since 1970. */
  readonly createdAt: number;
  readonly expiresAt: number;
}

export interface DropIngest {
  /** Rejects with a short reason. */
  ingest(request: DropRequest): Promise<{ sessionId: string; chunks: readonly string[] }>;
  /** Returns a copy. */
  getSession(sessionId: unknown): DropSession | null;
  /**
   * Hides every document, also those still being read, from the next account. An account gets its own back when it
   * returns. Without an account (null), nothing is kept.
   */
  useAccount(account: string | null): void;
}

/** A working day: until the question is asked, the page shows the document as attached. */
export const SESSION_TTL_MS = 12 * 60 * 60_000;
/** Words in a chunk. */
export const CHUNK_TOKENS = 400;

export function createDropIngest({ clock }: { clock: Pick<Clock, "now"> }): DropIngest {
  let sessions = new Map<string, DropSession>();
  const byAccount = new Map<string, typeof sessions>();

  function dropExpired(): void {
    const now = clock.now();
    for (const opened of [sessions, ...byAccount.values()]) {
      for (const [id, { expiresAt }] of opened) if (expiresAt <= now) opened.delete(id);
    }
  }
  return {
    async ingest(request) {
      dropExpired();
      const opened = sessions;
      const chunks = chunkText(await readDocument(request));
      const sessionId = randomUUID();
      const createdAt = clock.now();
      opened.set(sessionId, { chunks, createdAt, expiresAt: createdAt + SESSION_TTL_MS });
      return { sessionId, chunks };
    },
    getSession(sessionId) {
      dropExpired();
      const session = typeof sessionId === "string" ? sessions.get(sessionId) : undefined;
      return session ? { ...session, chunks: [...session.chunks] } : null;
    },
    useAccount(account) {
      sessions = byAccount.get(account ?? "") ?? new Map();
      if (account !== null) byAccount.set(account, sessions);
    },
  };
}

/** Line breaks are lost. */
export function chunkText(text: string | null | undefined): string[] {
  const words = text?.trim().split(/\s+/) ?? [];
  if (!words[0]) return [];
  const chunks: string[] = [];
  for (let at = 0; at < words.length; at += CHUNK_TOKENS) {
    chunks.push(words.slice(at, at + CHUNK_TOKENS).join(" "));
  }
  return chunks;
}

function readDocument({ kind, payload }: DropRequest): Promise<string> {
  return kind === "file" ? readFile(payload) : fetchAddress(payload);
}

async function readFile(path: string): Promise<string> {
  if (!isAbsolute(path)) throw new Error("bad-path");
  if (await isSecretFile(path)) throw new Error("secret-file");
  const extension = extname(path).toLowerCase();
  if (canExtract(extension)) {
    const read = await extractAsync(path);
    if (read.text !== null) return read.text;
    throw new Error(`${extension.slice(1)}-extract-failed:${read.reason}`);
  }
  const text = await readTextFile(path);
  if (text === null) throw new Error("not-text");
  if (extension === ".eml") return mailText(text);
  return /^\.html?$/.test(extension) ? stripHtml(text) : text;
}
