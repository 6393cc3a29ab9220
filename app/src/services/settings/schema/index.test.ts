/*
 * Checks the settings validation from single values up to whole patches. Tables of good and bad
 * values go through validateSettingsPatch with every schema key allowed, so that only a key's own
 * check decides. Later tests pass current settings to bring in the cross-key rules, or narrow the
 * allowed keys to those a page may set, followed by the packaged build's value rules.
 */
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { DEFAULTS } from "../defaults.ts";
import {
  isAccelerator,
  isLocalFolder,
  refuseForBuild,
  RENDERER_SETTABLE,
  rendererSettable,
  SETTING_SCHEMA,
  validateSettingsPatch,
} from "./index.ts";

const all = [...SETTING_SCHEMA.keys()];
/**
 * Each é takes two bytes in UTF-8, so this is 120,000 bytes against a limit of 102,400, though
 * only 60,000 characters.
 */
const long = "é".repeat(60_000);

/**
 * A bad value may also hold a valid field, such as firstName beside a broken email, because one
 * bad field must reject the whole family. The numbers sit on the edges: a rate of 0.5 or 2 passes,
 * a longestEdge of 319 is one too small.
 */
const values: { key: string; good?: unknown[]; bad?: unknown[] }[] = [
  { key: "account", good: [{}, { email: "ada@x.org", avatar: "data:image/png;base64,AAA=" }] },
  { key: "account", bad: [[], { email: "ada @x.org", firstName: "Ada" }, { pet: "cat" }] },
  { key: "account", bad: [{ avatar: "data:image/gif;base64,AAA=" }, { firstName: "a\nb" }] },
  { key: "models", good: [{ openai: { fast: "gpt-5.1:x/y" } }], bad: [{ openai: "gpt" }] },
  { key: "cua", good: [{ pointer: true }], bad: [{ pointer: 1 }, { enable: true }] },
  {
    key: "tts",
    good: [
      { rate: 0.5, endpoint: "" },
      { rate: 2, language: "pt-BR" },
    ],
  },
  { key: "tts", bad: [{ rate: 0 }, { rate: 2.5 }, { endpoint: "file:///x" }, { language: "x" }] },
  { key: "video", good: [{ outDir: resolve("/films"), story: { musicFolder: null } }] },
  { key: "video", bad: [{ outDir: "films" }, { story: { musicFolder: "/a/../b" } }] },
  { key: "capture", good: [{ jpegQuality: 1 }], bad: [{ jpegQuality: 0 }, { longestEdge: 319 }] },
  { key: "keybindings", good: [{ draw: "Cmd+Shift+D", quit: "" }] },
  { key: "keybindings", bad: [{ draw: "D" }, { fly: "Cmd+F" }, { constructor: "Cmd+F" }] },
  { key: "stt", good: [{ provider: "cartesia", keyterms: ["Moxel"] }], bad: [{ provider: "x" }] },
  { key: "resume", good: ["Ada"], bad: [long, 5] },
  { key: "knowledgeDir", good: ["", "/notes"], bad: ["/no\0tes"] },
  { key: "sttLanguage", good: ["auto", "en-GB"], bad: ["english please"] },
  { key: "moxelLanguage", good: ["hi"], bad: ["xx"] },
  { key: "onboardingDone", good: [true], bad: ["true"] },
];
test.each(values)("$key takes $good and refuses $bad", ({ key, good = [], bad = [] }) => {
  for (const value of good) {
    expect(validateSettingsPatch({ [key]: value }, all).clean).toEqual({ [key]: value });
  }
  for (const value of bad) {
    expect(validateSettingsPatch({ [key]: value }, all)).toEqual({ clean: {}, rejected: [key] });
  }
});

test("the app's own defaults pass their checks, and every key a page may set has one", () => {
  const checked = Object.fromEntries(Object.entries(DEFAULTS).filter(([key]) => all.includes(key)));
  expect(validateSettingsPatch(checked, all).rejected).toEqual([]);
  // A settable key without a check would be rejected on every save, whatever its value.
  expect(RENDERER_SETTABLE.filter((key) => !all.includes(key))).toEqual([]);
});

// A chord needs a modifier and another key: Cmd+Shift has two modifiers in two parts, A+B has
// none. The last chord is 84 characters long, over the limit of 80.
test.each([
  ["CommandOrControl+Return", true],
  ["", true],
  ["Cmd+Shift", false],
  ["A+B", false],
  ["Cmd+ü", false],
  [`Cmd+${"A".repeat(80)}`, false],
])("the chord %j: %s", (chord, good) => expect(isAccelerator(chord)).toBe(good));

// On Windows the path must start with a drive letter. \films has none and would depend on the
// current drive.
test.each([
  ["win32", "D:\\films", true],
  ["win32", "\\\\server\\films", false],
  ["win32", "\\\\?\\C:\\films", false],
  ["win32", "\\films", false],
  ["darwin", "/films", true],
])("a local folder on %s: %s is %s", (platform, path, local) =>
  expect(isLocalFolder(path, platform)).toBe(local),
);

const native = ["nativeBar", "nativeDrawerShell", "nativeDrawerButtons", "nativeComposeInput"];
/**
 * Must match the keys implied by fullNativeMode in IMPLICATION_RULES; a new rule there needs its
 * key here.
 */
const armed = Object.fromEntries(
  [...native, "nativeSettings", "nativeMicCapture"].map((k) => [k, true]),
);
// The transitive case needs a second pass over the rules: the first turns on meetingCueVision for
// the screen switch, and only then does the rule before it see that meetingCues is required.
test.each([
  {
    said: "turning off disables dependents",
    patch: { meetingCueVision: false },
    current: { meetingCueVisionScreen: true },
    clean: { meetingCueVision: false, meetingCueVisionScreen: false },
  },
  {
    said: "turning on enables prerequisites, transitively",
    patch: { meetingCueVisionScreen: true },
    current: {},
    clean: { meetingCueVisionScreen: true, meetingCueVision: true, meetingCues: true },
  },
  {
    said: "an off in the patch wins over its dependent",
    patch: { meetingCues: false, meetingCueVision: true },
    current: {},
    clean: { meetingCues: false, meetingCueVision: false },
  },
  {
    said: "an unrelated save changes nothing",
    patch: { smart: true },
    current: { meetingCueVision: true, fullNativeMode: true },
    clean: { smart: true },
  },
  {
    said: "the master switch spares what the patch turns off",
    patch: { fullNativeMode: true, nativeBar: false },
    current: {},
    clean: { ...armed, fullNativeMode: true, nativeBar: false },
  },
  {
    said: "the master switch off changes no other",
    patch: { fullNativeMode: false },
    current: armed,
    clean: { fullNativeMode: false },
  },
])("$said", ({ patch, current, clean }) => {
  expect(validateSettingsPatch(patch, all, current).clean).toEqual(clean);
});

test("a packaged build refuses other providers, and what only development has", () => {
  const patch = { provider: "anthropic", moxelSkin: "coral", collectTraining: true };
  const { clean, rejected } = validateSettingsPatch(patch, rendererSettable({ packaged: true }));
  // The two refusals come from different steps: collectTraining is not an allowed key, while
  // provider is allowed but its value is not. refuseForBuild deletes from clean in place, so clean
  // is compared only afterwards.
  expect([...rejected, ...refuseForBuild(clean, { packaged: true })]).toEqual([
    "collectTraining",
    "provider",
  ]);
  expect(clean).toEqual({ moxelSkin: "coral" });
  const inDevelopment = validateSettingsPatch(patch, rendererSettable({ packaged: false }));
  expect(refuseForBuild(inDevelopment.clean, { packaged: false })).toEqual([]);
  expect(inDevelopment.clean).toEqual(patch);
});

test("a page cannot set a program, the persona folder or the first-run flag", () => {
  const patch = {
    claudeCliPath: "/x",
    whisperBinary: "/x",
    personaDir: "/x",
    onboardingDone: true,
  };
  // These values pass their own checks, so the allowed keys alone keep them out. Development has
  // the wider set, since packaging only removes keys, so the result holds for both builds.
  const { clean } = validateSettingsPatch(patch, rendererSettable({ packaged: false }));
  expect(clean).toEqual({});
});
