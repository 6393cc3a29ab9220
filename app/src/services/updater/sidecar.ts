/**
 * NAME     sidecar: fetches and checks the signature file of a download
 * PURPOSE  The fetch is limited in size and time, and restricted to the feed's folder.
 * SCOPE    checkRelease, for the updater.
 */
import { rm } from "node:fs/promises";
import { basename } from "node:path";
import { writeFileAtomic } from "#main/shared/files.ts";
import { SIGNATURE_BYTES, verifyUpdateSignature } from "./signature.ts";

const DEADLINE_MS = 15_000;
const MAX_BYTES = 4096;

export interface ReleaseCheck {
  feed: string;
  publicKey: string;
  /** In the default browsing session: its filter, the system's trust store and the user's proxy all apply. */
  fetch: (address: string, request: RequestInit) => Promise<Response>;
}

/** "unread": the signature could not be fetched or stored, as without a network or on a full disk. */
export type ReleaseVerdict = "signed" | "refused" | "unread";

export async function checkRelease(file: unknown, check: ReleaseCheck): Promise<ReleaseVerdict> {
  if (typeof file !== "string" || file === "") return "refused";
  // Beside the payload, on the same disk and never in a folder that others write to.
  const signatureFile = `${file}.sig`;
  try {
    // The name comes from the manifest. Encoding it keeps the URL inside the feed's folder.
    const address = new URL(`${encodeURIComponent(basename(file))}.sig`, check.feed).href;
    const signature = await fetchSmall(address, check.fetch);
    if (signature?.length !== SIGNATURE_BYTES) return "refused";
    await writeFileAtomic(signatureFile, signature);
    const isSigned = await verifyUpdateSignature(file, signatureFile, check.publicKey);
    return isSigned ? "signed" : "refused";
  } catch (error) {
    return isRedirect(error) ? "refused" : "unread";
  } finally {
    await rm(signatureFile, { force: true }).catch(() => {});
  }
}

/** The feed answered, but pointed elsewhere. Neither Chromium nor Node gives this error a code. */
function isRedirect(error: unknown): boolean {
  return error instanceof Error && /redirect/i.test(`${error.message} ${String(error.cause)}`);
}

async function fetchSmall(
  address: string,
  fetch: ReleaseCheck["fetch"],
): Promise<Uint8Array | null> {
  const answer = await fetch(address, {
    headers: { "cache-control": "no-cache" },
    redirect: "error",
    credentials: "omit",
    signal: AbortSignal.timeout(DEADLINE_MS),
  });
  if (answer.status >= 500) throw new Error(`the feed answered ${answer.status}`);
  if (answer.status !== 200 || !answer.body) return null;
  const reader = answer.body.getReader();
  const parts: Uint8Array[] = [];
  let size = 0;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    size += part.value.length;
    if (size > MAX_BYTES) {
      await reader.cancel();
      return null;
    }
    parts.push(part.value);
  }
  return Buffer.concat(parts);
}
