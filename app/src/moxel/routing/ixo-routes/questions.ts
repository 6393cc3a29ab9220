/**
 * NAME     questions: the wording of the routing questions put to the router model
 * PURPOSE  Each option says when it is right. Its key is the value that the caller acts on.
 * SCOPE    The talk lane, video option and executor questions, for ixo-routes/index.ts
 */

export const TALK_LANE_INSTRUCTIONS =
  "The user spoke to an assistant that can talk and draw on their screen. Choose the kind of reply that they want.";

/** There is no task lane: only the word rules and the do-or-ask check may start work. */
export const TALK_LANE_CRITERIA = {
  teach: "They want to understand a subject or an idea, and a drawn lesson would help.",
  point: "They want something that is on the screen found, pointed at or marked.",
  guide: "They want to be shown, step by step, how to do something in the app in front.",
  chat: "A greeting, thanks or small talk that asks for nothing.",
  general: "They want an answer in words: a fact, an opinion, a summary or advice.",
  video: "They want one of their recordings edited for them, not to learn how.",
} as const;

/** Offered beside the lanes for words that are not English. */
export const NOTES_CRITERIA = {
  "begin notes":
    "They want you to listen from now on and take notes of the call, meeting or talk around them.",
  "end notes": "They want you to stop taking notes, listening or recording.",
} as const;

export const CU_LANE_INSTRUCTIONS = "Choose how this task can be carried out in this app.";
export const CU_LANE_CRITERIA = {
  ax: "Every step uses a labelled control, a menu or a text field.",
  computer: "A step needs sight: a canvas, a picture, a drag, or controls without labels.",
} as const;

export const VIDEO_OPTION_INSTRUCTIONS =
  "The user asked for a video edit. Choose only what their words say. ";
export const VIDEO_UNSAID = "unsaid";

interface VideoQuestion {
  ask: string;
  criteria: Record<string, string>;
}

const wanted = (what: string): VideoQuestion => ({
  ask: `Do they want ${what}?`,
  criteria: { asked: `They ask for ${what}.`, none: `They do not want ${what}.` },
});

const VIDEO_QUESTIONS = {
  aspect: {
    ask: "What shape should the main edit have?",
    criteria: {
      "16:9": "Wide or landscape.",
      "9:16": "Vertical, for a phone.",
      "1:1": "Square.",
      "4:5": "A portrait post in a feed.",
    },
  },
  captions: {
    ask: "What should the captions look like?",
    criteria: {
      none: "No captions.",
      clean: "Plain and simple.",
      subtitle: "Small, as in a film.",
      boxed: "On a box or a bar.",
      "bold-highlight": "Big and bold, with the spoken word highlighted.",
      "classic-yellow": "Yellow.",
      karaoke: "Filling in, as in karaoke.",
    },
  },
  clarity: {
    ask: "How tightly should pauses, fillers and retakes be cut?",
    criteria: {
      off: "Not at all.",
      light: "Gently.",
      medium: "A normal clean-up.",
      heavy: "As tightly as possible.",
    },
  },
  zooms: {
    ask: "What zooms do they want?",
    criteria: { punch: "Sudden punch-ins.", ease: "Slow, smooth zooms.", off: "None." },
  },
  level: {
    ask: "What is the loudness set for?",
    criteria: {
      youtube: "YouTube.",
      instagram: "Instagram.",
      social: "Other social media.",
      podcast: "A podcast.",
      streaming: "A film and TV streaming service.",
      broadcast: "Television or radio.",
      off: "It stays as recorded.",
    },
  },
  chapters: wanted("chapters"),
  write: wanted("a title and a description for posting"),
  music: wanted("background music"),
  cameras: wanted("cuts between several cameras"),
  style: {
    ask: "Should it follow the style of their earlier videos?",
    criteria: { mine: "They ask for their own style.", none: "They do not want their own style." },
  },
} satisfies Record<string, VideoQuestion>;

/** Only the Edit Studio can render these. */
const MOVING_CAPTIONS = {
  bounce: "Bouncing in.",
  rise: "Sliding up.",
  "soft-fade": "Fading in and out.",
  "type-on": "Typed on, as by a typewriter.",
};

export type VideoOptionKey = keyof typeof VIDEO_QUESTIONS;
export const VIDEO_OPTION_KEYS = Object.keys(VIDEO_QUESTIONS).filter(
  (key): key is VideoOptionKey => key in VIDEO_QUESTIONS,
);

export function videoQuestion(key: VideoOptionKey, studio: boolean): VideoQuestion {
  const { ask, criteria } = VIDEO_QUESTIONS[key];
  const moving = key === "captions" && studio ? MOVING_CAPTIONS : {};
  return { ask, criteria: { ...criteria, ...moving, [VIDEO_UNSAID]: "The words do not say." } };
}
