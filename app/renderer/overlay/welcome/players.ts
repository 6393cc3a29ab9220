/**
 * NAME     players: what the overlay needs from the players of Team Moxel's welcome
 * PURPOSE  The host works the same with the 2D and the 3D player.
 * SCOPE    Types only. The players are optional entries of `pieces`.
 */
import type { PlayOptions } from "#page/lib/moxel/team-welcome/player.ts";

export type WelcomeOptions = Omit<PlayOptions, "startAt">;

export interface WelcomeHandle {
  stop(why: string): void;
}

export interface WelcomePlayer {
  /** The height of the resident's feet, as a fraction of its box. */
  readonly FEET_FRAC: number;
  /** `startAt` is the scene time in ms. */
  play(options: PlayOptions): WelcomeHandle;
}

export interface WelcomePlayer3d {
  play(
    options: WelcomeOptions & {
      lib: unknown;
      /** Called instead of `onEnd` when the 3D scene cannot go on. */
      onFallback: (handOver: { at: number; reason: string }) => void;
    },
  ): WelcomeHandle;
}
