/**
 * NAME     index: the hands-free voice conversation in the main window
 * PURPOSE  Only this page can open and close the microphone, so the voice chord comes through it too.
 * SCOPE    createMoxelVoice, once per page
 */
import type { MainSurfaces } from "#page/bridges.ts";
import { createVoiceRow, type VoiceRow } from "./row.ts";
import { createVoiceSession, type SessionDeps, type VoiceSession } from "./session.ts";
import { statusText } from "./words.ts";

export interface MoxelVoice extends VoiceSession, VoiceRow {
  statusText: typeof statusText;
}

export function createMoxelVoice(
  deps: SessionDeps & { ov: Pick<MainSurfaces["ov"], "on"> },
): MoxelVoice {
  const { voice, ov } = deps;
  const session = createVoiceSession(deps);
  const row = createVoiceRow(session);

  voice?.onTextDelta(({ text }) => session.pushDelta(text));
  voice?.onEnded(({ reason }) => session.ended(reason));
  // Every reply ends with this push, whether it was completed, cut off or left unspoken.
  ov.on("moxel:tts:done", () => session.cancelPlayback());
  session.onMicrophoneLost(
    (reason) =>
      void voice?.chordResult({ ok: true, captureOk: false, reason }).catch(() => undefined),
  );
  voice?.onChordStart(() => {
    if (row.isActive()) return; // the main process ends a live conversation itself
    row
      .toggle()
      .then((result) => voice.chordResult(result))
      .catch(() => undefined);
  });
  return { ...session, ...row, statusText };
}
