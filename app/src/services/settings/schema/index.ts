/**
 * NAME     index: validates settings patches from outside the main process
 * PURPOSE  No page, account or other build's file can store a value that the app cannot handle.
 * SCOPE    validateSettingsPatch, before every save that is not internal; SETTING_SCHEMA and its checks.
 * NOTES    Pure. One invalid field rejects its whole family.
 */
import { isAbsolute, win32 } from "node:path";
import { hostSystem } from "#main/shared/system.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { MOXEL_LANGUAGES } from "#page/lib/words/languages.ts";
import {
  CLEANUP_LEVELS,
  DEFAULTS,
  DICTATION_STYLES,
  MOXEL_LOOKS,
  MOXEL_SIZES,
  MOXEL_SKINS,
  NIB_MODES,
  PROVIDERS,
  TTS_PROVIDERS,
} from "../defaults.ts";
import { enforceCrossKeys } from "./cross-keys.ts";

export { CROSS_KEY_RULES, enforceCrossKeys, IMPLICATION_RULES } from "./cross-keys.ts";
export {
  PACKAGED_VALUE_RULES,
  refuseForBuild,
  RENDERER_SETTABLE,
  rendererSettable,
} from "./page-settable.ts";

/** Ends up in a model's prompt and in an argument list. Bytes of UTF-8. */
export const MAX_TEXT = 100 * 1024;
const MAX_PATH = 4096;
const MAX_NAME = 200;
const MAX_EMAIL = 320;
const MAX_AVATAR = 64 * 1024;

type Check = (value: unknown) => boolean;

const flag: Check = (value) => typeof value === "boolean";
const oneOf =
  (...words: readonly string[]): Check =>
  (value) =>
    words.some((word) => word === value);
const between =
  (least: number, most: number): Check =>
  (value) =>
    typeof value === "number" && value >= least && value <= most;

// A NUL would cut a path short, a line end would write a second line into a helper's protocol.
const CONTROL = /[\u0000-\u001f\u007f]/; // oxlint-disable-line no-control-regex -- they are what is looked for

function isText(value: unknown, maxBytes = MAX_TEXT): value is string {
  return typeof value === "string" && Buffer.byteLength(value) <= maxBytes;
}

function isPath(value: unknown): value is string {
  return isText(value, MAX_PATH) && !CONTROL.test(value);
}

function isName(value: unknown, max = MAX_NAME): value is string {
  return typeof value === "string" && value.length <= max && !CONTROL.test(value);
}

const text: Check = (value) => isText(value);
const path: Check = (value) => isPath(value);
const name: Check = (value) => isName(value);
const modelId: Check = (value) => isName(value) && /^[A-Za-z0-9._:/-]*$/.test(value);
const language: Check = (value) =>
  isName(value, 16) && /^[A-Za-z]{2,3}(-[A-Za-z0-9]{2,8})?$/.test(value);
const endpoint: Check = (value) =>
  isName(value, MAX_PATH) && (value === "" || /^https?:\/\/./i.test(value));
const email: Check = (value) => isName(value, MAX_EMAIL) && !/\s/.test(value);
const avatar: Check = (value) =>
  isText(value, MAX_AVATAR) &&
  (value === "" || /^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/]+={0,2}$/.test(value));
const outDir: Check = (value) => value === null || (isPath(value) && isLocalFolder(value));
const musicFolder: Check = (value) =>
  value === null || (isPath(value) && value.startsWith("/") && !value.split("/").includes(".."));

/** Every field present must have a check and pass it. */
function fields(checks: Record<string, Check>): Check {
  const known = new Map(Object.entries(checks));
  return (value) =>
    isRecord(value) && Object.entries(value).every(([key, item]) => known.get(key)?.(item));
}

function every(key: Check, item: Check): Check {
  return (value) => isRecord(value) && Object.entries(value).every(([k, v]) => key(k) && item(v));
}

/** A folder on this computer: never a share, a device or a path that depends on where the app was started. */
export function isLocalFolder(value: unknown, platform: string = hostSystem()): boolean {
  if (typeof value !== "string") return false;
  if (platform === "win32") return /^[A-Za-z]:[\\/]/.test(value) && win32.isAbsolute(value);
  return isAbsolute(value);
}

const MODIFIER_TOKENS = new Set([
  "commandorcontrol",
  "cmdorctrl",
  "command",
  "cmd",
  "super",
  "meta",
  "control",
  "ctrl",
  "shift",
  "alt",
  "option",
  "altgr",
]);
/** A shortcut without a handler would be swallowed in every app. */
const KNOWN_ACTIONS = Object.keys(DEFAULTS.keybindings);
const ACCELERATOR_RE = /^[ -~]{1,80}$/;

/** A chord with a modifier and a key, or empty for none: a bare key would be swallowed in every app. */
export function isAccelerator(value: unknown): boolean {
  if (value === "") return true;
  if (typeof value !== "string" || !ACCELERATOR_RE.test(value)) return false;
  const parts = value
    .split("+")
    .map((part) => part.trim().toLowerCase())
    .filter(Boolean);
  const modifiers = parts.filter((part) => MODIFIER_TOKENS.has(part)).length;
  return modifiers > 0 && modifiers < parts.length;
}

const switches = Object.entries(DEFAULTS)
  .filter(([, usual]) => typeof usual === "boolean")
  .map(([key]) => [key, flag] as const);

/** One check for each key that may come from outside. */
export const SETTING_SCHEMA: ReadonlyMap<string, Check> = new Map<string, Check>([
  ...switches,
  ["provider", oneOf(...PROVIDERS)],
  ["models", every(name, every(name, modelId))],
  [
    "account",
    fields({ firstName: name, lastName: name, email, role: name, company: name, avatar }),
  ],
  ["cua", fields(Object.fromEntries(Object.keys(DEFAULTS.cua).map((key) => [key, flag])))],
  [
    "video",
    fields({
      enabled: flag,
      importWithoutAsking: flag,
      patchMode: flag,
      studio: flag,
      outDir,
      story: fields({ musicFolder }),
    }),
  ],
  ["voice", fields({ enabled: flag, voice: name })],
  [
    "tts",
    fields({
      provider: oneOf(...TTS_PROVIDERS),
      voiceId: name,
      model: name,
      endpoint,
      language,
      rate: between(0.5, 2),
    }),
  ],
  [
    "stt",
    (value) =>
      isRecord(value) &&
      [undefined, "cartesia", "whisper-local"].some((p) => p === value["provider"]),
  ],
  ["sttLanguage", (value) => value === "auto" || language(value)],
  ["talk", fields({ enabled: flag })],
  [
    "capture",
    fields({ longestEdge: between(320, 8192), jpegQuality: between(Number.MIN_VALUE, 1) }),
  ],
  ["moxelSize", oneOf(...MOXEL_SIZES)],
  ["moxelSkin", oneOf(...MOXEL_SKINS)],
  ["moxelLook", oneOf(...MOXEL_LOOKS)],
  ["nib", oneOf(...NIB_MODES)],
  ["moxelLanguage", oneOf("auto", ...MOXEL_LANGUAGES.map(({ code }) => code))],
  ["dictationStyle", oneOf(...DICTATION_STYLES)],
  ["dictationCleanupLevel", oneOf(...CLEANUP_LEVELS)],
  ["keybindings", every(oneOf(...KNOWN_ACTIONS), isAccelerator)],
  ["userName", name],
  ["resume", text],
  ["jobDescription", text],
  ["memoryProfile", text],
  ["memoryVolatile", text],
  ["vocabulary", text],
  ["speakerNames", text],
  ["knowledgeDir", path],
  ["personaDir", path],
  ["whisperBinary", path],
  ["whisperModelDir", path],
  ["trainingDir", path],
  ["claudeCliPath", path],
  ["diarizeThreshold", between(0, 1)],
  ["windowW", between(0, 20_000)],
  ["windowH", between(0, 20_000)],
]);

export interface CheckedPatch {
  clean: UnknownRecord;
  /** Refused keys, in the patch's order. */
  rejected: string[];
}

/** If the current settings are given, also applies the cross-key rules. */
export function validateSettingsPatch(
  patch: unknown,
  allowed: Iterable<string>,
  current?: object,
): CheckedPatch {
  const clean: UnknownRecord = {};
  const rejected: string[] = [];
  const settable = new Set(allowed);
  for (const [key, value] of Object.entries(isRecord(patch) ? patch : {})) {
    if (settable.has(key) && SETTING_SCHEMA.get(key)?.(value)) clean[key] = value;
    else rejected.push(key);
  }
  if (current) enforceCrossKeys(clean, current);
  return { clean, rejected };
}
