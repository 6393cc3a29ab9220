/**
 * NAME     page-state: state shared by the main window's modules
 * PURPOSE  State that several modules write lives on one typed object.
 * SCOPE    pageState
 */
import type { AccountStatus } from "#bridge/types/account.ts";
import type { ModelCatalogue } from "#bridge/types/models.ts";
import type { MoxelSkin, PageSettings } from "#bridge/types/settings.ts";

export const pageState = {
  skin: "turquoise" as MoxelSkin,
  /** As last read or saved; null until a read has worked. */
  settings: null as PageSettings | null,
  /** Null until the first answer about the account. */
  auth: null as AccountStatus | null,
  catalogue: {} as ModelCatalogue,
  /** The window is open. While it is hidden, its page keeps running. */
  windowOpen: false,
  /** Notes are being taken, as the main process last reported. */
  listening: false,
  /** An answer is being written. */
  streaming: false,
  /** The question sent from this page whose answer has not started yet. */
  asked: null as string | null,
};
