/**
 * NAME     secure-input: is the app in front taking a secret from the keyboard?
 * PURPOSE  no key of a run goes where the system itself hides what is typed
 * SCOPE    secureInputNeedsYou
 */
export interface SecureInputRecord {
  /** null when the executor cannot say */
  secure: boolean | null;
  /** the process that holds secure entry, when known */
  holderPid?: number | null;
  frontPid?: number | null;
}

export function secureInputNeedsYou({ secure, holderPid, frontPid }: SecureInputRecord): boolean {
  if (secure !== true) return false;
  const known = typeof holderPid === "number" && Number.isInteger(holderPid) && holderPid > 0;
  return !known || holderPid === frontPid;
}
