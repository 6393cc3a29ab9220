/**
 * NAME     ended: detects a run that ended on a step that only the user may take
 * PURPOSE  The user is then told to take that step, and not that something failed.
 * SCOPE    Exports endedNeedingYou.
 */
export interface EndedRun {
  ok?: unknown;
  reason?: unknown;
  results?: readonly ({ ok?: unknown; reason?: unknown; detail?: unknown } | null)[] | null;
}

export function endedNeedingYou(result: EndedRun | null | undefined): boolean {
  if (result?.ok !== true && (result?.reason === "needs-you" || result?.reason === "needs-user"))
    return true;
  const last = result?.results?.at(-1);
  if (!last || last.ok === true) return false;
  const handedBack = last.reason === "needs-you" || last.reason === "secure-input";
  return handedBack || (last.reason === "policy-denied" && last.detail === "needs-you");
}
