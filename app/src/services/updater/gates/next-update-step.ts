/**
 * NAME     next-update-step: picks the next action towards a newer build
 * PURPOSE  After the gateway refuses this build, one tap on "Update" continues from the updater's current state.
 * SCOPE    nextUpdateStep and UPDATE_PAGE_PATH, for the composition root's update step.
 */
/** Path of the download page on the sign-in site, for a copy that cannot update itself. */
export const UPDATE_PAGE_PATH = "/download";

export type UpdateStep = "install" | "download" | "check" | "wait" | "open-page";

const STEPS = new Map<unknown, UpdateStep>([
  ["ready", "install"],
  ["available", "download"],
  ["idle", "check"],
  ["checking", "wait"],
  ["downloading", "wait"],
]);

/** After a refused signature the step is always the download page. */
export function nextUpdateStep(
  state: { status?: unknown; poisoned?: unknown } | null | undefined,
): UpdateStep {
  if (!state || state.poisoned) return "open-page";
  return STEPS.get(state.status) ?? "open-page";
}
