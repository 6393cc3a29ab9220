/**
 * NAME     voice-settings: the choices of Moxel's voice and languages
 * PURPOSE  Switching the voice off also stops the line that is being spoken.
 * SCOPE    bindVoiceSettings, before bindFields draws the selects. fields.ts fills and saves them. moveNotchDemo
 */
import { make } from "#page/lib/dom/make.ts";
import { NotchDemo } from "#page/lib/first-run/notch-demo.ts";
import { MoxelLanguages } from "#page/lib/words/languages.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId, field } from "../elements.ts";
import { voice } from "../voice.ts";

let notchDemo: ReturnType<typeof NotchDemo.mount> = null;

export function bindVoiceSettings(): void {
  fillMoxelLanguages("moxel-language");
  fillMoxelLanguages("stt-language");
  const output = field("tts-provider");
  output.addEventListener("change", () => output.value === "off" && voice()?.stop());
  const shape = PlatformFace.card === "panel" ? "pill" : "notch";
  notchDemo = NotchDemo.mount(byId("notch-demo"), { shape });
  moveNotchDemo(false);
}

export function moveNotchDemo(isWindowOpen: boolean): void {
  notchDemo?.setAway(!isWindowOpen);
}

function fillMoxelLanguages(id: string): void {
  const { MOXEL_LANGUAGES, label } = MoxelLanguages;
  const options = MOXEL_LANGUAGES.map((it) =>
    make(document, "option", { value: it.code }, label(it)),
  );
  field(id).append(...options);
}
