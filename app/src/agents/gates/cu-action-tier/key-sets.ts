/**
 * NAME     key-sets: sets of keys and chords, grouped by verdict
 * PURPOSE  Navigation changes nothing; closing, quitting and saving do.
 * SCOPE    Used by the key rules. The run loop also reads COVERED_KEYS and TAB_SWITCH.
 * NOTES    Chords are in the key parser's spelling, with cmd standing for ctrl on Windows.
 */
const keys = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/u));

/** Keys that move the caret, the selection, the focus or the view. */
export const COVERED_KEYS = keys(`
  up down left right home end pageup pagedown tab shift+tab escape
  shift+up shift+down shift+left shift+right shift+home shift+end shift+pageup shift+pagedown
  alt+left alt+right alt+shift+left alt+shift+right
  cmd+left cmd+right cmd+up cmd+home cmd+end
  cmd+shift+left cmd+shift+right cmd+shift+up cmd+shift+down cmd+shift+home cmd+shift+end
  cmd+a cmd+f cmd+g cmd+shift+g cmd+plus cmd+minus cmd+equal cmd+0`);

/** Chords that switch browser tabs, away from the page that the run was checked against. */
export const TAB_SWITCH = keys(`
  cmd+1 cmd+2 cmd+3 cmd+4 cmd+5 cmd+6 cmd+7 cmd+8 cmd+9
  cmd+bracketleft cmd+bracketright cmd+shift+bracketleft cmd+shift+bracketright
  ctrl+tab ctrl+shift+tab cmd+tab cmd+shift+tab cmd+alt+left cmd+alt+right cmd+pageup cmd+pagedown`);
/** In a browser these go through the page's history instead. */
export const HISTORY_KEYS = keys("cmd+bracketleft cmd+bracketright");

export const CONFIRM_CHORDS = keys(`
  cmd+q cmd+w cmd+shift+w cmd+alt+w cmd+shift+q alt+f4 cmd+shift+s cmd+p cmd+x cmd+shift+z`);

/** Finder's chords that leave a selected file as it is, or only copy it. */
export const FINDER_FILE_CHORDS = keys("cmd+c cmd+d cmd+i cmd+y");
export const FILE_ITEM_ROLES = keys("AXRow AXCell AXImage AXOutline AXList AXTable AXBrowser");
