import { expect, test } from "vitest";
import { specOfRequest } from "#main/jobs/edit-spec/index.ts";
import { resolveVideoOptions } from "#main/jobs/video-options/index.ts";
import { withPreset } from "./presets.ts";

const STUDIO = { studio: true };

test.each([
  ["edit this, with three clips", { outputs: { clips: { count: 3 } } }],
  ["edit this with subtitles in Spanish and French", { captions: { languages: ["es", "fr"] } }],
  ["edit this with Hindi captions in Roman letters", { captions: { script: "roman" } }],
  ["edit this with bilingual captions in Hindi", { captions: { bilingual: "hi" } }],
  ["edit this with captions in Futura", { captions: { font: "Futura" } }],
  ["edit this with emoji captions", { captions: { emoji: true } }],
  ["edit this and isolate my voice", { sound: { isolate: true } }],
])("a preset keeps what “%s” named", (words, named) => {
  const options = resolveVideoOptions(words, null, STUDIO);
  const spec = specOfRequest({ words, options }, "finalcut");
  expect(spec).toMatchObject(named);
  expect(withPreset(spec, "podcast")).toMatchObject(named);
});

test("a preset keeps what only the router model understood", () => {
  const words = "Schneide das mit Musik";
  const options = resolveVideoOptions(words, { music: "asked" }, STUDIO);
  const spec = specOfRequest({ words, options }, "finalcut");
  expect(spec.sound.music.on).toBe(true);
  expect(withPreset(spec, "podcast").sound.music.on).toBe(true);
});
