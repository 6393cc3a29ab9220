/**
 * NAME     boot: starts the main window's page
 * PURPOSE  its pieces start in order; a broken one costs its own feature and nothing else
 * SCOPE    loaded by index.html; a new piece exports its start and stands in the list
 */
import { startAppearance } from "./appearance.ts";
import { startFirstRun } from "./first-run.ts";
import { startNotices } from "./notices.ts";
import { startSettingsWindow } from "./settings-window.ts";

const pieces: [name: string, start: () => void | Promise<void>][] = [
  ["notices", startNotices],
  ["appearance", startAppearance],
  ["settings-window", startSettingsWindow],
  ["first-run", startFirstRun],
];

for (const [name, start] of pieces) {
  void (async () => start())().catch((error: unknown) =>
    console.error(`[${name}] did not start:`, error),
  );
}
