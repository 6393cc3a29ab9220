/**
 * NAME     contract: the hooks of first-run setup
 * PURPOSE  Onboarding features decide what plays when setup ends.
 * SCOPE    Types only; the `host` feature.
 */
import type { Parts } from "../core/parts.ts";

export interface Host {
  readonly parts: Parts<HostParts>;
}

export interface HostParts {
  clearOnboardingDemo: () => unknown;
  /** Returns whether the team's welcome will play. */
  scheduleTeamWelcome: (why: "first-run") => boolean;
  scheduleGreeting: (why: "first-run" | "start") => unknown;
}
