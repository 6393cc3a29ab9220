/**
 * NAME     events: a typed notification from one feature to any number of others
 * PURPOSE  A feature can report what happened without knowing who listens.
 * SCOPE    Exports createEvent. A contract usually exposes only the event's `on`, as `onSomething`.
 * NOTES    Listeners run synchronously, in the order they were added. One that fails is logged and the rest still run.
 */
import { createLog } from "#main/shared/log.ts";

const log = createLog("events");

/** Adds a listener. Returns a function that removes it. */
export type Subscribe<Args extends unknown[] = []> = (
  listener: (...args: Args) => unknown,
) => () => void;

export interface Emitter<Args extends unknown[] = []> {
  on: Subscribe<Args>;
  emit: (...args: Args) => void;
}

/** `name` identifies the event in the log. */
export function createEvent<Args extends unknown[] = []>(name: string): Emitter<Args> {
  let listeners: readonly ((...args: Args) => unknown)[] = [];
  const report = (error: unknown) => log.error(`a listener of ${name} failed:`, error);
  return {
    on(listener) {
      listeners = [...listeners, listener];
      return () => {
        listeners = listeners.filter((other) => other !== listener);
      };
    },
    emit(...args) {
      for (const listener of listeners) {
        try {
          const result = listener(...args);
          if (result instanceof Promise) result.catch(report);
        } catch (error) {
          report(error);
        }
      }
    },
  };
}
