/**
 * NAME     next-update-step: the one next action towards a newer build
 * PURPOSE  the gateway refused this build and the user said "Update": whatever the updater is at, one tap goes on from there
 * SCOPE    nextUpdateStep, UPDATE_PAGE_PATH; for the composition root's update step
 */
/** Of the sign-in site: the newest build for a copy that cannot update itself. */
export const UPDATE_PAGE_PATH = "/download";

export type UpdateStep = "install" | "download" | "check" | "wait" | "open-page";

const STEPS = new Map<unknown, UpdateStep>([
  ["ready", "install"],
  ["available", "download"],
  ["idle", "check"],
  ["checking", "wait"],
  ["downloading", "wait"],
]);

/** After a refused signature always the page: a later check may still have found something. */
export function nextUpdateStep(
  state: { status?: unknown; poisoned?: unknown } | null | undefined,
): UpdateStep {
  if (!state || state.poisoned) return "open-page";
  return STEPS.get(state.status) ?? "open-page";
}
