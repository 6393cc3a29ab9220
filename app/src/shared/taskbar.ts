/**
 * NAME     taskbar: the room that a hidden taskbar of Windows is left
 * PURPOSE  it comes back over its edge; the overlays and the panel both keep clear of that
 * SCOPE    AUTOHIDE_RESERVE
 */
/** Its height, in device-independent points. */
export const AUTOHIDE_RESERVE = 48;
