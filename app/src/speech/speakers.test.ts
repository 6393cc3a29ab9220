/*
 * Checks labelling and voice matching separately, each on one stateful object, so the order of
 * calls decides the expected values.
 */
import { expect, test } from "vitest";
import { l2norm } from "#main/audio/features.ts";
import { SpeakerLabels, VoiceDiarizer } from "./speakers.ts";

test("labels follow first-seen order, registered names and the cap of each source", () => {
  const labels = new SpeakerLabels({ maxSpeakers: 3, speakerNames: [" Alex ", ""] });
  const named = (...ids: (number | null)[]) => ids.map((id) => labels.label("them", id));
  expect(named(null, 7, 3, 7, 9, 1)).toEqual([
    "Alex",
    "Alex",
    "Speaker 2",
    "Alex",
    "Speaker 3",
    "Other speaker",
  ]);
  // Id 7 gets a new key here, so it takes ordinal 3 instead of its old "Alex".
  labels.newSource();
  expect(named(7)).toEqual(["Speaker 4"]);
});

test("a voice keeps its id, and a brief utterance never opens a new one", () => {
  const diarizer = new VoiceDiarizer();
  const [ann, annAgain, ben] = [
    [1, 0, 0],
    [1, 0.3, 0],
    [0, 0, 1],
  ].map(l2norm);
  // With no voice stored, a brief one gets null; later a brief stranger takes the nearest id, 0.
  expect([diarizer.assign(ann, true), diarizer.assign(ann), diarizer.assign(ben, true)]).toEqual([
    null,
    0,
    0,
  ]);
  // Three-number vectors use the 0.35 starting threshold: ben scores 0 and opens id 1, annAgain
  // about 0.96.
  expect([ben, annAgain, null].map((voice) => diarizer.assign(voice))).toEqual([1, 0, null]);
});
