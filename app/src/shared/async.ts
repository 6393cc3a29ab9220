/**
 * NAME     async: promises that wait, time out or are settled from outside
 * PURPOSE  Every wait runs on an injected clock, so that tests can skip it.
 * SCOPE    Exports sleep, withTimeout and deferred.
 */
import type { Clock } from "./clock.ts";

type Timers = Pick<Clock, "after">;

export interface Deferred<T> {
  readonly promise: Promise<T>;
  resolve(value: T): void;
  reject(reason: unknown): void;
}

/** Resolves after `ms`. Rejects with the signal's reason if it is aborted first. */
export function sleep(clock: Timers, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const onAbort = (): void => {
      cancel();
      reject(signal?.reason);
    };
    const cancel = clock.after(ms, () => {
      signal?.removeEventListener("abort", onAbort);
      resolve();
    });
    signal?.addEventListener("abort", onAbort, { once: true });
  });
}

/** Settles as `work` does, or resolves to null after `ms`. The work itself is not cancelled. */
export function withTimeout<T>(clock: Timers, ms: number, work: Promise<T>): Promise<T | null> {
  return new Promise((resolve, reject) => {
    const cancel = clock.after(ms, () => resolve(null));
    void work.then(resolve, reject).finally(cancel);
  });
}

/** Stands in for `Promise.withResolvers`, which Node 20 lacks. */
export function deferred<T>(): Deferred<T> {
  let settle: Pick<Deferred<T>, "resolve" | "reject"> | undefined;
  const promise = new Promise<T>((resolve, reject) => {
    settle = { resolve, reject };
  });
  return {
    promise,
    resolve: (value) => settle?.resolve(value),
    reject: (reason) => settle?.reject(reason),
  };
}
