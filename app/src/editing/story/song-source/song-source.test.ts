/*
 * Runs the song source on small files in a test folder, with a fake probe and measure in place of
 * media tools. The folder tests go through scanning, ranking, hashing and caching, and check both
 * the candidates and the list of files that were measured. The attestation test works on a real
 * JSON file, the note test on plain values. Each song file holds its own name as content, so two
 * songs share a reference only when one is copied.
 */
import { copyFileSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { type MusicFeatures, songRefusal } from "../../analysis/song/index.ts";
import { createAttestations, exportNote, folderCandidates, songFromFile } from "./index.ts";

const folder = testFolder();
const features: MusicFeatures = {
  kind: "music-features",
  v: 1,
  duration_s: 60,
  print: "0123456789ab",
  onset: "",
  chroma: "",
  bands: "",
};

/** A song's length in seconds stands in its name. A silent one can't be measured. */
function songs(...names: string[]) {
  // Music is level 1 and Albums level 2, so the scan never opens Old: its 60.mp3 would fit best,
  // yet must not turn up.
  mkdirSync(folder("Music", "Albums", "Old"), { recursive: true });
  for (const name of names) writeFileSync(folder("Music", name), name);
  const measured: string[] = [];
  const deps = {
    cacheDir: folder("songs"),
    probe: async (file: string) => ({ duration_s: Number.parseInt(basename(file), 10) }),
    async measure(file: string) {
      // Noted before the refusal, so that a failed attempt counts as measured too.
      measured.push(basename(file));
      if (file.includes("silent")) throw songRefusal("no-sound");
      return features;
    },
  };
  return { deps, measured };
}

const find = (
  deps: ReturnType<typeof songs>["deps"],
  musicFolder: string | null = folder("Music"),
) => folderCandidates({ musicFolder }, { target_s: 60 }, deps);

test("measures the songs that fit a film best, each content once and never again", async () => {
  const { deps, measured } = songs(
    "50.mp3",
    "200.mp3",
    "Albums/70.wav",
    "61 silent.m4a",
    "Albums/Old/60.mp3",
  );
  copyFileSync(folder("Music", "200.mp3"), folder("Music", "300 copy.mp3"));
  const found = await find(deps);
  // For 60 s, 70 scores 70/60 = 1.17 and 200 scores 3.33. 50 is too short and scores 10 + 60/50 =
  // 11.2, so it comes last. The copy hashes to the reference of 200.mp3 and is dropped without an
  // entry in `skipped`.
  expect([...found.local.values()].map(({ title }) => title)).toEqual(["70", "200", "50"]);
  expect(found.candidates.map(({ ref }) => ref)).toEqual([...found.local.keys()]);
  expect(found.skipped).toEqual([{ file: folder("Music", "61 silent.m4a"), reason: "no-sound" }]);
  expect(measured).toEqual(["61 silent.m4a", "70.wav", "200.mp3", "50.mp3"]);

  // Emptied in place, because `measure` pushes to this same array.
  measured.length = 0;
  await find(deps);
  // A refusal is not cached, so the silent song is tried again while the others come from their
  // records.
  expect(measured).toEqual(["61 silent.m4a"]);
});

test("names what in the music folder is no song to use", async () => {
  const { deps } = songs("a.m4p", "b.txt", ".hidden.mp3");
  symlinkSync(folder("Music", "b.txt"), folder("Music", "c.mp3"));
  const { skipped, reason } = await find(deps);
  // The link has a song's extension, but links are sorted out before extensions are looked at. The
  // hidden file is passed over without a reason.
  expect(skipped.map((one) => one.reason)).toEqual(["protected", "not-audio", "link"]);
  expect(reason).toBe("no-usable-tracks");
  expect((await find(deps, null)).reason).toBe("no-folder");
  expect((await find(deps, "Music")).reason).toBe("bad-folder");
  await expect(songFromFile(folder("Music", "a.m4p"), deps)).rejects.toThrow("copy-protected");
});

test("keeps what the user said about a song, also when the file is lost for a moment", async () => {
  const file = folder("attested.json");
  const attestations = createAttestations({ file, now: () => 0 });
  const [ref, other] = ["song-0123456789ab", "song-ffffffffffff"];
  const chosen = new Set([ref, other]);
  const said = { ref, print: features.print, by: "storyboard", at: "1970-01-01T00:00:00.000Z" };
  expect(attestations.record(ref, features.print, chosen)).toEqual(said);
  await whileUnreadable(file, () => {
    // The read throws before anything is saved, so the first attestation survives.
    expect(() => attestations.record(other, features.print, chosen)).toThrow();
  });
  expect(() => attestations.record(other, features.print, new Set())).toThrow("did not choose");
  attestations.record(other, features.print, chosen);
  attestations.revoke(other);
  expect(createAttestations({ file }).get(ref)).toEqual(said);
  expect(attestations.get(other)).toBeNull();

  writeFileSync(file, "half a li");
  // Text that can't be parsed is moved aside under the clock's time, here 0, and a new list is
  // begun.
  attestations.record(ref, features.print, chosen);
  expect(readFileSync(`${file}.corrupt-0`, "utf8")).toBe("half a li");
});

test.each([
  { clock: { kind: "phrase" as const }, text: undefined },
  { clock: { kind: "loops" as const }, text: "Apple Loops" },
  { clock: { kind: "song" as const }, text: "This film uses your song, which" },
  {
    clock: { kind: "song" as const, licence: { ref: "song-1" } },
    text: "This film uses “Rain”, which",
  },
])("the note on a film cut to $clock: $text", ({ clock, text }) => {
  const note = exportNote(clock, new Map([["song-1", { file: "/Rain.mp3", title: "Rain" }]]));
  if (text === undefined) expect(note).toBeNull();
  else expect(note?.text).toContain(text);
});
