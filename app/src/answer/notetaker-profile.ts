/**
 * NAME     notetaker-profile: the Notetaker's behaviour profile
 * PURPOSE  There is a single profile, with no modes to choose from.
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
