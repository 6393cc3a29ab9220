/**
 * NAME     taskbar: the space reserved for an auto-hiding Windows taskbar
 * PURPOSE  The taskbar can reappear at any time, so the overlays and the panel keep clear of it.
 * SCOPE    Exports AUTOHIDE_RESERVE.
 */
/** The taskbar's height, in device-independent points. */
export const AUTOHIDE_RESERVE = 48;
