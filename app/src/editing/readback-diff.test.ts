/*
 * Runs readbackDiff on pairs of tiny Final Cut Pro timelines, before and after an effect. The
 * first table holds changes that count as landed, with the numbers expected as evidence, and the
 * second holds the reasons given when nothing is proved.
 */
import { expect, test } from "vitest";
import { MAX_BYTES, readbackDiff } from "./readback-diff.ts";

const timeline = (body = "") => `<fcpxml version="1.11"><spine>${body}</spine></fcpxml>`;
const LIGHT = '<effect id="r9" name="Enhance Light and Color"/>';

// The mask row goes from 0 to 2 because one tag counts twice: as a mask element, and as a video
// filter whose ref r1 leads to the name "Magnetic Mask".
test.each([
  ["captions", "", "<caption lane='1'>", { captions: [0, 1] }],
  ["cuts", "<asset-clip a>", "<asset-clip a><clip b>", { clips: [1, 2] }],
  ["audio-enhance", "", '<adjust-voiceIsolation amount="50"/>', { audio_adjust: [0, 1] }],
  [
    "mask",
    '<effect id="r1" name="Magnetic Mask"/>',
    '<effect id="r1" name="Magnetic Mask"/><filter-video-mask ref="r1">',
    { masks: [0, 2] },
  ],
  ["light-color", LIGHT, `${LIGHT}<filter-video ref="r9"/>`, { effect: [0, 1] }],
  ["match-color", "", '<filter-video name="Shot Match 2"/>', { effect: [0, 1] }],
  ["reframe", "<adjust-crop a b>", "<adjust-crop b a>", {}],
])("%s has landed", (effect, before, after, detail) => {
  expect(readbackDiff(effect, timeline(before), timeline(after))).toMatchObject({
    status: "verified",
    evidence: detail,
  });
});

// In the last row the body alone fills MAX_BYTES, so the wrapper around it exceeds the limit.
test.each([
  ["captions", timeline("<caption 1>"), timeline("<caption 2>"), "no-change-in-readback"],
  [
    "match-color",
    timeline(),
    timeline('<filter-video name="Color Board"/>'),
    "no-change-in-readback",
  ],
  ["reframe", timeline(), timeline(), "no-change-in-readback"],
  ["lumetri", timeline(), timeline("<caption>"), "unknown-effect"],
  ["captions", "<xmeml/>", timeline("<caption>"), "no-readback"],
  ["captions", timeline(), timeline("<caption>".padEnd(MAX_BYTES)), "no-readback"],
])("%s has not, and says why", (effect, before, after, why) => {
  expect(readbackDiff(effect, before, after)).toMatchObject({ why });
});
