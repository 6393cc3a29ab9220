/**
 * NAME     actions: the answers of each card of an edit
 * NOTES    A tap reaches the lane only with an id of this table.
 */
export interface CardAction {
  /**
   * One id may stand under two kinds: "video-story-approve" answers both "story-price" and
   * "storyboard". isLaneAction looks at the id alone, so the kind of card isn't known from it
   * there.
   */
  id: string;
  /**
   * The default wording. doneCard replaces some labels for the editor or for Windows, and
   * cards.test.ts holds each label here to 30 characters.
   */
  label: string;
}

/**
 * A no that leaves the offer open, shared by five kinds so that they read alike.
 */
const NOT_NOW = "Not now";

/**
 * The keys and ids here are the source of the types below, so `as const` must stay: without it
 * each id would widen to string. `satisfies` checks the shape and still keeps the literals. A kind
 * with no answers needs its empty list, or it would drop out of LaneCardKind.
 */
export const CARD_ACTIONS = {
  plan: [
    { id: "video-start", label: "Start" },
    { id: "video-change", label: "Change" },
    { id: "video-cancel", label: "Cancel" },
  ],
  revision: [
    { id: "video-revise-yes", label: "Make the change" },
    { id: "video-revise-no", label: "Leave it" },
  ],
  budget: [
    { id: "video-budget-yes", label: "Go on" },
    { id: "video-budget-no", label: "Stop here" },
  ],
  confirm: [
    { id: "video-confirm-yes", label: "Yes" },
    { id: "video-confirm-no", label: "No" },
  ],
  import: [
    { id: "video-import-yes", label: "Add it" },
    { id: "video-import-no", label: NOT_NOW },
  ],
  timeline: [{ id: "video-timeline-no", label: NOT_NOW }],
  export: [
    { id: "video-export-yes", label: "Export" },
    { id: "video-export-no", label: NOT_NOW },
  ],
  "carry-on": [
    { id: "video-carry-on", label: "Carry on" },
    { id: "video-carry-stop", label: "Stop" },
  ],
  done: [{ id: "video-open-movie", label: "Open" }],
  "done-project": [],
  "done-file": [
    { id: "video-open-project", label: "Open" },
    { id: "video-show-file", label: "Show in Finder" },
    { id: "video-file-done", label: "Done" },
  ],
  "done-editor": [
    { id: "video-show-edit", label: "Show the edit" },
    { id: "video-fcp-open", label: "Open in Final Cut" },
  ],
  organise: [
    { id: "video-organise-yes", label: "Add" },
    { id: "video-organise-later", label: "Later" },
  ],
  "story-price": [
    { id: "video-story-approve", label: "Start" },
    { id: "video-story-sort", label: "Just sort my clips" },
    { id: "video-story-no", label: "Cancel" },
  ],
  storyboard: [
    { id: "video-story-approve", label: "Make it" },
    { id: "video-story-another", label: "Another story" },
    { id: "video-story-open", label: "Open storyboard" },
    { id: "video-board-no", label: "Cancel" },
  ],
  proof: [
    { id: "video-proof-yes", label: "Check" },
    { id: "video-proof-no", label: NOT_NOW },
  ],
  "proof-look": [
    { id: "video-look-yes", label: "They do" },
    { id: "video-look-no", label: "They don’t" },
  ],
  "proof-hand": [
    { id: "video-hand-yes", label: "Show me" },
    { id: "video-hand-no", label: NOT_NOW },
  ],
  broll: [
    { id: "video-broll-accept", label: "Use these" },
    { id: "video-broll-none", label: "No B-roll" },
    { id: "video-broll-choose", label: "Choose…" },
  ],
  "editor-off": [],
  "cant-change": [],
} as const satisfies Record<string, readonly CardAction[]>;

/**
 * Follows the table's keys, so a new kind fails to compile until CARD_ICONS has an icon for it.
 */
export type LaneCardKind = keyof typeof CARD_ACTIONS;
/**
 * The union of the ids of all kinds. A kind with an empty list adds nothing to it.
 */
export type LaneActionId = (typeof CARD_ACTIONS)[LaneCardKind][number]["id"];

/** Each answer of the lane's cards once. No other press on a card reaches the lane. */
export const LANE_ACTION_IDS: readonly LaneActionId[] = [
  ...new Set(Object.values(CARD_ACTIONS).flatMap((actions) => actions.map(({ id }) => id))),
];

/**
 * Narrows a plain string to an id of the table by exact comparison: "video-broll-none" passes,
 * "broll-none" does not.
 */
export function isLaneAction(id: string): id is LaneActionId {
  // `includes` on this list would accept only a LaneActionId as its argument, so `some` does the
  // comparing.
  return LANE_ACTION_IDS.some((known) => known === id);
}

/**
 * Icons repeat, as "film" does for plan, timeline and editor-off, so an icon can't tell which kind
 * a card is.
 */
export const CARD_ICONS: Readonly<Record<LaneCardKind, string>> = {
  plan: "film",
  revision: "pencil",
  budget: "gauge",
  confirm: "questionmark.circle",
  import: "square.and.arrow.down",
  timeline: "film",
  export: "square.and.arrow.up",
  "carry-on": "play",
  done: "checkmark.circle",
  "done-project": "checkmark.circle",
  "done-file": "checkmark.circle",
  "done-editor": "checkmark.circle",
  organise: "folder",
  "story-price": "film.stack",
  storyboard: "film.stack",
  proof: "checkmark.shield",
  "proof-look": "eye",
  "proof-hand": "hand.point.up.left",
  broll: "photo.on.rectangle",
  "editor-off": "film",
  "cant-change": "pencil.slash",
};
