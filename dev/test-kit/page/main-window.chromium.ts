/**
 * NAME     main-window: a test's page with the markup of the main window
 * SCOPE    Exports openMainWindow. A test that needs the styles imports them itself.
 */
import markup from "#page/index.html?raw";

/** Shows the page as it is before its scripts run. `bridges` are what the preload script adds, such as `ov`. */
export function openMainWindow(bridges: object = {}): void {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  Object.assign(window, bridges);
}
