/**
 * NAME     rules: what a permission row says and offers in each state
 * PURPOSE  First run and the Permissions page read a grant's status by the same rule.
 * SCOPE    Pure: seedPhase, rowView, rowsFor and wordsFor.
 */
import { deepFreeze } from "../../common/deep-freeze.ts";
import { type Face, type GrantKind, PlatformFace } from "../../words/platform-face.ts";

/** "unknown": not read yet. */
export type PermPhase = "unknown" | "idle" | "waiting" | "granted" | "denied" | "restricted";

export interface RowSpec {
  kind: GrantKind;
  title: string;
  line: string;
  about: string;
  /** False where the platform needs no such grant. Its `about` is still shown. */
  row: boolean;
}

export interface RowView {
  phase: PermPhase;
  button: boolean;
  action: "ask" | "fix" | null;
  label: string;
  busy: boolean;
  /** Shown in the button's place. */
  word: string;
  tone: "ok" | "warn" | "mute" | "wait" | "";
  hint: string;
}

export const KINDS: readonly GrantKind[] = Object.freeze(["microphone", "screen", "accessibility"]);
export const MICROPHONE_LINE = "Only while you talk, dictate or record";
export const ASK_LABEL = "Allow…";

export function rowsFor(face: Face = PlatformFace): readonly RowSpec[] {
  const specs: Omit<RowSpec, "row">[] = [
    {
      kind: "microphone",
      title: "Microphone",
      line: MICROPHONE_LINE,
      about: face.say("first-run.mic-about"),
    },
    {
      kind: "screen",
      title: face.say("permission.screen-title"),
      line: face.say("permission.screen"),
      about: face.say("permission.screen-about-first-run"),
    },
    {
      kind: "accessibility",
      title: face.say("permission.accessibility-title"),
      line: face.say("permission.accessibility"),
      about: face.say("permission.accessibility-about-first-run"),
    },
  ];
  return deepFreeze(specs.map((spec) => ({ ...spec, row: face.grants.includes(spec.kind) })));
}

export function wordsFor(face: Face) {
  return Object.freeze({
    wait: face.say("first-run.perm-waiting"),
    fix: face.say("first-run.perm-fix"),
    screenFix: face.say("permission.screen-add-hint"),
    blocked: face.say("first-run.perm-blocked"),
    open: face.say("first-run.perm-open"),
    prompts: face.grantPrompt,
  });
}

/**
 * Returns a row's phase while no request is out, or null for an unreadable status. macOS reports the screen as denied
 * before anyone has asked, and Accessibility never as denied, so only `asked` tells "off" from "not asked yet".
 */
export function seedPhase(
  kind: GrantKind,
  status: unknown,
  asked: boolean,
  prompts = true,
): PermPhase | null {
  if (status === "granted") return "granted";
  if (status === "restricted") return prompts ? "restricted" : "denied";
  if (status === "denied") return kind === "screen" && !asked ? "idle" : "denied";
  if (status === "not-determined") return asked ? "denied" : "idle";
  return null;
}

export function rowView(kind: GrantKind, phase: PermPhase, face: Face = PlatformFace): RowView {
  const words = wordsFor(face);
  const empty: RowView = {
    phase,
    button: false,
    action: null,
    label: "",
    busy: false,
    word: "",
    tone: "",
    hint: "",
  };
  const open: RowView = { ...empty, button: true, action: "fix", label: words.open };
  if (phase === "granted") return { ...empty, word: "Allowed", tone: "ok" };
  if (phase === "waiting")
    return { ...empty, button: true, label: words.wait, busy: true, tone: "wait" };
  if (!words.prompts) {
    const isOff = phase === "denied" || phase === "restricted";
    return isOff ? { ...open, tone: "warn", hint: words.fix } : open;
  }
  if (phase === "restricted")
    return { ...empty, word: "Blocked", tone: "mute", hint: words.blocked };
  if (phase === "denied")
    return { ...open, tone: "warn", hint: kind === "screen" ? words.screenFix : words.fix };
  return { ...empty, phase: "idle", button: true, action: "ask", label: ASK_LABEL };
}
