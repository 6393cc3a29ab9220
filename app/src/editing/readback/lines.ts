/**
 * NAME     lines: what is said while a timeline is read back
 */
export const SHARED_LINES = {
  read: "Got your timeline.",
  tooLarge: "That timeline is too large for me to read.",
  declined: "Okay, I'll leave your timeline as it is.",
  stopped: "Stopped reading your timeline.",
  notSeen: (folder: string) =>
    `I didn't see the timeline in ${folder}. Save it there and ask me again.`,
};
