/**
 * NAME     grant-rows: the rows of the Permissions page and the Open at login row
 * PURPOSE  Says what each row shows and offers for the state that the operating system reports.
 * SCOPE    Pure. Every function takes a face and defaults to this page's.
 */
import type { LoginItem } from "#bridge/types/host.ts";
import { deepFreeze } from "../../common/deep-freeze.ts";
import { ASK_LABEL, MICROPHONE_LINE, seedPhase } from "../../first-run/permissions/rules.ts";
import { type Face, type GrantKind, PlatformFace } from "../../words/platform-face.ts";

export interface Permission {
  kind: GrantKind;
  label: string;
  line: string;
  about: string;
  /** False where the platform needs no such grant. Its `about` is still shown. */
  row: boolean;
}

export interface GrantView {
  word: string;
  tone: "ok" | "warn" | "idle";
  action: "request" | "open" | null;
  hint: string;
}

const MICROPHONE_ABOUT =
  "Hears you only when you ask: while you hold the keys or after you tap Speak, and during a conversation, dictation or recording you start.";

export const PERMISSIONS = permissionsFor();

export function permissionsFor(face: Face = PlatformFace): readonly Permission[] {
  const grants: Omit<Permission, "row">[] = [
    { kind: "microphone", label: "Microphone", line: MICROPHONE_LINE, about: MICROPHONE_ABOUT },
    ...(["screen", "accessibility"] as const).map((kind) => ({
      kind,
      label: face.say(`permission.${kind}-title`),
      line: face.say(`permission.${kind}`),
      about: face.say(`permission.${kind}-about`),
    })),
  ];
  return deepFreeze(grants.map((grant) => ({ ...grant, row: face.grants.includes(grant.kind) })));
}

/** `asked`: the row's Allow… was pressed since the page loaded. */
export function permissionState(
  status: string | null | undefined,
  { kind, asked = false }: { kind: GrantKind; asked?: boolean },
  face: Face = PlatformFace,
): GrantView {
  const off: GrantView = { word: "Not allowed", tone: "warn", action: "open", hint: "" };
  if (status === "granted") return { word: "Allowed", tone: "ok", action: null, hint: "" };
  if (!face.grantPrompt) {
    return status === "denied" || status === "restricted"
      ? off
      : { ...off, word: "", tone: "idle" };
  }
  const phase = seedPhase(kind, status, asked);
  if (phase === "restricted")
    return { word: "Blocked", tone: "warn", action: null, hint: face.say("permission.blocked") };
  if (phase === "denied")
    return { ...off, hint: kind === "screen" ? face.say("permission.screen-add-hint") : "" };
  if (status === "denied") return { ...off, action: "request" };
  return { word: "Not asked yet", tone: "idle", action: "request", hint: "" };
}

export function permissionButtonLabel(
  action: GrantView["action"],
  face: Face = PlatformFace,
): string {
  return action === "request" ? ASK_LABEL : face.say("permission.open-settings");
}

export function loginItemView(
  state: Partial<LoginItem> | null | undefined,
  face: Face = PlatformFace,
): { checked: boolean; disabled: boolean; hint: string; approve: boolean } {
  if (state?.available !== true) {
    return {
      checked: false,
      disabled: true,
      hint: "Available in the installed app",
      approve: false,
    };
  }
  const approve = state.status === "requires-approval";
  const hint = face.say(approve ? "settings.login-approve-hint" : "settings.login-hint");
  return { checked: approve || state.on === true, disabled: false, hint, approve };
}
