/**
 * NAME     places: where Final Cut Pro and its user keep what the catalog reads
 * NOTES    Places inside the app are relative to it, and its user's to the home folder. Apple moves the
 *          app's own between releases; a place that moved costs its section of the catalog.
 */
export const RESOURCES = "Contents/Resources";
/** The folder whose `.lproj` folders hold the titles of the menus. */
export const EDITOR_STRINGS = "Contents/Frameworks/Flexo.framework/Versions/A/Resources";
export const EDITOR_STRINGS_FILE = "FFLocalizable.strings";
/** Commands whose menu item has another title than the command's name. */
export const MENU_TITLE_KEYS: ReadonlyMap<string, string> = new Map([
  ["AddObjectMaskEffect", "FFMenuAddObjectMaskEffect"],
  ["AddSemanticMaskEffect", "FFMenuAddSemanticMaskEffect"],
  ["ShareDefaultDestination", "FFMenuShareDefaultDestination"],
]);
/** What the Share menu writes after the default destination, with "%@" for the name. */
export const SHARE_MARK_KEY = "FFMenuShareDefaultFormat";

export const MOTION_RESOURCES =
  "Contents/PlugIns/MediaProviders/MotionEffect.fxp/Contents/Resources";
export const PE_TEMPLATES = "PETemplates.localized";
export const BUNDLED_ROOTS = [PE_TEMPLATES, "METemplates.localized"] as const;
export const USER_TEMPLATES = "Movies/Motion Templates.localized";
/** Inside a library. */
export const LIBRARY_TEMPLATES = "Motion Templates.localized";
