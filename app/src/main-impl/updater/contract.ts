/**
 * NAME     contract: the app's own updates
 * PURPOSE  The menu shows the updater's state and can start a check or a restart.
 * SCOPE    Types only; the `updater` feature. To delay a restart, contribute to `core.busy`.
 */
import type { RestartAnswer, UpdateState } from "#bridge/types/update.ts";
import type { Updater } from "#main/services/updater/updater.ts";
import type { Subscribe } from "../core/events.ts";

export interface Updates extends Pick<Updater, "state"> {
  /** Checks for a newer build, and tells the user the result. */
  readonly check: () => Promise<void>;
  /** Restarts into the staged update, or tells the user what the restart is waiting for. */
  readonly installNow: () => RestartAnswer;
  readonly onStateChanged: Subscribe<[state: UpdateState]>;
}
