/**
 * NAME     wires: the list of features, in start order
 * PURPOSE  Shows in one place what the app is made of, and derives the types by which wires declare their needs.
 * SCOPE    WIRES for `boot`; Needs for every `<feature>/wire.ts`. Core (core/contract.ts) is built first and is not listed.
 * NOTES    To add a feature, write `notes/contract.ts` (the interface `Notes`) and `notes/wire.ts`:
 *
 *            export const needs = ["input", "tts"] as const;
 *            export function wire(core: Core, { input, tts }: Needs<typeof needs>): Notes {
 *              const notes = createNotes({ folder: core.dataFolder, say: tts.speech.playTtsForText });
 *              input.shortcuts.contribute({ notetaker: () => notes.toggle() });
 *              core.onStartup("home", () => notes.warmUp());
 *              core.onQuit("stores", () => notes.close());
 *              return notes;
 *            }
 *
 *          Then add one line below, after everything that it needs. `wire` is synchronous and runs once the shell is
 *          ready; asynchronous set-up goes into `core.onStartup`. Work that the shell wants done before it is ready
 *          (registering a scheme) goes into core/prepare.ts.
 *
 *          Two features that call each other: the later one lists the earlier one in `needs` and calls it directly.
 *          The earlier one calls back through its own contract, in one of two ways:
 *          - to notify, with an event (core/events.ts): `tts.onBandChanged((phase) => …)`
 *          - to get an answer, with a part that the later one supplies (core/parts.ts): `answer.parts.contribute({ … })`
 *
 *          A feature that can be off returns null from its line and is never imported. Others list it in
 *          `export const optional = […] as const`, take `Needs<typeof needs, typeof optional>`, and import only its
 *          contract, as types.
 */
import { videoEditingParked } from "#main/editing/park.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";

export const WIRES = {
  codingTool: () => (isRealPackaged() ? null : import("./coding-tool/wire.ts")),
  input: () => import("./input/wire.ts"),
  stt: () => import("./talk/stt-facts.ts"),
  onDevice: () => (isRealPackaged() ? null : import("./on-device/wire.ts")),
  training: () => import("./on-device/wire-training.ts"),
  host: () => import("./host/wire.ts"),
  updater: () => import("./updater/wire.ts"),
  menu: () => import("./menu/wire.ts"),
  answer: () => import("./answer/wire.ts"),
  knowledge: () => import("./knowledge/wire.ts"),
  projects: () => import("./projects/wire.ts"),
  tts: () => import("./tts/wire.ts"),
  talk: () => import("./talk/wire.ts"),
  home: () => import("./home/wire.ts"),
  marking: () => import("./marking/wire.ts"),
  walkthrough: () => import("./walkthrough/wire.ts"),
  skills: () => import("./skills/wire.ts"),
  dictation: () => import("./dictation/wire.ts"),
  hold: () => import("./talk/wire-hold.ts"),
  routing: () => import("./routing/wire.ts"),
  sources: () => import("./knowledge/wire-sources.ts"),
  connectors: () => import("./knowledge/wire-connectors.ts"),
  agent: () => import("./agent/wire.ts"),
  notetaker: () => import("./notetaker/wire.ts"),
  recordingConsent: () => import("./notetaker/wire-consent.ts"),
  liveCues: () => import("./notetaker/wire-live-cues.ts"),
  callWatch: () => import("./notetaker/wire-calls.ts"),
  tasks: () => import("./tasks/wire.ts"),
  agentRuns: () => import("./agent/wire-runs.ts"),
  conversation: () => import("./talk/wire-conversation.ts"),
  utterance: () => import("./talk/wire-utterance.ts"),
  board: () => import("./talk/wire-board.ts"),
  onboarding: () => import("./onboarding/wire.ts"),
  nativePanels: () => import("./native-panels/wire.ts"),
  video: () =>
    videoEditingParked({ packaged: isRealPackaged(), env: process.env })
      ? null
      : import("./video/wire.ts"),
  videoChannels: () => import("./video/wire-channels.ts"),
};

export type FeatureName = keyof typeof WIRES;

type WireOf<Name extends FeatureName> = NonNullable<Awaited<ReturnType<(typeof WIRES)[Name]>>>;

/** What each feature's `wire` returns: the interface in its contract.ts. */
export type Features = { [Name in FeatureName]: ReturnType<WireOf<Name>["wire"]> };

/** The second argument of a `wire`. */
export type Needs<
  Required extends readonly FeatureName[],
  Optional extends readonly FeatureName[] = [],
> = Pick<Features, Required[number]> & Partial<Pick<Features, Optional[number]>>;
