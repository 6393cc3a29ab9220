/**
 * NAME     table: Final Cut Pro's own features that a request can name
 * NOTES    `keys` is how Final Cut ships. What is pressed comes from the live menus.
 */
export type Selection = "audio" | "video" | "one-video" | "timeline";
export interface NativeRecipe {
  /** Its name among the catalog's features. */
  catalogKey: string;
  /** The catalog's command that runs it. */
  command: string;
  name: string;
  /** A shorter name, for a card's row. */
  ask?: string;
  keys: string | null;
  /** What must be selected before its key does anything. */
  selection: Selection;
  /** Shows that the key landed. Without one, only the timeline tells. */
  lands: string | null;
  /** A press of Return on its dialog's default button. */
  confirm: boolean;
  /** What the user does by hand. */
  user: string | null;
  /** What the timeline holds afterwards. */
  effect: string;
  /** For the card. */
  what: string;
}

export const RECIPES: ReadonlyMap<string, NativeRecipe> = new Map<string, NativeRecipe>([
  [
    "fcp.generate-captions",
    {
      catalogKey: "generate_captions",
      command: "CreateCaptions",
      name: "Generate Captions",
      keys: "cmd+shift+c",
      selection: "timeline",
      lands: "Generate Captions",
      confirm: true,
      user: null,
      effect: "captions",
      what: "Final Cut's own Generate Captions writes captions from the speech",
    },
  ],
  [
    "fcp.enhance-audio",
    {
      catalogKey: "enhance_audio",
      command: "EnhanceAudio",
      name: "Enhance Audio (Voice Isolation)",
      ask: "Voice Isolation",
      keys: "cmd+alt+a",
      selection: "audio",
      lands: null,
      confirm: false,
      user: null,
      effect: "audio-enhance",
      what: "Final Cut's own Enhance Audio analyses the sound and isolates the voice",
    },
  ],
  [
    "fcp.auto-mask",
    {
      catalogKey: "auto_mask",
      command: "AddSemanticMaskEffect",
      name: "Auto Mask",
      keys: "cmd+ctrl+k",
      selection: "video",
      lands: null,
      confirm: false,
      user: null,
      effect: "mask",
      what: "Final Cut's own Auto Mask finds the subject and masks it",
    },
  ],
  [
    "fcp.magnetic-mask",
    {
      catalogKey: "magnetic_mask",
      command: "AddObjectMaskEffect",
      name: "Magnetic Mask",
      keys: null,
      selection: "video",
      lands: null,
      confirm: false,
      user: "Click the subject in the viewer, then Analyze",
      effect: "mask",
      what: "Final Cut's own Magnetic Mask tracks the subject you pick",
    },
  ],
  [
    "fcp.enhance-light-and-color",
    {
      catalogKey: "enhance_light_and_color",
      command: "AddEnhanceLightAndColorEffect",
      name: "Enhance Light and Color",
      keys: "cmd+ctrl+alt+o",
      selection: "video",
      lands: null,
      confirm: false,
      user: null,
      effect: "light-color",
      what: "Final Cut's own Enhance Light and Color balances exposure and colour",
    },
  ],
  [
    "fcp.detect-edits",
    {
      catalogKey: "edit_detection",
      command: "SceneDetectBlade",
      name: "Detect Edits",
      keys: "shift+e",
      selection: "one-video",
      lands: null,
      confirm: false,
      user: null,
      effect: "cuts",
      what: "Final Cut's own Detect Edits cuts the clip where its shots change",
    },
  ],
  [
    "fcp.match-color",
    {
      catalogKey: "match_color",
      command: "ToggleMatchColor",
      name: "Match Color",
      keys: "cmd+alt+m",
      selection: "video",
      lands: "Apply Match",
      confirm: false,
      user: "Click the frame to match, then Apply Match",
      effect: "match-color",
      what: "Final Cut's own Match Color matches this clip to a frame you pick",
    },
  ],
  [
    "fcp.smart-conform",
    {
      catalogKey: "smart_conform",
      command: "AutoReframe",
      name: "Smart Conform",
      keys: null,
      selection: "timeline",
      lands: null,
      confirm: false,
      user: null,
      effect: "reframe",
      what: "Final Cut's own Smart Conform reframes each shot for the project's shape",
    },
  ],
]);

const OFF = "Final Cut's own features are switched off";
const WHY_SAID: ReadonlyMap<string, string> = new Map([
  ["owner-ruling-no", OFF],
  ["owner-ruling-pending", OFF],
  ["feature-unavailable", "your Final Cut doesn't have it"],
  ["needs-apple-silicon", "it needs a Mac with Apple silicon"],
  ["needs-newer-final-cut", "it needs a newer Final Cut Pro"],
  ["language-unsupported", "it doesn't caption that language"],
  ["needs-voice-isolation", "your Final Cut doesn't have Voice Isolation"],
  ["no-catalog", "Final Cut's features couldn't be read on this Mac"],
  ["not-a-mac", "it needs Final Cut Pro, on a Mac"],
  ["not-in-menus", "it isn't in Final Cut's menus on this Mac"],
  ["unknown-recipe", "it isn't one of Final Cut's features"],
  ["by-hand", "not in this version"],
]);

/** A refusal in the plan card's words. */
export function whySaid(code: string): string {
  return WHY_SAID.get(code) ?? "it can't run in Final Cut from here";
}
