/**
 * NAME     page-state: what the main window's pieces share
 * PURPOSE  state that several pieces write stands on one typed object
 * SCOPE    pageState
 */
import type { MoxelSkin, PublicSettings } from "#bridge/types/settings.ts";

export const pageState = {
  skin: "turquoise" as MoxelSkin,
  /** As last read; null until then, and when they could not be read. */
  settings: null as PublicSettings | null,
  /** An answer is being written. */
  streaming: false,
  /** Sent from this page, and not yet taken. */
  asked: null as string | null,
};
