/**
 * NAME     page-state: state shared by the main window's modules
 * PURPOSE  State that several modules write lives on one typed object.
 * SCOPE    pageState
 */
import type { MoxelSkin, PublicSettings } from "#bridge/types/settings.ts";

export const pageState = {
  skin: "turquoise" as MoxelSkin,
  /** As last read; null until then, and when they could not be read. */
  settings: null as PublicSettings | null,
  /** An answer is being written. */
  streaming: false,
  /** The question sent from this page whose answer has not started yet. */
  asked: null as string | null,
};
