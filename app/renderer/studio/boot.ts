/**
 * NAME     boot: starts the Edit Studio's page
 * SCOPE    loaded by studio.html
 */
import { EditStudioShell } from "#page/lib/edit-studio/shell/index.ts";

const mount = document.querySelector("#studio");
if (mount) EditStudioShell.start(mount, window.studio);
