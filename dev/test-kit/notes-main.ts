/**
 * NAME     notes-main: the main process's half of the Notes page
 * PURPOSE  The page is tested against the real stores and channels. Only the sound, the calendar and the model are missing.
 * SCOPE    createNotesMain, for tests of the Notes page
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { PayloadOf, PushChannel } from "#bridge/channels.ts";
import { createOv } from "#bridge/main/ov.ts";
import type { LiveTurn, SavedSession, SpeakerSuggestion } from "#bridge/types/notes.ts";
import { bindChannels, type BridgeIpc } from "#bridge/wire.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { registerSessionContextIpc } from "#main/notetaker/ipc/session-context.ts";
import { registerSessionsIpc } from "#main/notetaker/ipc/sessions.ts";
import { registerTranscriptRecordIpc } from "#main/notetaker/ipc/transcript-record.ts";
import { createRecapStore } from "#main/notetaker/recap-store.ts";
import { createDiscussions, type Discussion } from "#main/notetaker/recording/discussion.ts";
import { createListenState } from "#main/notetaker/recording/listen-state.ts";
import { createRecords } from "#main/notetaker/recording/records.ts";
import { createSessionFiles } from "#main/notetaker/session-files.ts";
import { createSessions } from "#main/notetaker/sessions.ts";
import { registerListenIpc } from "#main/speech/ipc/listen.ts";
import { createTestChannels } from "./channels.ts";
import { createTestSecureStore } from "./settings.ts";

/** Its timers are the page's, so that a test moves both with one clock. */
const clock = {
  now: () => Date.now(),
  after(ms: number, task: () => void) {
    const timer = setTimeout(task, ms);
    return () => clearTimeout(timer);
  },
};

export function createNotesMain(folder: () => string) {
  const state = { account: "ada", epoch: 1, isDiskFull: false, unsaved: [] as string[] };
  const channels = createTestChannels();
  const listeners = new Map<string, ((event: unknown, payload: never) => void)[]>();
  const push = <C extends PushChannel>(channel: C, payload?: PayloadOf<C>) => {
    for (const listener of listeners.get(channel) ?? [])
      listener(null, structuredClone(payload) as never);
  };
  const send = push as Send;
  const ipc: BridgeIpc = {
    // Requests that have no part in the notes are not answered.
    async invoke(channel, ...args) {
      const asked = channels.ask(channel as never, ...structuredClone(args));
      const answer = await asked.catch((error: Error) => {
        if (error.message.startsWith("No handler")) return null;
        throw error;
      });
      return structuredClone(answer) as never;
    },
    send() {},
    on: (channel, listener) =>
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  };

  const baseDir = () => {
    const own = join(folder(), state.account);
    mkdirSync(own, { recursive: true });
    return own;
  };
  const secureStore = createTestSecureStore("ada");
  const stored = createSessions({ secureStore, baseDir });
  const sessions: typeof stored = {
    ...stored,
    saveSession(record) {
      if (state.isDiskFull) throw new Error("disk full");
      return stored.saveSession(record);
    },
  };
  const discussions = createDiscussions({
    clock,
    send,
    newId: sessions.newId,
    micKeys: () => [],
    ntInvitedNames: () => [],
  });
  const records = createRecords({
    clock,
    sessions,
    discussions,
    isRecording: (discussion) => discussion === discussions.current() && listening.capturing(),
    provider: () => "test",
    saved(id, isNews) {
      if (isNews) push("session:saved", { id });
    },
    unsaved: (why) => void state.unsaved.push(why),
  });
  let refuse = (_hadNone: boolean) => {};
  const listening = createListenState({
    send,
    discussions,
    records,
    refusal: () => null,
    startEars: () => ({
      mode: "hosted",
      finish: () => new Promise(() => {}),
      disable() {},
      stop() {},
    }),
    meeting: { start: (refused = () => {}) => void (refuse = refused), stop: async () => {} },
    native: {
      startNativeMicCapture: () => false,
      startNativeSystemCapture: () => false,
      stop() {},
    },
    micWait: { begin() {}, cancel() {} },
    watchdog: { reset() {} },
    recap: () => undefined,
    neighbours: { started() {}, digest: () => "", stopped() {} },
  });

  const { registry, fromTrustedFrame } = channels;
  const shared = { channels: registry, fromTrustedFrame, getEpoch: () => state.epoch };
  registerSessionsIpc({ ...shared, sessions, records, meetingIndex: { invalidate() {} } });
  registerTranscriptRecordIpc({
    ...shared,
    send,
    discussion: discussions.current,
    discussions,
    sessions,
    records,
    capturing: listening.capturing,
  });
  registerSessionContextIpc({
    ...shared,
    files: createSessionFiles({ store: createRecapStore(secureStore), baseDir }),
    warmProvider() {},
  });
  registerListenIpc({
    ...shared,
    capturing: listening.capturing,
    meetingEngine: () => "hosted-batch",
    applyListenState: listening.applyListenState,
    lastWords: async () => true,
    pushAudio() {},
    speechMode: () => "hosted",
    discussion: discussions.current,
    getNativeSystemActive: () => true,
    farSideCapture: () => "native",
    armFarSide() {},
  });

  return {
    ov: createOv(bindChannels(ipc), { platform: "darwin", pathOfFile: () => "" }),
    push,
    state,
    sessions,
    /** Oldest first. */
    records: (): SavedSession[] =>
      sessions
        .listIds(Infinity)
        .toReversed()
        .flatMap((id) => sessions.loadSession(id) ?? []),
    capturing: listening.capturing,
    start(): Discussion {
      listening.applyListenState(true);
      return discussions.current();
    },
    stop: () => void listening.applyListenState(false),
    /** Nothing came from the microphone. */
    undo: listening.undo,
    /** The gateway refuses the start, for example because the month's hours have run out. */
    refuse: () => refuse(true),
    say(text: string, turn: Partial<LiveTurn> = {}, discussion = discussions.current()): void {
      const spoken = { channel: "them", speaker: "Speaker 2", text, ...turn } as const;
      const heard = discussion.transcript.add(discussion.renames.apply(spoken));
      if (!heard) return;
      const { screenName } = turn;
      if (screenName) discussion.screenNames.set(heard, screenName);
      records.changed(discussion);
      push("speech:turn", {
        ...heard,
        discussion: discussion.id,
        ...(screenName && { screenName }),
      });
    },
    summarise(discussion: Discussion, text: string, speakers: SpeakerSuggestion[] = []): void {
      discussion.summary = { notes: text, speakers };
      records.changed(discussion);
      records.save();
      push("notes:auto-recap", { id: discussion.id, notes: text, speakers });
    },
    signIn(account: string): void {
      records.save();
      discussions.forget();
      records.forget();
      listening.forget();
      state.account = account;
      state.epoch += 1;
      push("auth:changed", { epoch: state.epoch } as PayloadOf<"auth:changed">);
    },
    /** The user has asked for another summary. */
    allowSummary: () => records.allowSummary(discussions.current().id),
    /** The page is loaded again. */
    forgetListeners: () => listeners.clear(),
  };
}
