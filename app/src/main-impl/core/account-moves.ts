/**
 * NAME     account-moves: the steps that features run when the account changes
 * PURPOSE  Each feature cleans up its own per-account state, so there is no central list of it.
 * SCOPE    createAccountMoves. Features call `core.onAccountMove(moment, step)`; account/switch.ts runs the moments.
 * NOTES    Steps run synchronously, in the order they were added. One that fails does not stop the rest.
 */
import { createLog } from "#main/shared/log.ts";

const log = createLog("account");

/** In this order. */
export type AccountMoment =
  /** The stores still belong to the previous account. Save anything unsaved now. */
  | "leaving"
  /** Decline every pending question. Also runs at a sign-out that changes no folder. */
  | "asks"
  /** The stores belong to the next account. Drop what is held in memory for the previous one. */
  | "forget"
  /** Load the next account's context. */
  | "enter";

export interface AccountMoves {
  onAccountMove(moment: AccountMoment, step: () => unknown): void;
  runAccountMoves(moment: AccountMoment): void;
}

export function createAccountMoves(): AccountMoves {
  const steps: { moment: AccountMoment; step: () => unknown }[] = [];
  return {
    onAccountMove: (moment, step) => void steps.push({ moment, step }),
    runAccountMoves(wanted) {
      const failed = (error: unknown) => log.error(`${wanted}:`, error);
      for (const { moment, step } of steps) {
        if (moment !== wanted) continue;
        try {
          Promise.resolve(step()).catch(failed);
        } catch (error) {
          failed(error);
        }
      }
    },
  };
}
