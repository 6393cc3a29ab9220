/**
 * NAME     en: what is said about an edit, in English
 * NOTES    The other languages' tables hold the same keys.
 */
import { LOCKED_WHY, reasonWords } from "../plan-words.ts";

const orList = (asks: readonly string[]): string =>
  new Intl.ListFormat("en-GB", { type: "disjunction" }).format(asks);

export const LINES = {
  // ---- The plan and its yes
  cantYet: (asks: readonly string[]) => `I can't do ${orList(asks)} yet. `,
  price: (name: string, time: string, price: string) =>
    `Editing ${name} takes ${time || "a little while"} and costs ${price}. Shall I start?`,
  priceNotice: (name: string) =>
    `The plan for ${name} is on screen. Say “start the edit” to start it.`,
  planWaits: "There's a plan waiting for your answer. Start it, change it or cancel it first.",
  changeWaits: "There's a change waiting for your answer. Make it or leave it first.",
  started: "Started. I'll tell you when it's ready.",
  notStarted: "I couldn't start the edit. Nothing was charged.",
  noRecording: (name: string) =>
    `I can't find ${name} where it was. Put it back or plug in its drive, then ask me again.`,
  declined: "Okay, I won't start it.",
  change: "Okay. Tell me what to change.",
  blocked: (sentence: string) => sentence,
  cancelled: "Okay, nothing was chosen.",

  // ---- The edit under way
  budgetAsk: (name: string, amount: string) => `${name} needs ${amount} to finish. Shall I go on?`,
  budgetNotice: (name: string) =>
    `${name} needs more credits to finish. Say “go on with the edit” to go on.`,
  goingOn: "Going on with the edit.",
  failed: (name: string, why: string) => `I couldn't finish ${name}${why ? `: ${why}` : ""}.`,
  outOfCredits: (name: string) =>
    `This month's credits are used up, so ${name} has stopped. What's done is kept.`,
  outOfAllowance: (name: string) =>
    `You've reached this month's limit for agent work, so ${name} has stopped. What's done is kept.`,
  stoppedBudget: (name: string) =>
    `${name} waited for your answer and has stopped. What's done is kept.`,
  stopped: "Okay, I've stopped the edit.",

  // ---- Delivery
  importAsk: (project: string, library: string) =>
    `Your edit is ready. Shall I add “${project}” to ${library}?`,
  importNotice: (project: string) => `“${project}” is ready to add to Final Cut Pro.`,
  importing: "Adding it now.",
  timelineAsk: (project: string, event: string) =>
    `Open “${project}” in Final Cut Pro: double-click it in the “${event}” event.`,
  timelineEnded: (project: string) => `“${project}” wasn't opened, so I left it there.`,
  editorAsk: (label: string) => `Open your project in ${label}, and I can bring the edit in.`,
  sequenceAsk: (sequence: string) =>
    `Open “${sequence}” in Premiere Pro: double-click it in the Project panel.`,
  renderAsk: (project: string, folder: string) =>
    `“${project}” is in Resolve. Start the render there; the movie goes into the ${folder} folder.`,
  renderAuto: (project: string, folder: string) =>
    `Resolve is making the movie of “${project}”, in the ${folder} folder.`,
  premiereExportOffer: (folder: string) =>
    `I can export the movie from Premiere Pro into the ${folder} folder. The steps are on screen.`,
  premiereExportYours: (folder: string) =>
    `Now set Location to the ${folder} folder in Premiere Pro, keep the name, and click Export.`,
  premiereExportNeedsAgent: (folder: string) =>
    `Turn on Let Moxel act in Settings, and I export the movie from Premiere Pro into the ${folder} folder.`,
  exportOffer: "I can export the movie. The steps are on screen.",
  exportNeedsAgent: "Turn on Let Moxel act in Settings, and I export the movie.",
  exportDeclined: "Okay, no movie for now.",
  editorOffer: (label: string) => `I can bring it into ${label}. The steps are on screen.`,
  editorNeedsAgent: (label: string, folder: string) =>
    `Turn on Let Moxel act in Settings, and I bring it into ${label}. Until then it's in the ${folder} folder.`,
  editorDeclined: (label: string) => `Okay, I leave ${label} as it is.`,
  nativeOffer: (name: string) => `Next is ${name} in Final Cut Pro. The steps are on screen.`,
  nativeDone: (name: string) => `${name} is done.`,
  nativeDeclined: (name: string) => `Okay, without ${name}.`,
  nativeFailed: (name: string) => `I couldn't confirm ${name}, so have a look at it.`,
  ownOffer: (editor: string, name: string) =>
    `Next is ${name} in ${editor}. The steps are on screen.`,
  ownDone: (editor: string, name: string) => `${name} is done in ${editor}.`,
  ownDeclined: (_editor: string, name: string) => `Okay, without ${name}.`,
  ownMissing: (editor: string, name: string) => `Your ${editor} doesn't show ${name} in its menus.`,
  ownFailed: (editor: string, name: string) =>
    `I couldn't confirm ${name} in ${editor}, so have a look at it.`,
  noMovie: "That movie isn't there any more.",
  movieAway: "That movie is on a drive that isn't connected. Plug it in, then ask me again.",
  noProjectFile: "That file isn't there any more.",

  // ---- The end
  inEditorMovie: "Your edit is ready in the editor. For the movie, choose Export there.",
  inEditor: "Your edit is ready in the editor.",
  movieReady: (movie: string, folder: string) =>
    `Your movie “${movie}” is ready in the ${folder} folder.`,
  notImportedIn: (folder: string, label: string, byHand: string) =>
    `Your edit is in the ${folder} folder. To bring it into ${label}: ${byHand}.`,
  deliveredIn: (project: string, label: string) => `“${project}” is in ${label}.`,
  handedTo: (project: string, label: string) =>
    `I gave “${project}” to ${label}, but couldn't see it there yet.`,
  notImported: (folder: string) =>
    `Your edit is in the ${folder} folder. In Final Cut Pro, choose File, then Import, then XML.`,
  delivered: (project: string, library: string) => `“${project}” is in ${library}.`,
  handed: (project: string) =>
    `I gave “${project}” to Final Cut Pro, but couldn't see it there yet.`,
  deliveredFile: (folder: string) => `Your edit is ready in the ${folder} folder.`,
  versionBefore: (project: string, library: string) =>
    `The version before is still there: “${project}”${library ? ` in ${library}` : ""}.`,
  gaps: (phrase: string) => `Still open: ${phrase}.`,
  resolvePython: "Resolve needs Python to finish the edit",
  resolveStudio: "only Resolve Studio can finish the edit by itself",
  resolveScripting: "scripting is off in Resolve's settings",
  automationOff:
    "macOS doesn't let me talk to Final Cut; switch it on in Privacy & Security, Automation",

  // ---- Carrying on, and answers
  carryOn: (name: string) => `${name} stopped part-way. Shall I carry on with it?`,
  carryOnNotice: (name: string) =>
    `${name} stopped part-way. Say “carry on with the edit” to carry on.`,
  cantCarryOn: "I couldn't carry on with that edit.",
  exportAsk: (project: string) => `Shall I export the movie of “${project}”?`,
  exportNotice: (project: string) =>
    `The movie of “${project}” isn't exported yet. Say “export the edit”.`,
  which: "Which one do you mean? Two questions are waiting.",
  whichPrompt: "Which edit do you mean?",
  noEdit: "I couldn't do that with the edit.",
  noneRunning: "No edit is running.",
  noneToStop: "There's no edit to stop.",
  underWay: (line: string) => `${line}.`,
  planComing: "The plan is nearly there.",
  reviseNotice: (project: string) => `The change to “${project}” is on screen, with its price.`,
  reviseBlocked(why?: string | null) {
    const reason = reasonWords(why, 160);
    if (reason === LOCKED_WHY) {
      return "I can't make that change without cutting something you changed. Tell me what to drop. Your edit is as it was.";
    }
    return `I can't make that change${reason ? `: ${reason}` : ""}. Your edit is as it was.`;
  },

  // ---- Before any edit
  parked: "Video editing isn't in this version yet.",
  off: "Video editing is switched off in Settings.",
  studioPlan: "Choose the edit in the Edit Studio, then start it there.",
  typed: "I'll plan the edit first. The plan comes up on screen.",
  editorOffOpen: "Your edit is waiting, but the Edit Studio is switched off.",
  editorStarting: "Your edit is waiting. The Edit Studio is just starting.",
  noEditorEdit:
    "None of your edits is in the Edit Studio. Video edits, in my window, shows where they are.",
  editorRefused: "The editor couldn't open that edit.",
} as const;

/** Every language answers every key. */
export type LineTable = {
  readonly [Key in keyof typeof LINES]: (typeof LINES)[Key] extends (...args: infer Args) => string
    ? (...args: Args) => string
    : string;
};
