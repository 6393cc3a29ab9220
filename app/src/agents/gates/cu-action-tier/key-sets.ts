/**
 * NAME     key-sets: keys and chords by what they may do without a question
 * PURPOSE  moving about changes nothing; closing, quitting and saving do
 * SCOPE    the key rules; COVERED_KEYS and TAB_SWITCH for the loop
 * NOTES    spelled as the key parser writes them, with cmd for Windows' ctrl
 */
const keys = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/u));

/** They move the caret, the selection, the focus or the view. */
export const COVERED_KEYS = keys(`
  up down left right home end pageup pagedown tab shift+tab escape
  shift+up shift+down shift+left shift+right shift+home shift+end shift+pageup shift+pagedown
  alt+left alt+right alt+shift+left alt+shift+right
  cmd+left cmd+right cmd+up cmd+home cmd+end
  cmd+shift+left cmd+shift+right cmd+shift+up cmd+shift+down cmd+shift+home cmd+shift+end
  cmd+a cmd+f cmd+g cmd+shift+g cmd+plus cmd+minus cmd+equal cmd+0`);

/** They flip between a browser's tabs, away from the page the run was checked on. */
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
