/**
 * NAME     boot: starts the page of the panel by the clock
 * PURPOSE  it meets the main process at one bridge, and nowhere else
 * SCOPE    loaded by panel.html
 */
import { createPanelPage } from "#page/lib/panel/panel.ts";

createPanelPage(document, window.panel);
