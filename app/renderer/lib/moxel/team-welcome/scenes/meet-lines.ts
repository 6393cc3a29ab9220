/**
 * NAME     meet-lines: who Team Moxel are, and what they say when they meet the user
 * PURPOSE  The scene, its recordings and their lengths are made from one script.
 * SCOPE    meetCast, meetLines, estimateMs, and the reactions to a line
 * NOTES    After a change of any text, make the recordings again: dev/recordings/team-welcome.ts.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import type { GestureId } from "../../character/life/index.ts";
import { moxelResolveSkin } from "../../character/skins.ts";
import { TEAM_ORDER } from "../team.ts";

export type RoleId = "notes" | "pen" | "typing" | "tasks";
interface Role {
  role: RoleId;
  /** The place along the floor, from 0 at the left. */
  slot: number;
  /** The side of the screen to come from: -1 is the left. */
  from: -1 | 1;
  /** After Moxel's call, ms. */
  delay: number;
  arrive: string;
  hello: string;
  job: string;
  bye: string;
}

/**
 * In speaking order. On each side the outer one comes last, speaks first and leaves first, so that
 * nobody walks through anybody.
 */
const MEET_ROLES: readonly Role[] = [
  {
    role: "notes",
    slot: 0,
    from: -1,
    delay: 750,
    arrive: "bow",
    hello: "wave-hello",
    job: "explain",
    bye: "wave-hello",
  },
  {
    role: "pen",
    slot: 1,
    from: -1,
    delay: 0,
    arrive: "excited",
    hello: "notice",
    job: "point-right",
    bye: "wave-hello",
  },
  {
    role: "typing",
    slot: 4,
    from: 1,
    delay: 1000,
    arrive: "notice",
    hello: "wave-hello",
    job: "talk",
    bye: "bow",
  },
  {
    role: "tasks",
    slot: 3,
    from: 1,
    delay: 250,
    arrive: "jump-soft",
    hello: "bow",
    job: "proud",
    bye: "wave-hello",
  },
];

/** The gesture that stands for a clip in 2D. */
export const CLIP_2D: ReadonlyMap<string, GestureId> = new Map<string, GestureId>([
  ["wave-hello", "wave"],
  ["beckon", "open"],
  ["talk", "open"],
  ["proud", "perk"],
  ["bow", "bow"],
  ["notice", "perk"],
  ["excited", "hop"],
  ["jump-soft", "hop"],
  ["very-happy", "cheer"],
  ["nod", "nod"],
  ["curious", "tilt"],
  ["laughing", "double-nod"],
  ["explain", "open"],
  ["point-right", "point"],
]);

/** Who reacts to whose line, and how. */
export const MEET_REACT: Readonly<Record<RoleId | "lead", ReadonlyMap<string, string>>> = {
  notes: new Map([["pen", "nod"]]),
  pen: new Map([
    ["moxel", "nod"],
    ["typing", "curious"],
  ]),
  typing: new Map([["tasks", "nod"]]),
  tasks: new Map([
    ["moxel", "laughing"],
    ["notes", "nod"],
  ]),
  lead: new Map([
    ["notes", "nod"],
    ["pen", "nod"],
    ["typing", "nod"],
    ["tasks", "nod"],
  ]),
};

/** The cheer runs through the row and ends with Moxel. */
export const MEET_CHEER: readonly (readonly [who: string, clip: string])[] = [
  ["notes", "very-happy"],
  ["pen", "very-happy"],
  ["tasks", "very-happy"],
  ["typing", "very-happy"],
  ["moxel", "very-happy"],
];

const MEET_NAMES: Readonly<Record<MoxelSkin, string>> = {
  turquoise: "Finn",
  coral: "Poppy",
  yellow: "Sunny",
  purple: "Violet",
  white: "Pip",
};

const LEAD_TEXT = {
  hi: "Hello there!",
  me: "I’m Moxel.",
  call: "Come and meet my team!",
  meet: "This is Team Moxel.",
  lead: "And I answer your questions.",
  start: "Let’s get started!",
} as const;
export type LeadLine = keyof typeof LEAD_TEXT;

const MEET_TEXT: Readonly<{
  lead: Record<LeadLine, string>;
  job: Record<RoleId, string>;
  hello: Record<MoxelSkin, string>;
  bye: Record<MoxelSkin, string>;
}> = {
  lead: LEAD_TEXT,
  job: {
    notes: "I take notes in your calls.",
    pen: "I show you where to click.",
    typing: "I type what you say.",
    tasks: "I work in your apps, once you say yes.",
  },
  hello: {
    turquoise: "Hello!",
    coral: "Hi!",
    yellow: "Hey, hey!",
    purple: "Good to meet you.",
    white: "Hi there!",
  },
  bye: {
    turquoise: "See you soon!",
    coral: "Bye for now!",
    yellow: "See you!",
    purple: "Until next time.",
    white: "Bye-bye!",
  },
};

export interface MeetLine {
  text: string;
  skin: MoxelSkin;
}

export function meetCast(lead: MoxelSkin): { role: Role; skin: MoxelSkin }[] {
  const others = TEAM_ORDER.filter((skin) => skin !== lead);
  return MEET_ROLES.flatMap((role, i) => {
    const skin = others[i];
    return skin ? [{ role, skin }] : [];
  });
}

/** Returns every line of the scene by its id. */
export function meetLines(skin: unknown): Map<string, MeetLine> {
  const lead = moxelResolveSkin(skin);
  const { job, hello, bye } = MEET_TEXT;
  const lines = new Map<string, MeetLine>();
  for (const [id, text] of Object.entries(MEET_TEXT.lead))
    lines.set(`meet_${id}_${lead}`, { text, skin: lead });
  for (const { role, skin: who } of meetCast(lead)) {
    lines.set(`meet_hello_${who}`, { text: hello[who], skin: who });
    lines.set(`meet_${role.role}_${who}`, {
      text: `I’m ${MEET_NAMES[who]}. ${job[role.role]}`,
      skin: who,
    });
    lines.set(`meet_bye_${who}`, { text: bye[who], skin: who });
  }
  return lines;
}

const FRAME_MS = 1000 / 30;

/** Estimates how long a line takes to say, for one that is not recorded yet. */
export function estimateMs(text: string): number {
  let frames = 2;
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const syllables =
      word
        .toLowerCase()
        .replace(/[^a-z]/g, "")
        .match(/[aeiouy]+/g)?.length ?? 1;
    frames += syllables * 6 + 1;
    if (/[,;:—–]$/.test(word)) frames += 6;
    if (/[.!?]$/.test(word)) frames += 10;
  }
  return Math.round((frames + 3) * FRAME_MS);
}
