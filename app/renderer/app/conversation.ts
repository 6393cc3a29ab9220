/**
 * NAME     conversation: sets up the hands-free voice conversation in the main window
 * PURPOSE  The voice chord works from start-up, also while the window is hidden.
 * SCOPE    startConversation, which also wires the Voice page's row; moxelVoice
 */
import { createMoxelVoice, type MoxelVoice } from "#page/lib/moxel/audio/voice/index.ts";

let made: MoxelVoice | null = null;
export const moxelVoice = (): MoxelVoice => (made ??= createMoxelVoice(window));

export function startConversation(): void {
  moxelVoice().wireRow(document);
}
