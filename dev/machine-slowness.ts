/**
 * NAME     machine-slowness: how much longer work takes on this machine while it is busy
 * PURPOSE  A stand-in that judges by time must not take a busy machine for a person's pause, or for a failure.
 * SCOPE    Exports machineSlowness.
 */
import { availableParallelism, loadavg } from "node:os";

/** Returns how many processes compete for each core, and at least 1. */
export function machineSlowness(): number {
  return Math.max(1, (loadavg()[0] ?? 1) / availableParallelism());
}
