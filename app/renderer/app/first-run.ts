/**
 * NAME     first-run: where a new user begins
 * PURPOSE  Setup has no pages yet, so it finishes immediately and the app goes to its home surface.
 * SCOPE    startFirstRun; to be replaced by setup's own pages
 */
export async function startFirstRun(): Promise<void> {
  const settings: unknown = await window.ov.settingsGet();
  const isNew =
    typeof settings === "object" &&
    settings !== null &&
    "onboardingDone" in settings &&
    settings.onboardingDone === false;
  if (isNew) await window.ov.onboardingFinish();
}
