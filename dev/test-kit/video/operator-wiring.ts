/**
 * NAME     operator-wiring: the Operator beside a Final Cut Pro of which a test tells what it shows
 */
import { createTestClock } from "#dev/test-kit/clock.ts";
import {
  createOperatorWiring,
  observedFrom,
  type OperatorWiringDeps,
} from "#main/editing/operator-wiring/index.ts";

const APP = "com.apple.FinalCut";

/** `title`: that of the editor's window. */
export function createTestWiring(title: string, given: Partial<OperatorWiringDeps> = {}) {
  const clock = createTestClock();
  const sent: { channel: string; offerId: string }[] = [];
  const vetoed: string[] = [];
  // Shared with the caller and spread anew at each `observe`, so a test that changes
  // `screen.windowTitle` changes what the next look finds.
  const screen = { windowTitle: title };
  const wiring = createOperatorWiring({
    clock,
    media: {} as OperatorWiringDeps["media"],
    resolveFinish: null,
    agentMode: () => true,
    caps: () => null,
    sessionStatus: () => "running",
    vetoSession: (id) => void vetoed.push(id),
    store: { get: () => null, set: () => {} },
    audit: () => {},
    // `push` returns the new length, which is at least 1, so each message is recorded and reported
    // as sent.
    sendToMain: (channel, { offerId }) => sent.push({ channel, offerId }) > 0,
    observe: ({ project }) => observedFrom({ app: APP, ...screen }, { project, bundles: [APP] }),
    catalog: () => null,
    finalCut: async () => ({ bundleId: APP }),
    editorApp: async () => null,
    openApp: async () => {},
    frontmost: async () => APP,
    ...given,
  });
  // Overrides in `given` come last: with its own `sendToMain`, `vetoSession` or `observe`, a test
  // leaves `sent`, `vetoed` or `screen` without effect.
  return { wiring, clock, sent, vetoed, screen };
}
