/**
 * NAME     system-authorities: trusts the certificate authorities of the computer, as its browsers do
 * PURPOSE  A company that inspects HTTPS signs with an authority of its own, which only the computer's list holds.
 * SCOPE    isUnknownAuthority and trustSystemAuthorities, for the guarded fetch
 * NOTES    Every certificate is still checked. The speech sockets use the same list once it was read.
 */
import tls from "node:tls";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

/** Missing in older versions of Node, and in their types. */
interface Authorities {
  getCACertificates?: (type: "default" | "system") => string[];
  setDefaultCACertificates?: (certificates: readonly string[]) => void;
}

const log = createLog("certificates");

const UNKNOWN_AUTHORITY: readonly string[] = [
  "SELF_SIGNED_CERT_IN_CHAIN",
  "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
  "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
];

let isTrusted = false;

/** Did a request fail because nobody that we know has signed the server's certificate? */
export function isUnknownAuthority(error: unknown): boolean {
  return error instanceof Error && UNKNOWN_AUTHORITY.includes(errorCode(error.cause));
}

/** Returns false if the computer's list cannot be had. Reading it takes up to a second, so this waits for a need. */
export function trustSystemAuthorities(): boolean {
  isTrusted ||= addSystemAuthorities();
  return isTrusted;
}

function addSystemAuthorities(): boolean {
  const { getCACertificates, setDefaultCACertificates }: typeof tls & Authorities = tls;
  if (!getCACertificates || !setDefaultCACertificates) return false;
  try {
    setDefaultCACertificates([...getCACertificates("default"), ...getCACertificates("system")]);
    return true;
  } catch (error) {
    log.warn("the computer's authorities could not be read:", error);
    return false;
  }
}
