/**
 * NAME     kept-words: the texts shown when saved data is set aside or restored
 * PURPOSE  Each says what happened, that nothing is lost and what to do.
 * SCOPE    keptWord, for the launch notices and the Settings row.
 */
export type KeptForm = keyof typeof WORDS;
export type KeptPlatform = "mac" | "windows";
/** Looks up a text. Returns no text for an unknown form. */
export type KeptWords = (form: KeptForm, platform: KeptPlatform) => unknown;

const WORDS = {
  "settings.vault-kept-title": "Kept data",
  "settings.vault-kept-line": "Set aside on {date}",
  "settings.vault-kept-button": "Bring back…",
  "settings.vault-kept-about":
    "Your earlier sign-ins, notes and projects lie in a folder of their own on this {computer}. Bringing them back restarts Moxel and sets aside what you use now.",
  "app.vault-kept":
    "This {computer} could no longer open your saved data, so it was set aside, safe and whole. Sign in to go on.",
  "app.vault-kept-signed-in":
    "This {computer} could no longer open your saved data, so it was set aside, safe and whole. You can go on as usual.",
  "app.vault-kept-sign-in": "Sign in",
  "app.vault-back": "Your earlier data is back.",
  "app.vault-unreadable":
    "Your saved sign-ins and secrets can’t be read on this {computer}. They were left as they are.",
  "app.settings-kept":
    "Your settings file was damaged, so Moxel starts with his usual settings. The old file is kept beside the new one.",
  "app.settings-unreadable":
    "Your settings can’t be read right now. They were left as they are, and until they open, Moxel goes carefully and keeps no changes.",
  "app.settings-unsaved": "That change couldn’t be saved. Your settings are as they were before.",
  "app.profile-kept":
    "Your profile on this {computer} was damaged, so it starts empty. The old file is kept beside the new one.",
  "app.vault-offer": "Your earlier data opens again on this {computer}. Bring it back?",
  "app.vault-offer-bring": "Bring it back",
  "app.vault-offer-not-now": "Not now",
} as const;

export function keptWord(form: KeptForm, platform: KeptPlatform): string {
  return WORDS[form].replace("{computer}", platform === "mac" ? "Mac" : "PC");
}
