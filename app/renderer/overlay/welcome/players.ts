/**
 * NAME     players: what the overlay needs from the players of Team Moxel's welcome
 * PURPOSE  The host works the same with the 2D and the 3D player.
 * SCOPE    Types only. The players are optional entries of `pieces`.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";

export interface WelcomeOptions {
  reduceMotion: boolean;
  viewW: number;
  viewH: number;
  skin: MoxelSkin;
  /** Where the scene's Moxel must finish, in window points. */
  resident: { cx: number; feetY: number; w: number };
  voice: boolean;
  /** Played again from Settings. */
  isReplay: boolean;
  audioBase: string;
  onEnd: (why: string) => void;
}

export interface WelcomeHandle {
  stop(why: string): void;
}

export interface WelcomePlayer {
  /** The height of the resident's feet, as a fraction of its box. */
  readonly FEET_FRAC: number;
  /** `startAt` is the scene time in ms. */
  play(options: WelcomeOptions & { startAt?: number }): WelcomeHandle;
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
