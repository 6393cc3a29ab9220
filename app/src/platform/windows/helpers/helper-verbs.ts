/**
 * NAME     helper-verbs: the vocabulary shared by the Windows adapter and its helpers
 * PURPOSE  Each verb, event and refusal is defined once, for both ends.
 * SCOPE    imported by the adapter's areas and by the helpers' stand-ins; what the helpers send is `unknown` until checked
 */
import type { Box } from "#page/lib/common/geometry.ts";

export { MACHINE_GUID_VERB } from "../../machine-id.ts";

// ---- ottervale-input: sound -----------------------------------------------------------------------------------------

/**
 * No arguments. Returns { users: [{ pid, app, name, since }] }, with `since` in epoch milliseconds.
 */
export const MIC_USERS_VERB = "mic.users";
/** { on }; while it is on, each change of the users comes as an event. */
export const MIC_WATCH_VERB = "mic.watch";
/** { users }, in the same form as the verb's reply. */
export const MIC_USERS_EVENT = "mic.users";
/** No arguments. Returns { level, muted }. */
export const VOLUME_VERB = "out.volume";
/** No arguments, no data. Unmutes the default output. */
export const UNMUTE_VERB = "out.unmute";

// ---- cua-click: why it pressed nothing ------------------------------------------------------------------------------

export const ACT_REFUSALS = {
  /** The user still holds a modifier, which the keys would carry. */
  keysHeld: "keys-held",
  elevated: "elevated-target",
  secureDesktop: "secure-desktop",
  /** The keys were meant for one app while another is in front. */
  otherAppInFront: "key-needs-front-app",
  /** A password field has focus. */
  secureField: "secure-input",
} as const;

// ---- ottervale-uia: what `read.scene` says of an element ------------------------------------------------------------

/** Each field may be missing. */
export interface HelperElement {
  index: number;
  up?: number;
  win?: number;
  controlType: string;
  patterns: string[];
  name: string;
  value: string;
  help: string;
  automationId: string;
  localizedType: string;
  framework: string;
  className: string;
  ariaRole: string;
  password: boolean;
  readOnly: boolean;
  modal: boolean;
  focused: boolean;
  selected: boolean;
  enabled: boolean;
  rect: Box;
  display: number;
  shortcut: string;
}
