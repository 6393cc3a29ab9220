/*
 * Gives orders to one shared handler whose stubs write into a single log, so a test can compare
 * what was said, shown, started and stopped, and in which order. The state object decides how the
 * stubs answer. A start that was heard aloud waits until the test resolves the spoken promise,
 * while one that was only shown goes on within the same call.
 */
import { beforeEach, expect, test } from "vitest";
import { deferred } from "#main/shared/async.ts";
import { NOTES_LINES } from "../words.ts";
import { createNotesByVoice } from "./by-voice.ts";

const state = { isOn: false, isVoiceOn: true, isRefused: false };
let log: string[];
let spoken: ReturnType<typeof deferred<boolean>>;
// The handler is built once, but its stubs read these variables at each call, so the fresh values
// reach it.
beforeEach(() => {
  Object.assign(state, { isOn: false, isVoiceOn: true, isRefused: false });
  log = [];
  spoken = deferred();
});

const byVoice = createNotesByVoice({
  send: (_channel, ...[payload]) => void log.push(`notice ${JSON.stringify(payload)}`),
  listening: { capturing: () => state.isOn },
  applyListenState(on, call) {
    log.push(on ? `start for ${call}` : "stop");
    return (state.isOn = on);
  },
  neighbours: {
    callWatch: { takeOffer: () => "zoom" } as never,
    consent: { noticeStillTaking: () => log.push("still taking") } as never,
  },
  refusedBeforeStart: () => (state.isRefused ? { spoken: "No.", shown: "No microphone." } : null),
  say(line, { notice = line } = {}) {
    log.push(state.isVoiceOn ? line : notice);
    return state.isVoiceOn ? { heard: true, done: spoken.promise } : { heard: false };
  },
});

test("the recording begins once Moxel has finished speaking, and answers the call's offer", async () => {
  byVoice("start");
  expect(log).toEqual([NOTES_LINES.taking]);
  spoken.resolve(false); // cut off
  // The handler attached its callback to this promise first, so it has run by the time the test
  // continues.
  await spoken.promise;
  expect(log.slice(1)).toEqual(["start for zoom"]);
});

test("a start made in another way meanwhile is not doubled", async () => {
  byVoice("start");
  state.isOn = true;
  spoken.resolve(true);
  await spoken.promise;
  expect(log).toEqual([NOTES_LINES.taking]);
});

// A refusal that was heard leaves two entries, the spoken line and then the error notice. With the
// voice off the reason was already shown, so no second notice follows.
test.each([
  { command: "start", now: { isVoiceOn: false }, said: [NOTES_LINES.taking, "start for zoom"] },
  { command: "start", now: { isOn: true }, said: [NOTES_LINES.already, "still taking"] },
  {
    command: "start",
    now: { isRefused: true },
    said: ["No.", 'notice {"message":"No microphone.","kind":"error"}'],
  },
  { command: "start", now: { isRefused: true, isVoiceOn: false }, said: ["No microphone."] },
  { command: "stop", now: { isOn: true }, said: ["stop", NOTES_LINES.stopped] },
] as const)("$command with $now", ({ command, now, said }) => {
  Object.assign(state, now);
  byVoice(command);
  expect(log).toEqual(said);
});

test("a typed order is answered without a sound", () => {
  // The spoken promise stays unresolved here, so the start entry shows that a typed order waits
  // for no speech.
  byVoice("start", { isTyped: true });
  byVoice("stop", { isTyped: true });
  const shown = (message: string) => `notice ${JSON.stringify({ message })}`;
  expect(log).toEqual([
    shown(NOTES_LINES.taking),
    "start for zoom",
    "stop",
    shown(NOTES_LINES.stopped),
  ]);
});
