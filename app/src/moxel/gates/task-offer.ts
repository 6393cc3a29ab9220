/**
 * NAME     task-offer: whether a task may be offered as a run
 * PURPOSE  A switch that is off is explained, with a way to Settings. Only the user turns it on.
 * SCOPE    taskOffer, TASK_SETTINGS_ACTION; pure
 */

export const TASK_SETTINGS_ACTION = {
  id: "task-settings",
  label: "Open Settings",
  page: "agent",
} as const;

const SWITCHES = {
  "cua-disabled": {
    lineKey: "tasksOffActing",
    title: "Acting is off",
    sub: "Turn on Let Moxel act in Settings, and I can do it.",
  },
  "background-disabled": {
    lineKey: "tasksOffSpoken",
    title: "Start tasks at once",
    sub: "It’s off. Turn it on in Settings, and I can do it.",
  },
} as const;
type Switch = keyof typeof SWITCHES;

export interface ClosedOffer {
  offer: false;
  why: Switch;
  lineKey: (typeof SWITCHES)[Switch]["lineKey"];
  card: { title: string; sub: string; text: string; action: typeof TASK_SETTINGS_ACTION };
}
export type TaskOfferVerdict = { offer: true } | ClosedOffer;

export function taskOffer(
  settings: { cua?: { enabled?: unknown; background?: unknown } } | null | undefined,
): TaskOfferVerdict {
  if (settings?.cua?.enabled !== true) return closed("cua-disabled");
  return settings.cua.background === true ? { offer: true } : closed("background-disabled");
}

function closed(why: Switch): ClosedOffer {
  const { lineKey, title, sub } = SWITCHES[why];
  const card = { title, sub, text: `${title}\n${sub}`, action: { ...TASK_SETTINGS_ACTION } };
  return { offer: false, why, lineKey, card };
}
