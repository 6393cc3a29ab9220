import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { ProviderHandle, StreamParams } from "#main/providers/types.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { deferred } from "#main/shared/async.ts";
import { createAutoRecap } from "./auto-recap.ts";
import { Discussion } from "./recording/discussion.ts";

const REPLY = "## In short\nThe release ships on Friday.";

function rig() {
  const clock = createTestClock();
  const requests: {
    params: StreamParams;
    reply: (text: string) => Promise<void>;
    fail: (error: Error) => void;
  }[] = [];
  const filed: string[] = [];
  const pushed: unknown[] = [];
  const answered: string[] = [];
  const failed: unknown[] = [];
  const state = {
    current: new Discussion(1, "first"),
    ready: true,
    isRecording: false,
    isKept: true,
  };
  const stream: ProviderHandle["stream"] = async (params) => {
    const answer = deferred<string>();
    requests.push({
      params,
      fail: (error) => answer.reject(error),
      async reply(text) {
        answer.resolve(text);
        await clock.advance(0);
      },
    });
    const text = await answer.promise;
    params.onToken?.(text);
    return text;
  };
  const recap = createAutoRecap({
    clock,
    send: (_channel, ...payload) => void pushed.push(...payload),
    settings: () => ({ ...DEFAULTS, userName: "Ada" }) as never,
    createProvider: () => ({ ready: state.ready, stream }),
    sessionId: () => "s1",
    invitedTo: () => ["Ana Ruiz"],
    digestOf: () => "",
    isRecording: (discussion) => state.isRecording && discussion === state.current,
    isKept: (discussion) => state.isKept || discussion === state.current,
    file: ({ id, summary }) => void filed.push(`${id}: ${summary?.notes}`),
    answered: (_discussion, notes) => void answered.push(notes),
    failed: (error) => void failed.push(error),
  });
  return { clock, recap, requests, filed, pushed, answered, failed, state };
}

function talk(discussion: Discussion, count: number, from = 0): void {
  for (let i = from; i < from + count; i++) {
    const speaker = i % 2 ? "You" : "Speaker 2";
    const channel = i % 2 ? "you" : "them";
    discussion.transcript.add({ channel, speaker, ts: (i + 1) * 10_000, text: `line ${i}` });
  }
}

test("a summary that comes after the next start goes to its own discussion", async () => {
  const { recap, requests, filed, pushed, state } = rig();
  const first = state.current;
  talk(first, 5);
  void recap.maybeAutoRecap(first);
  state.current = new Discussion(2);
  await requests[0]?.reply(`${REPLY}\n[SPEAKERS: Speaker 2=Ana Ruiz; Speaker 3=Eve]`);
  expect(filed).toEqual([`first: ${REPLY}`]);
  const speakers = [{ label: "Speaker 2", name: "Ana Ruiz", from: "invite" }];
  expect(pushed).toEqual([{ id: "first", notes: REPLY, speakers }]);
  expect(requests[0]?.params.prompt?.input).toMatchObject({ userName: "Ada", names: ["Ana Ruiz"] });
});

test("one request runs at a time, and turns that arrive meanwhile bring one more", async () => {
  const { recap, requests, filed, state } = rig();
  talk(state.current, 4);
  expect(recap.maybeAutoRecap(state.current)).toBeUndefined();
  talk(state.current, 1, 4);
  void recap.maybeAutoRecap(state.current);
  void recap.maybeAutoRecap(state.current);
  talk(state.current, 1, 5);
  void recap.maybeAutoRecap(state.current);
  talk(state.current, 1, 6);
  void recap.maybeAutoRecap(state.current);
  expect(requests).toHaveLength(1);
  await requests[0]?.reply(REPLY);
  expect(requests).toHaveLength(2);
  expect(requests[1]?.params.prompt?.input["transcript"]).toContain("line 6");
  await requests[1]?.reply("[NO_NOTES]");
  expect(filed).toEqual([`first: ${REPLY}`]);
  expect(requests).toHaveLength(2);
});

test("an answer settles the summary, also when there is nothing to note, and a failure does not", async () => {
  const { recap, requests, pushed, answered, state } = rig();
  talk(state.current, 5);
  for (const reply of ["", "[NO_NOTES]", "[NO_NOTES]\n[SPEAKERS:none]", REPLY]) {
    void recap.maybeAutoRecap(state.current);
    await requests.at(-1)?.reply(reply);
  }
  expect(answered).toEqual(["", "", REPLY]);
  expect(pushed).toHaveLength(1);
});

test("a failure is reported once, and only to a user who asked for the summary", async () => {
  const { recap, requests, failed, state } = rig();
  talk(state.current, 5);
  void recap.maybeAutoRecap(state.current);
  await requests[0]?.reply("");
  expect(failed).toEqual([]);

  void recap.maybeAutoRecap(state.current);
  talk(state.current, 1, 5);
  recap.requestRecap(state.current);
  await requests[1]?.reply("");
  expect(failed).toEqual([]); // the text that the user asked about comes next
  const offline = new Error("offline");
  requests[2]?.fail(offline);
  await vi.waitFor(() => expect(failed).toEqual([offline]));

  recap.requestRecap(state.current);
  await requests[3]?.reply(REPLY);
  void recap.maybeAutoRecap(state.current);
  await requests[4]?.reply("");
  expect(failed).toHaveLength(1);

  state.ready = false;
  recap.requestRecap(state.current);
  expect(failed[1]).toMatchObject({ code: "auth_required" });
});

test("a user who asks for a summary of very little is told so", async () => {
  const { recap, requests, pushed, answered, failed, state } = rig();
  for (let ts = 1; ts <= 5; ts++) state.current.transcript.add({ ts, text: "Yes." }); // one line
  await recap.maybeAutoRecap(state.current);
  expect(pushed).toEqual([]);
  recap.requestRecap(state.current);
  const told = { message: "No new summary. Too little has been said for one." };
  await vi.waitFor(() => expect(pushed).toEqual([told]));
  talk(state.current, 5);
  recap.requestRecap(state.current);
  await requests[0]?.reply("[NO_NOTES]");
  expect([pushed, answered, failed]).toEqual([[told, told], ["", "", ""], []]);
});

test("a summary that sleep broke off is asked for once more, after the old request has ended", async () => {
  const { recap, requests, pushed, failed, state } = rig();
  talk(state.current, 5);
  void recap.maybeAutoRecap(state.current);
  const retried = recap.retryFailed();
  expect(requests).toHaveLength(1); // the answer may still come
  requests[0]?.fail(new Error("connection lost"));
  await vi.waitFor(() => expect(requests).toHaveLength(2));
  requests[1]?.fail(new Error("no network yet"));
  await retried;

  state.isRecording = true; // the same discussion goes on
  await recap.retryFailed();
  expect(requests).toHaveLength(2);
  state.isRecording = false;
  void recap.retryFailed();
  await vi.waitFor(() => expect(requests).toHaveLength(3));
  await requests[2]?.reply(REPLY);
  await recap.retryFailed();
  expect([requests.length, pushed.length, failed]).toEqual([3, 1, []]);
});

test("a failed summary is asked for again every five minutes, a few times", async () => {
  const { clock, recap, requests, pushed, state } = rig();
  talk(state.current, 5);
  void recap.maybeAutoRecap(state.current);
  for (const count of [1, 2, 3, 4]) {
    requests.at(-1)?.fail(new Error("no network"));
    await clock.advance(299_000);
    expect(requests).toHaveLength(count);
    await clock.advance(1000);
  }
  expect([requests.length, clock.waiting]).toEqual([4, 0]);

  void recap.retryFailed(); // the computer has woken
  await clock.advance(0);
  await requests[4]?.reply(REPLY);
  expect([pushed.length, clock.waiting]).toEqual([1, 0]);
});

test("a discussion that was deleted after its summary failed is not sent again", async () => {
  const { recap, requests, state } = rig();
  talk(state.current, 5);
  const failed = recap.maybeAutoRecap(state.current);
  requests[0]?.fail(new Error("connection lost"));
  await failed;
  Object.assign(state, { current: new Discussion(0), isKept: false });
  await recap.retryFailed();
  expect(requests).toHaveLength(1);
});

test("an account change drops the summary and the one that was owed", async () => {
  const { recap, requests, filed, pushed, state } = rig();
  talk(state.current, 5);
  void recap.maybeAutoRecap(state.current);
  talk(state.current, 1, 5);
  void recap.maybeAutoRecap(state.current);
  recap.dropRecapForAccount();
  await requests[0]?.reply(REPLY);
  expect([filed, pushed, requests.length]).toEqual([[], [], 1]);
});

test("a speaker who is named while the summary is written has that name in it", async () => {
  const { recap, requests, filed, pushed, state } = rig();
  talk(state.current, 5);
  void recap.maybeAutoRecap(state.current);
  for (const turn of state.current.transcript.turns)
    if (turn.channel === "them") turn.speaker = "Tom";
  state.current.renames.record("Speaker 2", "Tom");
  await requests[0]?.reply(
    "## Next steps\nSpeaker 2 calls the printer.\n[SPEAKERS: Speaker 2=Ana Ruiz]",
  );
  const notes = "## Next steps\nTom calls the printer.";
  expect(filed).toEqual([`first: ${notes}`]);
  expect(pushed).toEqual([{ id: "first", notes, speakers: [] }]);
});
