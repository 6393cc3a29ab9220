/**
 * NAME     plan-step: one step that the agent takes in another app
 * PURPOSE  Every lane states its steps in this one record: the runner executes it, the policy judges it, the tape shows it.
 * SCOPE    Types only. The planner makes the first six verbs. The others come from screen control.
 * NOTES    The gates take steps from anywhere, so they declare their own, looser step types.
 */
import type { Box, Point } from "#page/lib/common/geometry.ts";

export type PlanStep =
  | ClickStep
  | TypeStep
  | PressStep
  | ScrollStep
  | WaitStep
  | OpenUrlStep
  | OpenAppStep
  | PointStep;

interface StepNote {
  /** The model's note on the step, at most 140 UTF-16 units. */
  why?: string | undefined;
  /** For the policy: "desktop" if no app's window is under the point. */
  scope?: "window" | "desktop" | undefined;
  /** Screen control's own approval, with which it answers the runner's question about the step. */
  __cu?: { approved: boolean } | undefined;
}

/** The change that a step should make on the screen. At least one is set. */
export interface StepExpectation {
  appears?: string | undefined;
  disappears?: string | undefined;
}

export interface ClickStep extends StepNote {
  verb: "click";
  /** A label, exactly as the read that the plan was grounded on shows it. */
  target: string;
  expect?: StepExpectation | undefined;
  /** The one role that every element with this label had at plan time. */
  targetRole?: string | undefined;
  /** How many elements had this label at plan time, if more than one. */
  ambiguousAtPlan?: number | undefined;
}

/** Where and how keys are delivered. */
interface KeyDelivery {
  pid?: number | undefined;
  /** Uses the real keyboard. */
  hid?: true | undefined;
}

export interface TypeStep extends StepNote, KeyDelivery {
  verb: "type";
  /** At most 2000 UTF-16 units. */
  text: string;
  /** The field's label, for display only: the text goes to the focused element. */
  target?: string | undefined;
  expect?: StepExpectation | undefined;
  /** Inserts at the caret, and never replaces what the field holds. */
  insert?: true | undefined;
}

export interface PressStep extends StepNote, KeyDelivery {
  verb: "press";
  /** A key spec, as in "cmd+shift+e". */
  keys: string;
  expect?: StepExpectation | undefined;
  /** The keys are not pressed while the window shows this text, or can't be read. */
  unless?: string | undefined;
  /** The model asked to hold the key. Only screen control may run it. */
  held?: true | undefined;
}

export interface ScrollStep extends StepNote {
  verb: "scroll";
  direction: "up" | "down";
}

export interface WaitStep extends StepNote {
  verb: "wait";
  /** 0 to 5000. */
  ms: number;
}

export interface OpenUrlStep extends StepNote {
  verb: "open_url";
  /** An https address without a user name or password, at most 2048 characters. */
  url: string;
}

/** One of an app, an address with an optional browser, or a settings pane. */
export interface OpenAppStep extends StepNote {
  verb: "open_app";
  app?: string | undefined;
  url?: string | undefined;
  pane?: string | undefined;
}

interface PointFields extends StepNote, Point {
  pid?: number | undefined;
  modifiers?: readonly string[] | undefined;
  /** The display that the point must be on. */
  bounds?: Box | null | undefined;
  /** Uses the real pointer instead of events sent to the app. */
  delivery?: "pointer" | undefined;
  /** The window that must be under the point when the input is posted. */
  expectWindow?: number | undefined;
}

/** Points are global and device-independent. */
export type PointStep =
  | (PointFields & {
      verb: "point_click";
      button?: "left" | "right" | undefined;
      clicks?: 1 | 2 | 3 | undefined;
      /** The menu item that must be under the point when the click is posted. */
      expectMenu?: { role: string; title: string } | undefined;
    })
  /** The button goes down at `from` and comes up at the point. */
  | (PointFields & { verb: "point_drag"; from: Point })
  | (PointFields & {
      verb: "point_scroll";
      direction: "up" | "down" | "left" | "right";
      /** In lines. */
      amount: number;
    })
  | (PointFields & { verb: "point_move"; held?: boolean | undefined })
  | (PointFields & { verb: "point_down" })
  | (PointFields & { verb: "point_up" });
