import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createMeetingTranscribe } from "./meeting-transcribe.ts";

test.each([
  { name: "still opening", signedIn: true, wanted: true, error: { status: 503 } },
  {
    name: "refused",
    signedIn: true,
    wanted: false,
    error: { status: 400, code: "session_required" },
  },
  {
    name: "out of reach after a sign-out",
    signedIn: false,
    wanted: true,
    error: { code: "auth_required" },
  },
])("says that the session is $name", async ({ signedIn, wanted, error }) => {
  const transcribe = createMeetingTranscribe({
    clock: createTestClock(),
    lanes: () => (signedIn ? { transcribe: () => Promise.reject(new Error("no session")) } : null),
    meeting: { ensure: async () => null, wanted: () => wanted, forget: () => {} },
    language: () => null,
    languagePrior: () => null,
    terms: () => [],
    spokenLanguage: { observe: () => false },
  });
  const { signal } = new AbortController();
  const request = { channel: "you", signal, startedAt: 0, endedAt: 1 } as const;
  await expect(transcribe(Buffer.alloc(2), request)).rejects.toMatchObject(error);
});

test("a session that ended while the network was down is replaced, and the piece is sent again", async () => {
  const sessions = ["old", "new"];
  const transcribe = createMeetingTranscribe({
    clock: createTestClock(),
    lanes: () => ({
      async transcribe({ sessionId }) {
        if (sessionId === "old") throw new GatewayError(400, "session_required");
        return {
          text: "hello",
          language: null,
          languageSource: null,
          durationS: 1,
          maxChunkS: null,
        };
      },
    }),
    meeting: {
      ensure: async () => sessions[0] ?? null,
      wanted: () => true,
      forget: (id) => void sessions.splice(sessions.indexOf(id ?? ""), 1),
    },
    language: () => null,
    languagePrior: () => null,
    terms: () => [],
    spokenLanguage: { observe: () => false },
  });
  const { signal } = new AbortController();
  const request = { channel: "you", signal, startedAt: 0, endedAt: 1 } as const;
  const send = () => transcribe(Buffer.alloc(32_000), request);
  await expect(send()).rejects.toMatchObject({ status: 503 });
  expect(await send()).toMatchObject({ text: "hello" });
});
