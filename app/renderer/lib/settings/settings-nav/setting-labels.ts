/**
 * NAME     setting-labels: the label of the row that shows each setting
 * PURPOSE  A refusal names a setting as the user sees it, never by its key.
 * SCOPE    SETTING_LABELS, ACCOUNT_FIELD_LABELS and ACCOUNT_FIELD_REASONS.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";

/**
 * The inner Map is typed by the keys of StoredSettings, so a misspelt key fails to compile, while
 * the exported type takes any string because refused keys arrive as plain strings. A key without
 * an entry here is counted, not named: a refusal of resume, a and b reads "About you and 2 other
 * settings weren’t saved." noticeText also keeps a notice's own message unless at least one
 * refused key has an entry here.
 */
export const SETTING_LABELS: ReadonlyMap<string, string> = new Map<keyof StoredSettings, string>([
  ["account", "Your profile"],
  ["userName", "Display name"],
  ["resume", "About you"],
  ["memoryProfile", "Habits and preferences"],
  ["memoryVolatile", "Current project"],
  ["speakerNames", "Speakers"],
  ["vocabulary", "Vocabulary"],
  ["transcriptCorrection", "Transcript correction"],
  ["models", "Smart model choice"],
  ["provider", "Provider"],
  ["dictationCleanupLevel", "How much to clean up"],
  ["dictationStyle", "Writing style"],
  ["talk", "Hold to ask"],
  ["markHold", "Select to ask"],
  ["dictationHold", "Hold to dictate"],
  ["voice", "Voice conversation"],
  ["dictationInlineCommands", "Spoken punctuation"],
  ["dictationIntentCommands", "Spoken commands"],
  ["dictationScreenContext", "Use words on screen"],
  ["moxelSkin", "Colour"],
  ["moxelSize", "Size"],
  ["moxelLook", "Look"],
  ["moxelLife", "Moxel Life"],
  ["webSearch", "Web lookups"],
  ["autoUpdate", "Check for updates"],
  ["smart", "Smart model"],
  ["plainCode", "Plain code"],
  ["cua", "Letting Moxel act"],
  ["video", "Video editing"],
  ["greetOnOpen", "Say hello when Ottervale opens"],
  ["tts", "Moxel’s voice"],
  ["moxelLanguage", "Answer in"],
  ["sttLanguage", "Listen for"],
  ["notetakerCallOffer", "Offer to take notes"],
  ["notetakerConsentReminder", "Remind me to tell the others"],
  ["notetakerChatNotice", "Notice for the chat"],
  ["meetingCues", "Live cues"],
  ["meetingCueVision", "Read names from the call"],
  ["meetingCueVisionScreen", "Use the whole screen"],
  ["fullNativeMode", "Full native mode"],
  ["collectTraining", "Collect training samples"],
]);

/**
 * When account is refused, rejectionText puts the labels of the sent fields found here in place of
 * "Your profile", in the order of the patch. A patch with only other fields, such as avatar, keeps
 * "Your profile". ACCOUNT_FIELD_REASONS is built from these keys, so this map must come first.
 */
export const ACCOUNT_FIELD_LABELS: ReadonlyMap<string, string> = new Map([
  ["firstName", "First name"],
  ["lastName", "Last name"],
  ["role", "Role"],
  ["company", "Company"],
]);

/** All four fields are stored under the same rule. */
export const ACCOUNT_FIELD_REASONS: ReadonlyMap<string, string> = new Map(
  [...ACCOUNT_FIELD_LABELS.keys()].map((field) => [
    field,
    "keep it to one short line of plain text.",
  ]),
);
