/**
 * NAME     notetaker-profile: how the app sits in on a discussion
 * PURPOSE  there is one way, and no modes to choose
 * SCOPE    getProfile
 */
const NOTETAKER = Object.freeze({
  name: "Notetaker",
  key: "notetaker",
  description: "Notetaker — sits in on any discussion, captures key points, drafts follow-ups",
  alwaysOnTop: "floating",
  proactive: "brief",
  briefRunsWithoutScreen: true,
} as const);

export const getProfile = (): typeof NOTETAKER => NOTETAKER;
