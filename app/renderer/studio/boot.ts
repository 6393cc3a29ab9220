/**
 * NAME     boot: starts the Edit Studio's page
 * SCOPE    loaded by studio.html
 */
import { createPlainPage } from "#page/lib/edit-studio/plain-page.ts";

createPlainPage(document, window.studio);
