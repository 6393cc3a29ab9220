import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createMeetingTranscribe } from "./meeting-transcribe.ts";

type Deps = Parameters<typeof createMeetingTranscribe>[0];

/** Sends a piece of what the user said. */
function sender(deps: Pick<Deps, "lanes" | "meeting">) {
  const transcribe = createMeetingTranscribe({
    clock: createTestClock(),
    language: () => null,
    languagePrior: () => null,
    terms: () => [],
    spokenLanguage: { observe: () => false },
    ...deps,
  });
  const { signal } = new AbortController();
  const request = { channel: "you", signal, startedAt: 0, endedAt: 1 } as const;
  return () => transcribe(Buffer.alloc(32_000), request);
}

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
  const send = sender({
    lanes: () => (signedIn ? { transcribe: () => Promise.reject(new Error("no session")) } : null),
    meeting: { ensure: async () => null, wanted: () => wanted, forget: () => {} },
  });
  await expect(send()).rejects.toMatchObject(error);
});

test("a session that ended while the network was down is replaced, and the piece is sent again", async () => {
  const sessions = ["old", "new"];
  const send = sender({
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
  });
  await expect(send()).rejects.toMatchObject({ status: 503 });
  expect(await send()).toMatchObject({ text: "hello" });
});
