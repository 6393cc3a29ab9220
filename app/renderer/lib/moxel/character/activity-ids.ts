/**
 * NAME     activity-ids: the ids of Moxel's day, week and clips
 * PURPOSE  The 2D and 3D figures, the office and the welcome name an activity by the same id.
 * SCOPE    Data only. Importing it loads no drawings.
 */
/** In the order in which the day plays. */
export const DAY_IDS = [
  "waking",
  "coffee",
  "cooking",
  "reading",
  "sketching",
  "typing",
  "thinking",
  "call",
  "deskstretch",
  "walking",
  "exercise",
  "watering",
  "music",
  "lunch",
  "tv",
  "dozing",
  "gaming",
  "rain",
  "stars",
] as const;
export type DayId = (typeof DAY_IDS)[number];

export const WEEK_GROUPS = {
  wheels: ["wk-bike", "wk-moto", "wk-car", "wk-skate", "wk-balloon"],
  fitness: ["wk-run", "wk-marathon", "wk-lift", "wk-yoga", "wk-jacks"],
  outdoors: ["wk-trek", "wk-camp", "wk-fish", "wk-kite", "wk-photo"],
  making: ["wk-paint", "wk-guitar", "wk-drums", "wk-sing", "wk-bake"],
  learning: ["wk-science", "wk-journal", "wk-chess", "wk-map"],
  fun: ["wk-pizza", "wk-movie", "wk-yoyo", "wk-bubbles"],
  home: ["wk-garden", "wk-picnic", "wk-tea", "wk-knit", "wk-globe", "wk-bowling", "wk-hammock"],
} as const;
export type WeekGroup = keyof typeof WEEK_GROUPS;
export type WeekId<Group extends WeekGroup = WeekGroup> = (typeof WEEK_GROUPS)[Group][number];
export const WEEK_IDS: readonly WeekId[] = Object.values(WEEK_GROUPS).flat();

/** The activities that the 3D figure plays as clips. */
export const CLIP_IDS: readonly (DayId | WeekId)[] = [
  ...DAY_IDS.filter((id) => id !== "rain"),
  ...WEEK_IDS,
];
