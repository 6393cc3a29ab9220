/**
 * NAME     account-change: tells when another account is in use, or none
 * PURPOSE  Nothing of one account's work stays on screen for the next.
 * SCOPE    onAccountChange
 */
export function onAccountChange(forget: () => void): void {
  const { ov } = window;
  let account: number | null = null;
  ov.on("auth:changed", ({ epoch }) => {
    if (epoch === account) return; // the same account, signed in again
    account = epoch;
    forget();
  });
  ov.sessionEpoch().then(
    (epoch) => (account ??= epoch),
    () => {}, // the next change of account tells it
  );
}
