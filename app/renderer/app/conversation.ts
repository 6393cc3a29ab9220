/**
 * NAME     conversation: sets up the hands-free voice conversation in the main window
 * PURPOSE  The voice chord works from start-up, also while the window is hidden.
 * SCOPE    startConversation, which also wires the Voice page's row
 */
import { createMoxelVoice } from "#page/lib/moxel/audio/voice/index.ts";

export function startConversation(): void {
  createMoxelVoice(window).wireRow(document);
}
