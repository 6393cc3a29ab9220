/**
 * NAME     tape-view: the rows of a run as the overlay's pill counts them
 * PURPOSE  The pill says how many steps were taken, so a row that is only being looked at does not count twice.
 * SCOPE    cuTapeView; pure
 */
import type { TapeRow } from "../exec-session/index.ts";

/** Leaves out rows that were made room for and never used. */
export const cuTapeView = (tape: readonly TapeRow[]): TapeRow[] =>
  tape.filter(({ status }) => status !== "pending").map((row) => ({ ...row }));
