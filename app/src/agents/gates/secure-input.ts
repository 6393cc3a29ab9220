/**
 * NAME     secure-input: detects that the front app has secure keyboard entry on
 * PURPOSE  A run sends no keys while the system is masking typed input.
 * SCOPE    Exports secureInputNeedsYou.
 */
export interface SecureInputRecord {
  /** Null when the input helper cannot tell. */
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
