/**
 * NAME     lines: what the capture tells the user while notes are taken
 * PURPOSE  A lost device is reported once, with a way on.
 * SCOPE    DEVICE_STOPPED, DEVICES_CHANGED, BACKUP_MIC
 */
/** `isMicLost`: the user's own side is missing until BACKUP_MIC is reported. */
export type Report = (line: string, isMicLost?: boolean) => void;

export const DEVICE_STOPPED = "Your audio device stopped. Stop and restart notes to reconnect.";
export const DEVICES_CHANGED = "Audio devices changed. Stop and restart notes to reconnect.";
export const BACKUP_MIC = "Switched to your backup mic.";
