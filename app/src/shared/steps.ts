/**
 * NAME     steps: moves a long activity from state to state, by its table
 * PURPOSE  The log tells where an activity stands, and an event that comes too late changes nothing.
 * SCOPE    Exports createStep.
 */
import type { Log } from "./log.ts";

/** The events that count in each state, and the state that each leads to. */
type Steps<State extends string, Event extends string> = Readonly<
  Record<State, Partial<Record<Event, State>>>
>;

export function createStep<State extends string, Event extends string>(
  log: Log,
  name: string,
  steps: Steps<State, Event>,
): (activity: { state: State }, event: Event) => void {
  return (activity, event) => {
    const to = steps[activity.state][event];
    if (!to) return log.warn(`${name}: "${event}" is ignored while ${activity.state}`);
    log.debug(`${name}: ${activity.state} → ${to}`);
    activity.state = to;
  };
}
