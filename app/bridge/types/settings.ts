/**
 * NAME     settings: what the user can set, as every process sees it
 * PURPOSE  One name for a setting in the file, on its channel, in the code and on the screen.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 * NOTES    Defaults and the lists behind the closed sets: services/settings/defaults.ts.
 */
export type Provider = "managed" | "claude-code" | "anthropic" | "openai" | "mock";
export type TtsProvider = "off" | "system" | "larkdeck" | "cartesia" | "managed";
export type MoxelSize = "small" | "medium" | "large";
export type MoxelSkin = "turquoise" | "coral" | "yellow" | "purple" | "white";
export type MoxelLook = "3d" | "2d";
export type NibMode = "fine" | "round" | "broad";
export type CleanupLevel = "none" | "light" | "medium" | "high";
export type DictationStyle = "auto" | "formal" | "professional" | "casual" | "technical";

/** The profile card. Absent fields were never filled in. */
export interface AccountProfile {
  firstName?: string;
  lastName?: string;
  email?: string;
  role?: string;
  company?: string;
  /** A data URL of a small picture, or empty. */
  avatar?: string;
}

/** The agent's switches. `enabled` is Agent Mode. */
export interface CuaSettings {
  enabled: boolean;
  computerUse: boolean;
  pointer: boolean;
  actuate: boolean;
  strictIdentity: boolean;
  macros: boolean;
  formFill: boolean;
  background: boolean;
  alwaysApprove: boolean;
}

export interface VideoSettings {
  enabled: boolean;
  importWithoutAsking: boolean;
  patchMode: boolean;
  studio: boolean;
  outDir: string | null;
  story: { musicFolder?: string | null };
}

export interface TtsSettings {
  provider: TtsProvider;
  voiceId?: string;
  model?: string;
  endpoint?: string;
  language?: string;
  /** Playback speed, 0.5 to 2. */
  rate?: number;
}

/** Speech to text in development runs. */
export interface SttSettings {
  provider?: "cartesia" | "whisper-local";
  token?: string;
  keyterms?: string[];
  onConnectFail?: "local" | "none";
  preferModel?: string | string[] | null;
}

/** All stored settings. An absent optional field means the feature's own default. */
export interface StoredSettings {
  provider: Provider;
  /** Overrides of a provider's own models, by tier ("fast", "smart"); beside them a developer's routing switches. */
  models: Record<string, Record<string, string> | boolean>;
  failoverChain?: string[];
  smart: boolean;
  plainCode: boolean;
  webSearch: boolean;
  dataGate: boolean;
  claudeCliPath: string;

  cua: CuaSettings;
  video: VideoSettings;

  voice: { enabled: boolean; voice?: string };
  tts: TtsSettings;
  stt: SttSettings;
  /** "auto" or a language code. */
  sttLanguage: string;
  talk: { enabled: boolean };
  markHold: boolean;
  dictationHold: boolean;
  capture: { longestEdge?: number; jpegQuality?: number };

  moxelSize: MoxelSize;
  moxelSkin: MoxelSkin;
  moxelLook: MoxelLook;
  moxelLife: boolean;
  /** "auto" or one of the languages that Moxel speaks. */
  moxelLanguage: string;
  nib: NibMode;
  greetOnOpen: boolean;
  teamWelcome: boolean;

  account: AccountProfile;
  userName: string;
  resume: string;
  jobDescription: string;
  memoryProfile: string;
  memoryVolatile: string;
  knowledgeDir: string;
  personaDir: string;
  activeSkills: string[];
  vocabulary: string;
  /** Comma-separated. */
  speakerNames: string;

  transcriptCorrection: boolean;
  dictationInlineCommands: boolean;
  dictationIntentCommands: boolean;
  dictationScreenContext: boolean;
  dictationCleanupLevel: CleanupLevel;
  dictationStyle: DictationStyle;

  diarizeThreshold?: number;
  meetingCues: boolean;
  meetingCueVision: boolean;
  meetingCueVisionScreen: boolean;
  notetakerCallOffer: boolean;
  notetakerConsentReminder: boolean;
  notetakerChatNotice: boolean;

  fullNativeMode: boolean;
  nativeBar: boolean;
  nativeDrawerShell: boolean;
  nativeDrawerContent: boolean;
  nativeDrawerButtons: boolean;
  nativeComposeInput: boolean;
  nativeSettings: boolean;
  nativeMicCapture: boolean;
  nativeOnly: boolean;
  /** Points. */
  windowW?: number;
  windowH?: number;

  /** Maps actions to accelerators. An empty string leaves the action unbound. */
  keybindings: Record<string, string>;

  autoUpdate: boolean;
  backgroundPersistence: boolean;
  /** A missing name counts as on. */
  reliability: Record<string, boolean>;
  onboardingDone: boolean;
  moveOfferDeclined: boolean;

  whisperBinary: string;
  whisperModelDir: string;
  trainingDir: string;
  autoDownloadModels: boolean;
  collectTraining: boolean;

  /** Markers of one-time migrations applied to older files. */
  cuaDefaults: number;
  cuesReset: number;
}

/** The outcome of the last read or save. Never stored. */
export interface SettingsMarks {
  /** The file was corrupt and was renamed; these are the defaults. */
  _corrupt?: true;
  /** Placeholders for settings that cannot be read yet. Nobody may edit them. */
  _unreadable?: true;
  /** The save did not reach the disk. */
  _writeError?: string;
  _keysSaveError?: "no-secure-storage" | "write-failed";
  /** The stored provider is unavailable here, so a fallback is used. */
  providerFellBack?: true;
}

export interface Settings extends StoredSettings, SettingsMarks {
  /** Provider to key, in development runs only; always empty in a packaged build. */
  apiKeys: Record<string, string>;
}

/** What a page may see: no key, only which providers have one. */
export interface PublicSettings extends StoredSettings, SettingsMarks {
  keysStatus: Record<string, true>;
}

/** The settings as a page receives them. */
export interface PageSettings extends PublicSettings {
  /** Sent back with each save, so that text typed for one account is never stored in another. */
  accountEpoch: number;
}

/**
 * The Settings row for data that was set aside: an offer made at launch, or a set that can be
 * restored.
 */
export type KeptRow =
  | { kind: "offer"; title: string; line: string; bring: string; notNow: string }
  | { kind: "kept"; title: string; line: string; button: string; about: string };
export type KeptBringAnswer =
  | { ok: true }
  | { ok: false; reason: "refused" | "none" | "cancelled" | "failed" };
export type KeptNotNowAnswer = { ok: true } | { ok: false; reason: "refused" | "none" | "failed" };
