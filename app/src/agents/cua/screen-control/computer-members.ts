/**
 * NAME     computer-members: what a screen-control run may ask the computer to do
 * PURPOSE  The model is offered only what the installed helper can do and the user's policy may allow.
 * SCOPE    MEMBERS, enabledMembers, pointerCapable; pure
 * NOTES    A middle click is never offered: it closes tabs, and the safety gates have no rule for it.
 */
import { BASE_CAPS, type HelperCap } from "../input-helper/caps.ts";

export { BASE_CAPS };

export const MEMBERS = [
  "screenshot",
  "zoom",
  "cursor_position",
  "open",
  "left_click",
  "right_click",
  "double_click",
  "triple_click",
  "left_click_drag",
  "scroll",
  "type",
  "key",
  "wait",
  "mouse_move",
  "left_mouse_down",
  "left_mouse_up",
  "hold_key",
] as const;

export type Member = (typeof MEMBERS)[number];

/** Only for a run that holds the real pointer, each with the capability that it needs. */
const POINTER_MEMBER_CAPS: ReadonlyMap<Member, HelperCap> = new Map([
  ["mouse_move", "move"],
  ["left_mouse_down", "button"],
  ["left_mouse_up", "button"],
  ["hold_key", "hid-keys"],
]);

export const POINTER_MEMBERS: ReadonlySet<string> = new Set(POINTER_MEMBER_CAPS.keys());

const MEMBER_CAPS: ReadonlyMap<Member, HelperCap> = new Map([
  ["cursor_position", "pointer"],
  ["double_click", "clicks"],
  ["triple_click", "clicks"],
  ["left_click_drag", "drag"],
  ["scroll", "scroll-at"],
  ["type", "type-stdin"],
]);

/** The policy's tools for the members that act. One allowed tool is enough. */
const MEMBER_TOOLS: ReadonlyMap<Member, readonly string[]> = new Map([
  ["open", ["launch_app"]],
  ["left_click", ["click"]],
  ["right_click", ["right_click"]],
  ["double_click", ["click"]],
  ["triple_click", ["click"]],
  ["left_click_drag", ["drag"]],
  ["scroll", ["scroll"]],
  ["type", ["type_text"]],
  ["key", ["press_key", "hotkey"]],
  ["mouse_move", ["click"]],
  ["left_mouse_down", ["drag"]],
  ["left_mouse_up", ["drag"]],
  ["hold_key", ["press_key", "hotkey"]],
]);

const POINTER_CAPS: readonly HelperCap[] = ["hid", "pointer", "home", "move", "button", "hid-keys"];

type Delivery = "background" | "pointer";

/** The agent's policy, as far as the members need it. */
export interface MemberPolicy {
  evaluate: (action: { tool: string; args: { delivery_mode: Delivery } }) => { decision: string };
}

/** Whether the helper can drive the real pointer and keyboard. */
export function pointerCapable(caps: readonly string[] | null | undefined): boolean {
  return POINTER_CAPS.every((cap) => caps?.includes(cap));
}

/** Without a policy nothing is denied. One that throws denies everything that acts. */
export function enabledMembers(
  caps: readonly string[] | null | undefined,
  policy?: MemberPolicy | null,
  { pointer = false }: { pointer?: boolean } = {},
): Member[] {
  const usesPointer = pointer && pointerCapable(caps);
  const isDenied = (tool: string, delivery: Delivery): boolean => {
    if (!policy) return false;
    try {
      return policy.evaluate({ tool, args: { delivery_mode: delivery } }).decision === "deny";
    } catch {
      return true;
    }
  };
  return MEMBERS.filter((member) => {
    const isPointerMember = POINTER_MEMBER_CAPS.has(member);
    if (isPointerMember && !usesPointer) return false;
    const cap = POINTER_MEMBER_CAPS.get(member) ?? MEMBER_CAPS.get(member);
    if (cap && !caps?.includes(cap)) return false;
    const delivery = isPointerMember && member !== "hold_key" ? "pointer" : "background";
    const tools = MEMBER_TOOLS.get(member);
    return !tools || tools.some((tool) => !isDenied(tool, delivery));
  });
}
