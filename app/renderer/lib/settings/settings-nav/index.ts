/**
 * NAME     settings-nav: the stateless rules that the Settings window and first run share
 * PURPOSE  Gathers them in one object. None starts a timer or calls a bridge.
 * SCOPE    Exports SettingsNav.
 */
import * as account from "./account.ts";
import * as grantRows from "./grant-rows.ts";
import * as keys from "./keys.ts";
import * as messages from "./messages.ts";
import * as pages from "./pages.ts";
import * as savingRules from "./saving-rules.ts";
import * as settingLabels from "./setting-labels.ts";
import * as shortcutRows from "./shortcut-rows.ts";
import * as signInWords from "./sign-in-words.ts";

export const SettingsNav = Object.freeze({
  ...keys,
  ...pages,
  ...messages,
  ...account,
  ...savingRules,
  ...settingLabels,
  ...signInWords,
  ...shortcutRows,
  ...grantRows,
});
