/**
 * NAME     captions: whether spoken lines are also shown as subtitles
 * PURPOSE  The overlay paints the subtitle band, and the main process tells the model about it.
 * SCOPE    CAPTIONS_ON_SCREEN. Lines that are not heard are always shown.
 */
export const CAPTIONS_ON_SCREEN: boolean = false;
