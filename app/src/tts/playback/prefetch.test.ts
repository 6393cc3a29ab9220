/*
 * Exercises the prefetcher with a real line cache in a test folder and a fake voice that records
 * each text it is asked for. The asked list shows what reached the voice, and disk.size() what was
 * kept. Together they check that lines are rendered once, that a meeting or muted speakers keep
 * them from the voice, and that failed or partial audio never lands on disk.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { acksFor, ALL_FIXED_TEXTS } from "#main/moxel/talk/spoken-lines/index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { deferred } from "#main/shared/async.ts";
import type { TtsHandle } from "../index.ts";
import { createLineCache } from "../line-cache.ts";
import { toSpeech } from "../speech-text.ts";
import { createFixedLineStore } from "./fixed-line-store.ts";
import { createPrefetcher } from "./prefetch.ts";

const folder = testFolder();
const [ACK = ""] = acksFor("en", "point");
const EN = { language: "en" };
const sound = async () => new Blob(["sound"]).stream();

/**
 * The meeting and speakers objects are read through functions at the time of each check, so a test
 * can change them while a line is under way.
 */
function rig(name: TtsHandle["name"] = "managed", speak: TtsHandle["speak"] = sound) {
  const clock = createTestClock();
  const asked: string[] = [];
  const meeting = { isLive: false };
  const speakers = { areMuted: false };
  const disk = createLineCache({ dir: folder("cache") });
  const prefetch = createPrefetcher({
    clock,
    secrets: createTestSecrets(),
    cache: createFixedLineStore(disk, () => ({})),
    inMeeting: () => meeting.isLive,
    wasMuted: () => speakers.areMuted,
    settings: () => ({}),
    voiceFor: () => ({
      name,
      mime: "audio/mpeg",
      speak(line) {
        asked.push(line.text);
        return speak(line);
      },
    }),
    // A line without a language tag is taken as German, which stands in for detection.
    languageOf: async (_text, tag) => (typeof tag === "string" ? tag : "de"),
    speakFields: () => ({}),
    renderNativeWav: async () => Buffer.from("wav"),
  });
  return { prefetch, clock, asked, meeting, speakers, disk };
}

// The store finds a fixed line by its exact text. A line that toSpeech changed would no longer be
// in the set, and would be neither served from the disk nor written to it.
test("every fixed line is still recognised after it has been made speakable", () => {
  expect([...ALL_FIXED_TEXTS].filter((line) => toSpeech(line) !== line)).toEqual([]);
});

test("a line is rendered once, taken in its detected language, and not kept on disk", async () => {
  const { prefetch, asked, disk } = rig();
  const entry = prefetch.prefetchNarrateText("**Guten Tag.**", {});
  // The bold marks are gone before lines are compared, so both calls share one entry and the voice
  // is asked once.
  expect(prefetch.prefetchNarrateText("Guten Tag.", {})).toBe(entry);
  expect(await entry?.promise).toEqual({ mime: "audio/mpeg", bytes: Buffer.from("sound") });
  expect(prefetch.takePrefetch("Guten Tag.", "de")).toBe(entry);
  expect([prefetch.takePrefetch("Guten Tag.", "en"), asked.length, disk.size()]).toEqual([
    null,
    1,
    0,
  ]);
});

test("a meeting that starts while a line waits for its slot keeps it from the voice", async () => {
  const released = deferred<void>();
  const { prefetch, asked, meeting, clock } = rig("managed", () => released.promise.then(sound));
  const entries = ["One.", "Two.", "Three."].map((line) => prefetch.prefetchNarrateText(line, EN));
  await clock.advance(0);
  // "One." and "Two." have reached the voice and are held there by the deferred promise. The
  // meeting has to be checked again when "Three." gets its slot, since none was live when it was
  // queued.
  meeting.isLive = true;
  released.resolve();
  expect([await entries[2]?.promise, asked]).toEqual([null, ["One.", "Two."]]);
});

test("nothing is rendered for muted speakers", async () => {
  const { prefetch, asked, speakers } = rig();
  speakers.areMuted = true;
  expect([await prefetch.prefetchNarrateText("One.", EN)?.promise, asked]).toEqual([null, []]);
});

// Of these failures, just the outage is replaced by the system's own voice, whose output is WAV.
test.each([
  { name: "an outage", error: new GatewayError(0, "network_error", ""), mime: "audio/wav" },
  { name: "a used-up allowance", error: new GatewayError(402, "quota_exceeded", ""), mime: null },
  { name: "a sign-in refusal", error: new GatewayError(401, "auth_required", ""), mime: null },
  { name: "a silent voice", error: null, mime: null },
])("$name yields $mime", async ({ error, mime }) => {
  const { prefetch, disk } = rig("managed", async () => error && Promise.reject(error));
  const audio = await prefetch.prefetchNarrateText(ACK, EN)?.promise;
  // ACK is a fixed line and could be cached, so a size of 0 shows that the substitute audio is not
  // stored as the managed voice's.
  expect([audio?.mime ?? null, disk.size()]).toEqual([mime, 0]);
});

test("a fixed line that a new turn cuts off is not cached", async () => {
  // The stream gives three bytes and never closes, so the rendering stays pending until the turn's
  // prefetches are discarded. The entry must then resolve to null, or whoever awaits it would
  // hang.
  const half = async () => new ReadableStream({ start: (to) => to.enqueue(Buffer.from("sou")) });
  const { prefetch, disk, clock } = rig("managed", half);
  const entry = prefetch.prefetchNarrateText(ACK, EN);
  await clock.advance(0);
  prefetch.discardTurnPrefetches();
  expect([await entry?.promise, disk.size()]).toEqual([null, 0]);
});

test("start-up meters nothing, and an acknowledgement stays warm once a turn has said it", async () => {
  const { prefetch, asked } = rig();
  await prefetch.prewarmTalkAcks(["es", null]);
  expect(asked).toEqual([]);
  const entry = prefetch.prefetchNarrateText(ACK, EN);
  await entry?.promise;
  // The entry is discarded as after being spoken, and then the turn's prefetches are dropped too.
  // The take that follows must still find audio, with ACK asked for just once.
  if (entry) prefetch.discardPrefetch(entry);
  prefetch.discardTurnPrefetches();
  expect(await prefetch.takePrefetch(ACK, "en")?.promise).toMatchObject({ mime: "audio/mpeg" });
  expect(asked).toEqual([ACK]);
});

test("the system voice renders the acknowledgements of the user's languages at start-up", async () => {
  const { prefetch, asked } = rig("system");
  await prefetch.prewarmTalkAcks(["es", "en"]);
  const all = (lang: string) => ["teach", "point", "guide"].flatMap((kind) => acksFor(lang, kind));
  // English comes first although the list passed in starts with Spanish, and each language covers
  // all three kinds.
  expect(asked).toEqual([...all("en"), ...all("es")]);
});
