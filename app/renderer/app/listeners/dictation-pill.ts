/**
 * NAME     dictation-pill: shows that dictation is running
 * PURPOSE  At the start it names the keys that are really bound. The Notes page marks the moment.
 * SCOPE    startDictationPill
 */
import type { DictationState } from "#bridge/types/dictation.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { ntNoteDictation } from "../notes/transcript.ts";
import { pageState } from "../page-state.ts";

const HINT_MS = 3_000;
const LISTENING = "Listening…";
const NEEDS_GRANT = " · grant Accessibility for the hold chord";

let dictationActive = false;

export function startDictationPill(): void {
  window.ov.on("dictation:state", show);
}

function show(state: DictationState): void {
  const { active, phase } = state;
  const hasBegun = active && !dictationActive;
  dictationActive = active;
  document.body.classList.toggle("dictation-active", active);
  document.body.dataset["dictationPhase"] = phase;

  const pill = byId("dictation-pill");
  pill.hidden = !active;
  pill.dataset["phase"] = phase;
  const hint = hasBegun ? chordHint(state) : "";
  pill.textContent = active ? hint || LISTENING : "";
  if (!hasBegun) return;
  attempt(ntNoteDictation);
  window.setTimeout(() => {
    if (pill.textContent === hint) pill.textContent = LISTENING;
  }, HINT_MS);
}

/** Names the dictation keys, never the keys for talking. */
function chordHint({ holdChordLive }: DictationState): string {
  if (holdChordLive) return PlatformFace.say("settings.dictation-pill");
  const { keybindings, dictationHold = false } = pageState.settings ?? {};
  const keys = SettingsNav.shortcutCaps(keybindings?.["dictation"]).join("");
  const toggle = keys && PlatformFace.say("settings.dictation-toggle", { keys });
  return toggle && dictationHold ? toggle + NEEDS_GRANT : toggle;
}
