/**
 * NAME     load-sharp: loads the native picture library on first use
 * PURPOSE  Loading it takes a third of a second of processor time, and many runs never need a picture.
 */
export const loadSharp = async () => (await import("sharp")).default;
