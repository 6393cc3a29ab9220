/**
 * NAME     audio-feed: passes the main window's audio to the meeting's transcript
 * PURPOSE  Both sides of a call are transcribed for its notes, without what the user says to Moxel or dictates.
 * SCOPE    createAudioFeed. The listening channels pass every frame to it.
 * NOTES    Runs for every frame of both sides, so keep it cheap.
 */
export type AudioSide = "you" | "them";

export interface MeetingEars {
  capturing(): boolean;
  /** The talk keys are held. */
  isMoxelAsked(): boolean;
  /** Reports that this side is delivering frames. */
  noteFrame(side: AudioSide): void;
  /** Samples of 16 kHz mono PCM. */
  push(side: AudioSide, frame: Buffer): void;
}

export function createAudioFeed(deps: {
  /** Undefined until the meeting's speech engine exists. */
  ears: () => MeetingEars | undefined;
  dictating: () => boolean;
}): (side: AudioSide, frame: unknown) => void {
  return function pushAudio(side, frame) {
    const ears = deps.ears();
    if (!ears?.capturing()) return;
    ears.noteFrame(side);
    if (!recordsFrame(side, deps.dictating() || ears.isMoxelAsked())) return;
    const bytes = bytesOf(frame);
    if (bytes) ears.push(side, bytes);
  };
}

/** Words for a document or for Moxel are no part of the meeting. */
export function recordsFrame(side: AudioSide, dictating: boolean): boolean {
  return side === "them" || !dictating;
}

function bytesOf(frame: unknown): Buffer | null {
  if (Buffer.isBuffer(frame)) return frame;
  if (ArrayBuffer.isView(frame)) {
    return Buffer.from(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength));
  }
  return frame instanceof ArrayBuffer ? Buffer.from(new Uint8Array(frame)) : null;
}
