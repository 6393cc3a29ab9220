/**
 * NAME     account-moves: what each domain does when the stores pass to another account
 * PURPOSE  whoever keeps something of an account says himself how it goes; nobody keeps one list of it all
 * SCOPE    createAccountMoves; domains use `root.onAccountMove(moment, step)`, account/switch.ts runs the moments
 * NOTES    steps run in the order they were added and at once; a failing one never stops the next
 */

/** In this order. */
export type AccountMoment =
  /** The stores still are the last account's: whatever of it is not saved yet is saved now. */
  | "leaving"
  /** Every question that waits for its answer is answered no. Runs at every sign-out, even with nothing to leave. */
  | "asks"
  /** The stores are the next one's: what this process holds of the last one goes. Nothing on disk is deleted. */
  | "forget"
  /** The next one's own context is read. */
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
      const failed = (error: unknown) => console.error(`[account] ${wanted}:`, error);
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
