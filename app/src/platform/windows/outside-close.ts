/**
 * NAME     outside-close: another program asks the app to close
 * PURPOSE  An installer, `taskkill` or Task Manager gets an ordinary quit, instead of windows that
 *          come back by themselves.
 * SCOPE    watchOutsideClose
 */
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

const WM_CLOSE = 0x0010;
const WM_SYSCOMMAND = 0x0112;
/** The title bar's X, Alt+F4, or Close window on the taskbar. */
const SC_CLOSE = 0xf060;
/** A close within this time of the user's command is attributed to the user. */
const PERSON_MS = 2000;

export function watchOutsideClose(
  window: Pick<ShellWindow, "hookWindowMessage" | "isDestroyed">,
  quit: () => void,
  clock: Pick<Clock, "monotonic">,
): boolean {
  let byUser = -Infinity;
  try {
    window.hookWindowMessage(WM_SYSCOMMAND, (command) => {
      // The system uses the low four bits for itself.
      if ((wordOf(command) & 0xfff0) === SC_CLOSE) byUser = clock.monotonic();
    });
    window.hookWindowMessage(WM_CLOSE, () => {
      if (window.isDestroyed()) return;
      const isTheirs = clock.monotonic() - byUser <= PERSON_MS;
      byUser = -Infinity;
      if (!isTheirs) quit();
    });
    return true;
  } catch {
    return false;
  }
}

function wordOf(parameter: Buffer): number {
  return parameter.length >= 4 ? parameter.readUInt32LE() : 0;
}
