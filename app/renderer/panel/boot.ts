/**
 * NAME     boot: starts the taskbar panel's page
 * PURPOSE  Connects the panel to the main process through its one bridge.
 * SCOPE    loaded by panel.html
 */
import { createPanelPage } from "#page/lib/panel/panel.ts";

createPanelPage(document, window.panel);
