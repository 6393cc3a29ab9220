/**
 * NAME     roles: who does what when the team works on a video edit
 * PURPOSE  Every video task names its Moxel and its desk.
 * SCOPE    Data, and the classes of an edit's states. Pure.
 */
import type { TeamRole } from "../../common/team-stages.ts";
import type { MoxelId } from "../sim/index.ts";

export interface Role {
  kind: string;
  who: MoxelId;
  at: readonly string[];
  name: string;
  /** The task's title while no stage of the role is under way. */
  title: string;
  /** What the role hands on. */
  work: string;
}

/** Coral takes the first look and, when the cut is done, the last. */
export const ROLES: Readonly<Record<TeamRole, Role>> = Object.freeze({
  director: {
    kind: "lead",
    who: "turquoise",
    at: ["whiteboard"],
    name: "Turquoise",
    title: "Leading the edit",
    work: "plan",
  },
  analyst: {
    kind: "edit",
    who: "coral",
    at: ["desk-1"],
    name: "Coral",
    title: "Going through the recording",
    work: "notes on the recording",
  },
  editor: {
    kind: "edit",
    who: "yellow",
    at: ["desk-2"],
    name: "Yellow",
    title: "Cutting the video",
    work: "cut",
  },
  stylist: {
    kind: "edit",
    who: "purple",
    at: ["desk-3"],
    name: "Purple",
    title: "Captions, sound and looks",
    work: "finishing touches",
  },
  reviewer: {
    kind: "edit",
    who: "coral",
    at: ["desk-1"],
    name: "Coral",
    title: "Reviewing the cut",
    work: "checklist",
  },
  operator: {
    kind: "edit",
    who: "white",
    at: ["desk-4"],
    name: "White",
    title: "Getting Final Cut ready",
    work: "project",
  },
});

/** The order in which work is passed on. */
export const HAND_OFFS: readonly TeamRole[] = [
  "director",
  "analyst",
  "editor",
  "stylist",
  "reviewer",
  "operator",
];
export const DESK_ROLES = ["analyst", "editor", "stylist", "reviewer"] as const;

const BEFORE_START = new Set([
  "intake",
  "analysing",
  "reading",
  "planned",
  "awaiting-approval",
  "revising",
]);
const DELIVERY = new Set(["delivering", "importing", "awaiting-operator", "rendering", "qc"]);
const STARTED = new Set([
  "running",
  "verifying",
  "stopping",
  "asking",
  "budget",
  "waiting-for-you",
  "awaiting-price",
  "awaiting-storyboard",
  "awaiting-broll",
  ...DELIVERY,
]);
const DELIVERED = new Set(["delivered", "delivered-with-gaps"]);
const ENDED = new Set([...DELIVERED, "stopped", "failed", "blocked"]);

export const isBeforeStart = (state: string | null) => BEFORE_START.has(state ?? "");
export const isStarted = (state: string | null) => STARTED.has(state ?? "");
export const isEnded = (state: string | null) => ENDED.has(state ?? "");
export const isDelivered = (state: string | null) => DELIVERED.has(state ?? "");
export const isDelivering = (state: string | null) => DELIVERY.has(state ?? "");
/** The edit waits for the user. */
export const isAsking = (state: string | null) =>
  !!state && (state.startsWith("awaiting-") || /^(asking|budget|waiting-for-you)$/.test(state));
export const isKnownState = (state: unknown): state is string =>
  typeof state === "string" &&
  (state === "interrupted" || isBeforeStart(state) || isStarted(state) || isEnded(state));
