/**
 * NAME     pass-hold: whether a reply may still turn out to be PASS
 * PURPOSE  A meeting lane shows nothing before its model has decided to say something.
 * SCOPE    passUndecided
 * NOTES    "PASS" itself is undecided: it may go on as "PASS it to finance".
 */
export const passUndecided = (text: string): boolean =>
  "PASS".startsWith(text.trim().toUpperCase());
