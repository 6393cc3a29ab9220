import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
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
    meeting: { ensure: async () => null, wanted: () => wanted },
    language: () => null,
    languagePrior: () => null,
    terms: () => [],
    spokenLanguage: { observe: () => false },
  });
  const { signal } = new AbortController();
  const request = { channel: "you", signal, startedAt: 0, endedAt: 1 } as const;
  await expect(transcribe(Buffer.alloc(2), request)).rejects.toMatchObject(error);
});
