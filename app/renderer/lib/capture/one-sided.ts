/**
 * NAME     one-sided: what the user is told when only one side of a call is heard
 * PURPOSE  The page captures the other side on Windows and the main process on macOS, and both say the same.
 * SCOPE    ONE_SIDED
 */
export const ONE_SIDED = {
  onlyYou:
    "Your mic is on, but the call’s audio isn’t coming through, so only your side is in the notes.",
  onlyThem: "The call’s audio is on, but your mic isn’t, so only the other side is in the notes.",
} as const;
