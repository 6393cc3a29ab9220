/**
 * NAME     first-run: where a new user begins
 * PURPOSE  nobody waits for a setup that has no pages yet: it ends at once, and the app goes where it lives
 * SCOPE    startFirstRun; setup's own pages take its place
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
