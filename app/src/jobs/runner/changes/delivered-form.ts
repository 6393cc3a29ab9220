/**
 * NAME     delivered-form: keeps an edit as it was delivered, while a change to it is read or made
 * PURPOSE  A change that fails, is stopped or is cut short by a quit must not cost the edit that it changes.
 */
import type { JobRecord } from "../types.ts";

const MAX_KEPT_STATE = 2 * 1024 * 1024;

export function keepDelivered(record: JobRecord): void {
  const { state, summary, written } = record;
  if (state.length <= MAX_KEPT_STATE) {
    record.delivered = { state, summary, written: [...written] };
  } else delete record.delivered; // it may be an earlier version
}

/** The record as it was delivered, also when a change to it was begun and not finished. */
export function deliveredForm(record: JobRecord): JobRecord | null {
  if (record.status === "done") return record;
  const { delivered, reason: _reason, replan: _replan, ...kept } = record;
  if (!delivered) return null;
  const written = [...delivered.written];
  const sent = { pending: null, made: null, revision: null };
  return { ...kept, ...delivered, ...sent, written, status: "done" };
}
