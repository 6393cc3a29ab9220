/**
 * NAME     lines: what the capture tells the user while notes are taken
 * PURPOSE  A lost device is reported once, with a way on.
 * SCOPE    DEVICE_STOPPED, DEVICES_CHANGED, BACKUP_MIC, CALL_BACK
 */
/** Says whether a side of the call is missing from the notes. One that is left out is as before. */
export interface LostSides {
  mic?: boolean;
  call?: boolean;
}
export type Report = (line: string, lost?: LostSides) => void;

export const DEVICE_STOPPED = "Your audio device stopped. Stop and restart notes to reconnect.";
export const DEVICES_CHANGED = "Audio devices changed. Stop and restart notes to reconnect.";
export const BACKUP_MIC = "Switched to your backup mic.";
export const CALL_BACK = "The call can be heard again.";
