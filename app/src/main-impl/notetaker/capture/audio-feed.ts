/**
 * NAME     audio-feed: the main window's sound on its way into the meeting's transcript
 * PURPOSE  both sides of a call are heard while notes are taken, and what the user dictates stays out of them
 * SCOPE    createAudioFeed; the listening channels hand every frame to it
 * NOTES    runs for every frame of both sides, so it does no more than it must
 */
export type AudioSide = "you" | "them";

export interface MeetingEars {
  capturing(): boolean;
  /** The microphone delivers. */
  _notesMicFrame(): void;
  /** Samples of 16 kHz mono PCM. */
  push(side: AudioSide, frame: Buffer): void;
}

export function createAudioFeed(deps: {
  /** Absent until the meeting's speech engine is there. */
  ears: () => MeetingEars | undefined;
  dictating: () => boolean;
}): (side: AudioSide, frame: unknown) => void {
  return function pushAudio(side, frame) {
    const ears = deps.ears();
    if (!ears?.capturing()) return;
    if (side === "you") {
      ears._notesMicFrame();
      if (deps.dictating()) return;
    }
    const bytes = bytesOf(frame);
    if (bytes) ears.push(side, bytes);
  };
}

function bytesOf(frame: unknown): Buffer | null {
  if (Buffer.isBuffer(frame)) return frame;
  if (ArrayBuffer.isView(frame)) {
    return Buffer.from(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength));
  }
  return frame instanceof ArrayBuffer ? Buffer.from(new Uint8Array(frame)) : null;
}
