/**
 * NAME     session-chip: shows that a guided walkthrough is watching the frontmost app
 * PURPOSE  The user always knows when the screen is being read.
 * SCOPE    startSessionChip
 */
import type { GuidedSession } from "#bridge/types/overlay.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { make } from "#page/lib/dom/make.ts";
import { api } from "../bridge.ts";
import { endGuidedScene } from "../scene/index.ts";

/**
 * The limit counts the ellipsis: a goal of 61 characters is passed to cutText with a limit of 57,
 * while one of exactly 60 is shown whole.
 */
const GOAL_MAX = 60;
let chip: HTMLElement | null = null;

export function startSessionChip(): void {
  // Each message carries the session's whole state, so a repeated one simply redraws the chip. Any
  // status but "done" keeps it up.
  api()?.on("overlay:session-start", (session) => {
    if (session.status === "done") {
      removeSessionChip();
      endGuidedScene(session.id);
    } else showSessionChip(session);
  });
}

export function showSessionChip({ goal, status }: GuidedSession): void {
  const about = goal.length > GOAL_MAX ? `${cutText(goal, GOAL_MAX - 3)}…` : goal || "Watching";
  const isPaused = status === "paused";
  const next = make(
    document,
    "div",
    { class: isPaused ? "moxel-session-chip is-paused" : "moxel-session-chip" },
    make(document, "span", { class: "moxel-session-dot" }),
    make(
      document,
      "span",
      { class: "moxel-session-label" },
      `${isPaused ? "Moxel paused" : "Moxel watching"} · ${about}`,
    ),
  );
  // The chip is rebuilt for each update. Dropping the old element before `chip` is reassigned
  // keeps at most one in the page, since nothing else refers to it.
  chip?.remove();
  document.body.append(next);
  chip = next;
}

export function removeSessionChip(): void {
  chip?.remove();
  chip = null;
}
