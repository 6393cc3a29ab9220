/**
 * NAME     page-state: what the main window's pieces share
 * PURPOSE  state that several pieces write stands on one typed object
 * SCOPE    pageState
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";

export const pageState: { skin: MoxelSkin } = {
  skin: "turquoise",
};
