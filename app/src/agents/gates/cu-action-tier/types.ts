/**
 * NAME     types: the types of a proposed screen action, its context and its verdict
 * PURPOSE  The run loop gathers the context, and the tier reads nothing else.
 * SCOPE    Used by the screen-action tier, the gates after it and the screen-control loop.
 * NOTES    Coordinates are global and device-independent. Any context field may be missing, which means unknown, not
 *          absent.
 */
import type { KeyColumn } from "#main/agents/cua/key-table.ts";
import type { Box, Point } from "#page/lib/common/geometry.ts";
import type { Effect, PowerItem } from "../step-effect/index.ts";
import type { Surroundings } from "../surroundings.ts";

export type StepVerb =
  | "point_click"
  | "point_drag"
  | "point_scroll"
  | "point_move"
  | "point_down"
  | "point_up";

export interface ActionStep {
  /** a verb the tier does not know is refused */
  readonly verb: StepVerb | (string & {});
  readonly button?: "left" | "right" | undefined;
  readonly modifiers?: readonly string[] | undefined;
  /** the process it is sent to */
  readonly pid?: number | undefined;
}

/** One action as the loop maps it from the model's reply. */
export interface ProposedAction {
  readonly kind: string;
  /** the model's name for it: "type", "key", "hold_key", "left_click" … */
  readonly member: string;
  readonly steps: readonly ActionStep[];
  readonly point?: { readonly dip: Point } | null | undefined;
  /** where a drag ends */
  readonly to?: { readonly dip: Point } | null | undefined;
  readonly text?: string | undefined;
  readonly keys?: string | undefined;
  readonly key?: string | undefined;
  readonly repeat?: number | undefined;
}

export interface ActionTarget {
  readonly pid: number;
  readonly app: string;
  /** its bundle id, or the platform's own id */
  readonly bundle: string;
}

export interface AxElement {
  readonly role?: string | undefined;
  readonly subrole?: string | undefined;
  readonly label?: string | undefined;
  readonly help?: string | undefined;
  readonly value?: string | undefined;
  readonly bounds?: Box | null | undefined;
}

export interface FocusedRecord extends AxElement {
  /** True when this step's read of the target found a focused element. */
  readonly known: boolean;
}

/** The window under a point. */
export interface Probe {
  /** 0 when there is none */
  readonly pid: number;
  readonly owner: string;
  /** 0 for ordinary windows. */
  readonly layer: number;
  readonly windowId: number | null;
  readonly role?: string | undefined;
  readonly subrole?: string | undefined;
  /** the front app's menu item under the point */
  readonly menu?:
    | { readonly pid: number; readonly role?: string; readonly title?: string }
    | null
    | undefined;
}

export interface OwnRect extends Box {
  /** the column in which the system's notifications appear */
  readonly why?: "notice-column" | (string & {}) | undefined;
}

export interface SecondApps {
  readonly start?: string | undefined;
  readonly permitApps?: readonly string[] | undefined;
  readonly opened?: readonly string[] | undefined;
  /** The number of app switches that the run may still make. */
  readonly left: number;
}

export interface TierContext {
  readonly action: ProposedAction | null | undefined;
  readonly target: ActionTarget | null | undefined;
  readonly probe?: Probe | null | undefined;
  readonly probeTo?: Probe | null | undefined;
  /** Ottervale's own surfaces */
  readonly ownRects?: readonly OwnRect[] | undefined;
  readonly ownPids?: readonly number[] | undefined;
  /** the target's items in the menu bar, and its open menus */
  readonly menuRects?: readonly Box[] | undefined;
  readonly axAtPoint?: AxElement | null | undefined;
  readonly axAtTo?: AxElement | null | undefined;
  /** for a release: what lay under the press, and where that was */
  readonly axAtPress?: AxElement | null | undefined;
  readonly pressAt?: Point | null | undefined;
  /** what the element sits inside, nearest first (`axParentsOf`) */
  readonly axParents?: readonly AxElement[] | undefined;
  readonly dialogAtPoint?: boolean | undefined;
  readonly dialogText?: string | undefined;
  /** the named elements around the point or the focus, nearest first */
  readonly nearby?: readonly AxElement[] | undefined;
  /** what says what the control is for */
  readonly around?: Surroundings | null | undefined;
  readonly amountNear?: boolean | undefined;
  /** in a list of files, the texts of the rows that a press would open */
  readonly opened?: readonly string[] | undefined;
  /** beside a field this run wrote into, or where it may have written */
  readonly nearTyped?: boolean | undefined;
  readonly secondApps?: SecondApps | null | undefined;
  /** the window holds a control that Return could fire; null or absent: not read */
  readonly submitInWindow?: boolean | null | undefined;
  readonly moneyContext?: boolean | undefined;
  readonly moneyWeak?: boolean | undefined;
  readonly moneyHost?: boolean | undefined;
  readonly totalNear?: boolean | undefined;
  readonly inviteNear?: boolean | undefined;
  /** the page asks whether an app may use the user's account */
  readonly asksAccess?: boolean | undefined;
  readonly focusPlaced?: boolean | undefined;
  /** the screen where the point lands is as last captured; null: cannot tell */
  readonly frameFresh?: boolean | null | undefined;
  readonly sceneUnread?: boolean | undefined;
  readonly taskText?: string | undefined;
  /** the typed text holds a password or a code that was on the screen */
  readonly typesSecret?: boolean | undefined;
  readonly focused?: FocusedRecord | null | undefined;
  readonly secureInput?: boolean | null | undefined;
  /** the model's own note for the step */
  readonly turnNotes?: string | undefined;
  /** the clipboard still holds what this run copied */
  readonly clipboardOwned?: boolean | undefined;
  /** Used for this check only: never stored, logged or passed on. */
  readonly pasteText?: string | undefined;
  readonly runChanges?: number | undefined;
  readonly undos?: number | undefined;
  readonly url?: string | undefined;
  /** The window's title. */
  readonly title?: string | undefined;
  /** the system the keys are pressed on; the running one when absent */
  readonly column?: KeyColumn | undefined;
}

export type CoveredWhy =
  | "in-app"
  | "drag"
  | "hover"
  | "press"
  | "release"
  | "paste-draft"
  | "task-words"
  | "pick-in-place"
  | "commit-in-place"
  | "undo-own"
  | "navigation-key"
  | "line-break"
  | "finder-file"
  // Returned by the gates after the tier.
  | LoweredWhy;

/** Why a step that would ask runs anyway: a routine rule, an earlier approval or a job permit. */
export type LoweredWhy = "common-sense" | "asked-once" | "job-permit";

export type ConfirmWhy =
  | "no-point"
  | "no-probe"
  | "frame-unverified"
  | "effect"
  | "paste"
  | "dialog"
  | "modifier-click"
  | "power-item"
  | "focus-unknown"
  | "type-uncovered"
  | "type-newline"
  | "chord"
  | "unlabelled"
  | "submit-key"
  | "delete-key"
  | "undo-beyond-run"
  | "key-uncovered"
  // Planned steps only.
  | "consequential-label"
  | "consequential-notes";

export type DenyWhy =
  | "not-an-action"
  | "no-target"
  | "unknown-action"
  | "no-point"
  | "stale-frame"
  | "own-surface"
  | "foreign-layer"
  | "no-window"
  | "cross-app"
  | "money"
  | "credential-field"
  | "secure-field"
  | "secure-input"
  | "secret-text"
  | "one-time-code"
  | "foreign-paste"
  | "foreign-pid"
  | "tab-switch"
  // Any other input that is reserved for the user.
  | "system-surface";

/** A class of steps that the user can permit a long job. */
export type Permit = "type" | "submit" | "send" | "delete";

/** Details for cards and the log. Each rule fills in what it knows. */
export interface TierDetail {
  /** the target's name */
  readonly app?: string;
  readonly verb?: string;
  readonly label?: string;
  readonly word?: string;
  readonly effect?: Effect;
  /** where the effect was read; empty: on the control itself */
  readonly from?: string;
  readonly owner?: string;
  readonly notice?: true;
  /** The window could not be read. */
  readonly unread?: true;
  readonly mods?: readonly string[];
  readonly field?: string;
  readonly text?: string;
  readonly bundle?: string;
  readonly item?: PowerItem;
  readonly keys?: string;
  readonly count?: number;
  readonly kind?: string;
  /** the keys would press a control, not write */
  readonly nowhere?: true;
  readonly presses?: true;
  readonly pid?: number;
  /** The original reason of a lowered verdict. */
  readonly was?: ConfirmWhy;
  readonly how?: RoutineHow | Effect;
  readonly permit?: Permit;
}

/** The rule of common sense that let a step run. */
export type RoutineHow =
  | "routine"
  | "draft"
  | "search-or-newline"
  | "editing"
  | "chord"
  | "key"
  | "dialog";

export type AskVerdict = Extract<TierVerdict, { tier: "confirm" }>;

export type TierVerdict =
  | { readonly tier: "covered"; readonly why: CoveredWhy; readonly detail: TierDetail }
  | { readonly tier: "confirm"; readonly why: ConfirmWhy; readonly detail: TierDetail }
  | { readonly tier: "deny"; readonly why: DenyWhy; readonly detail: TierDetail }
  | { readonly tier: "switch"; readonly why: "second-app"; readonly detail: TierDetail };

export const covered = (why: CoveredWhy, detail: TierDetail): TierVerdict => ({
  tier: "covered",
  why,
  detail,
});
export const confirm = (why: ConfirmWhy, detail: TierDetail): AskVerdict => ({
  tier: "confirm",
  why,
  detail,
});
export const deny = (why: DenyWhy, detail: TierDetail = {}): TierVerdict => ({
  tier: "deny",
  why,
  detail,
});
/** Lowers a "confirm" verdict to "covered", keeping the original reason. */
export const lowered = (
  { why: was, detail }: AskVerdict,
  why: LoweredWhy,
  found: Pick<TierDetail, "how" | "permit">,
): TierVerdict => covered(why, { ...detail, was, ...found });
