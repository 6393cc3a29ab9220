/**
 * NAME     managed: the part of the policy that no file can change
 * PURPOSE  The agent's input never takes the screen from the user.
 * SCOPE    MANAGED
 */
export const MANAGED = {
  inputTools: new Set([
    "click",
    "right_click",
    "drag",
    "type_text",
    "press_key",
    "hotkey",
    "scroll",
    "set_value",
  ]),
  /** The only tools that may use the real pointer. */
  pointerTools: new Set(["click", "right_click", "drag", "scroll"]),
  /** They would change the tab that the user looks at. */
  tabChords: new Set([
    ..."123456789".split("").map((digit) => `cmd+${digit}`),
    "cmd+[",
    "cmd+]",
    "cmd+shift+[",
    "cmd+shift+]",
  ]),
} as const satisfies Record<string, ReadonlySet<string>>;

export type ManagedPolicy = { readonly [Part in keyof typeof MANAGED]: ReadonlySet<string> };
