/**
 * NAME     lines: what Moxel says and shows about a task or a rewrite
 * PURPOSE  Keeps the text that users read or hear out of the task logic.
 * SCOPE    English only. Lines that exist in several languages are in talk/spoken-lines.
 */

export const TYPED_TASK_LINES = {
  needsYou:
    "Passwords, codes, card numbers and payments are yours to enter, so I’ll leave that with you.",
  untyped: "I haven’t started anything. Tell me what you’d like me to do.",
  tooLong: "That’s too long for one task. Try it in a sentence or two.",
  stopping: "Stopping.",
} as const;

export const TASK_LINES = {
  runIt: (task: string) => `Run this?\n“${task}”`,
  runItLabels: { approve: "Run it", deny: "Not now" },
  resumeLabels: { approve: "Pick up", deny: "Not now" },
  notInstalled: (app: string) => `I couldn’t find ${app} on this computer, so I haven’t started.`,
  notSearched: (app: string) =>
    `I couldn’t find out if ${app} is on this computer. Open it, then ask me again.`,
  noApp: "I couldn’t bring the app forward, so I haven’t started. Click its window and ask again.",
  notStarted: "I couldn’t start your task. Ask me again in a minute.",
  busy: "I’m still busy with your last task. Stop it, or ask me again when it’s done.",
  answerFirst: "I’ve asked you something already. Answer that first, then ask me again.",
  noRewrite: "I couldn’t answer that. Try asking again.",
} as const;
