/**
 * NAME     double-click: how long after a click another one belongs to it
 * PURPOSE  A button can go, or change its meaning, at the first click of a double-click.
 * SCOPE    Exports DOUBLE_CLICK_MS, used by the overlay's page and by the main process.
 */
export const DOUBLE_CLICK_MS = 500;
