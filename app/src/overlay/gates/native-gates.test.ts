import { expect, test } from "vitest";
import {
  decodeComposeCharEscape,
  mirrorAfterBackspace,
  mirrorAfterChar,
} from "./compose-mirror.ts";
import {
  computeBarPressAction,
  computeDrawerPressAction,
  mayMount,
  REQUIRED_SETTINGS,
  type SurfaceFlags,
} from "./native-chrome.ts";
import {
  computeNativeOnlyActive,
  computeNativeOnlyMissingPrerequisites,
  type Mounts,
  shouldDropSendUnderNativeOnly,
} from "./native-only.ts";
import {
  computeModelsPatch,
  computeSettingsControlAction,
  modelSmartItems,
  providerPopupItems,
} from "./native-settings.ts";
import { computeTalkChordAction } from "./talk-chord.ts";

test.each([
  ["talk:hold", "talk-hold"],
  ["talk:release:250", 250],
  ["talk:release:0", 0],
  ["talk:release:007", 7],
  ...["talk:hold ", "talk:release:", "talk:release:-1", "talk:release: 9", "talk:release:9ms"].map(
    (line) => [line, "noop"] as const,
  ),
  [`talk:release:${"9".repeat(400)}`, "noop"],
] as const)("parses the line “%s” as %s", (line, expected) => {
  const action = computeTalkChordAction(line);
  expect(action.kind === "talk-release" ? action.durationMs : action.kind).toBe(expected);
});

test("typed keys edit the mirrored text at its end, within its limit", () => {
  expect(mirrorAfterBackspace("ab")).toBe("a");
  expect(mirrorAfterBackspace("")).toBe("");
  expect(mirrorAfterChar("abcd", "efg", 5)).toBe("abcde");
  expect(mirrorAfterChar("abcd", "efg", 0)).toBe("abcdefg");
  expect(["a\\nb", "\\\\n", "a\\"].map(decodeComposeCharEscape)).toEqual(["a\nb", "\\n", "a\\"]);
});

test("unused buttons do nothing", () => {
  for (const id of ["ottervale", "toString", null]) {
    expect(computeBarPressAction(id)).toEqual({ kind: "noop" });
  }
  expect(computeBarPressAction("drawer:nothing")).toEqual({ kind: "delegate-drawer" });
  expect(computeDrawerPressAction("drawer:solve")).toEqual({ kind: "noop" });
  expect(computeDrawerPressAction("drawer:recap")).toMatchObject({ feature: "moxel" });
});

const env = { isMac: true, macOverlayAvailable: true, nativeUiDev: true };
const flags = (on: boolean): SurfaceFlags => ({
  nativeBar: on,
  nativeDrawerShell: on,
  nativeDrawerContent: on,
  nativeDrawerButtons: on,
  nativeComposeInput: on,
  nativeSettings: on,
});
const mounts = (on: boolean): Mounts => ({
  nativeBarMounted: on,
  nativeDrawerMounted: on,
  nativeDrawerButtonsMounted: on,
  nativeComposeInputMounted: on,
  nativeSettingsMounted: on,
});

test("mounts a panel only with its containers, and never in a packaged build", () => {
  expect(mayMount("composeInput", env, flags(true))).toBe(true);
  const half = { ...flags(true), nativeDrawerContent: false };
  expect(mayMount("composeInput", env, half)).toBe(false);
  expect(mayMount("bar", env, half)).toBe(true);
  expect(mayMount("bar", { ...env, nativeUiDev: false }, flags(true))).toBe(false);
});

test("hides the page windows only once every native panel is mounted", () => {
  const settings = { ...flags(true), nativeOnly: true };
  expect(computeNativeOnlyActive(env, settings, mounts(true))).toBe(true);
  const late = { ...mounts(true), nativeBarMounted: false };
  expect(computeNativeOnlyActive(env, settings, late)).toBe(false);
  const lacks = { settings: flags(false), mounts: mounts(false) };
  expect(computeNativeOnlyMissingPrerequisites({ ...env, ...lacks })).toEqual([
    ...REQUIRED_SETTINGS,
    "nativeBar:mounted",
    "nativeDrawerShell:mounted",
    "nativeDrawerButtons:mounted",
    "nativeComposeInput:mounted",
    "nativeSettings:mounted",
  ]);
  const elsewhere = { ...lacks, isMac: false, macOverlayAvailable: false };
  expect(computeNativeOnlyMissingPrerequisites(elsewhere)).toEqual([
    "platform:macOS",
    "addon:macOverlay",
    ...REQUIRED_SETTINGS,
  ]);
  const kept = new Set(["notice"]);
  const drops = (active: boolean, channel: string) =>
    shouldDropSendUnderNativeOnly(active, channel, kept);
  expect([drops(false, "x"), drops(true, "x"), drops(true, "notice")]).toEqual([
    false,
    true,
    false,
  ]);
});

test.each([
  [{ event: "change", kind: "switch", id: "smart", on: 0 }, { patch: { smart: false } }],
  [{ event: "blur", kind: "switch", id: "smart", on: 1 }, { kind: "noop" }],
  [{ event: "change", kind: "switch", id: "cua", on: true }, { kind: "noop" }],
  [{ event: "change", kind: "popup", id: "provider", value: "" }, { kind: "noop" }],
  [{ event: "change", kind: "popup", id: "smart-model", value: "__none__" }, { kind: "noop" }],
  [{ event: "change", kind: "popup", id: "smart-model", value: "m" }, { modelValue: "m" }],
  [{ event: "submit", kind: "secure", id: "apikey" }, { kind: "refresh-placeholder" }],
  [null, { kind: "noop" }],
])("the control event %o means %o", (event, action) => {
  expect(computeSettingsControlAction(event)).toMatchObject(action);
});

test("does not save the default model as a choice", () => {
  const saved = { openai: { fast: "f", smart: "old" }, anthropic: { smart: "old" }, pin: true };
  expect(computeModelsPatch(saved, "openai", "usual", "usual")).toEqual({
    ...saved,
    openai: { fast: "f" },
  });
  const { anthropic: _, ...rest } = saved;
  expect(computeModelsPatch(saved, "anthropic", "usual", "usual")).toEqual(rest);
  expect(computeModelsPatch({}, "openai", "mine", "usual")).toEqual({ openai: { smart: "mine" } });
});

test("a packaged build offers only the account, and no build offers the offline provider", () => {
  const models = new Map(["managed", "openai", "mock"].map((id) => [id, { label: `${id}!` }]));
  const offered = (packaged: boolean) =>
    providerPopupItems({ providers: ["mock", "openai", "lost"], models, packaged }).map(
      ({ label }) => label,
    );
  expect([offered(false), offered(true)]).toEqual([["openai!"], ["managed!"]]);
  expect(modelSmartItems(null)).toMatchObject([{ enabled: false }]);
});
