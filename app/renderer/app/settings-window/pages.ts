/**
 * NAME     pages: shows one page of Settings and refreshes its content
 * PURPOSE  The sidebar changes the page by click, by arrow keys and by typing a page's name.
 * SCOPE    bindTabs, showSettingsPage, showOpeningPage, refreshShownPage
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { accountView, refreshAccount } from "../account/page.ts";
import { clearRefusal } from "../account/sign-in.ts";
import { byId } from "../elements.ts";
import { renderNotes } from "../notes/render.ts";
