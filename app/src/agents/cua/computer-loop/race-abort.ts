/**
 * NAME     race-abort: stops waiting for something as soon as the run is stopped
 * PURPOSE  A card, an overlay or the character may never answer.
 * SCOPE    raceAbort; pure
 */
/** Resolves as `value` does, or with `onAbort` if it rejects or the signal is aborted first. */
export function raceAbort<T, A>(
  value: T | Promise<T>,
  signal: AbortSignal,
  onAbort: A,
): Promise<T | A> {
  if (signal.aborted) return Promise.resolve(onAbort);
  return new Promise((resolve) => {
    const stop = (): void => resolve(onAbort);
    signal.addEventListener("abort", stop, { once: true });
    void Promise.resolve(value)
      .then(resolve, stop)
      .finally(() => signal.removeEventListener("abort", stop));
  });
}
