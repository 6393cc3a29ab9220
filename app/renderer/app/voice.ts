/**
 * NAME     voice: sets up speech playback in the main window
 * PURPOSE  This page plays all of Moxel's speech, even while the window is hidden.
 * SCOPE    startVoice; voice, absent until it has started
 */
import { createTtsSink, type TtsSink } from "#page/lib/moxel/audio/tts-sink/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { showStatus } from "./status.ts";

let sink: TtsSink | null = null;
export const voice = (): TtsSink | null => sink;

export function startVoice(): void {
  const { ov, moxel } = window;
  window.addEventListener("moxel-tts-notice", ({ detail }) =>
    showStatus(detail.message, { sticky: true, kind: "warning", key: detail.reason }),
  );
  const readLifeOn = async () => (await ov.settingsGet()).moxelLife;
  sink = createTtsSink({ doc: document, ov, moxel, readLifeOn, say: PlatformFace.say });
}
