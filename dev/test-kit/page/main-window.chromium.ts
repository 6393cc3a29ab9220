/**
 * NAME     main-window: a test's page with the markup of the main window
 * SCOPE    Exports openMainWindow and push. A test that needs the styles imports them itself.
 */
import markup from "#page/index.html?raw";

const listeners = new Map<string, ((payload: unknown) => void)[]>();
const on = (channel: string, listener: (payload: unknown) => void) =>
  void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);

/**
 * Shows the page as it is before its scripts run. `bridges` are what the preload script adds. Unless `ov` has an `on` of its
 * own, the page hears what the test pushes.
 */
export function openMainWindow(
  bridges: { ov?: object; [name: string]: object | undefined } = {},
): void {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  listeners.clear();
  const { ov = {} } = bridges;
  if (!("on" in ov)) Object.assign(ov, { on });
  Object.assign(window, bridges, { ov });
}

/** Tells the page something, as the main process does. */
export function push(channel: string, payload: unknown = {}): void {
  for (const listener of listeners.get(channel) ?? []) listener(payload);
}
