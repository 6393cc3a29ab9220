/**
 * NAME     hi-latn: what is said about an edit, in Hindi in Roman letters
 */
import { LOCKED_WHY, reasonWords } from "../plan-words.ts";
import type { LineTable } from "./en.ts";

export const LINES_HI_LATN: LineTable = {
  cantYet: (asks) => `${asks.join(", ")} abhi nahi ho sakta. `,
  price: (name, time, price) =>
    `${name} ko edit karne mein ${time || "thoda samay"} lagega aur kharcha hoga ${price}. Shuru karun?`,
  priceNotice: (name) =>
    `${name} ka plan screen par hai. Shuru karne ke liye “start the edit” boliye.`,
  planWaits:
    "Ek plan aapke jawab ka intezaar kar raha hai. Pehle use shuru kijiye, badliye ya cancel kijiye.",
  changeWaits: "Ek badlav aapke jawab ka intezaar kar raha hai. Pehle uska jawab dijiye.",
  started: "Shuru ho gaya. Taiyaar hote hi bataunga.",
  notStarted: "Edit shuru nahi ho paya. Koi kharcha nahi hua.",
  noRecording: (name) =>
    `${name} apni jagah par nahi mili. Use wapas rakhiye ya uski drive lagaiye, phir mujhse kahiye.`,
  declined: "Theek hai, shuru nahi karunga.",
  change: "Theek hai. Bataiye kya badalna hai.",
  blocked: (sentence) =>
    /read/.test(sentence) ? "Woh recording padhi nahi gayi." : "Recording nahi mili.",
  cancelled: "Theek hai, kuch nahi chuna gaya.",

  budgetAsk: (name, amount) => `${name} poora karne ke liye ${amount} chahiye. Aage badhun?`,
  budgetNotice: (name) =>
    `${name} ke liye aur credits chahiye. Aage badhne ke liye “go on with the edit” boliye.`,
  goingOn: "Edit aage badh raha hai.",
  failed: (name, why) => `${name} poora nahi ho paya${why ? `: ${why}` : ""}.`,
  outOfCredits: (name) =>
    `Is mahine ke credits khatam ho gaye, isliye ${name} ruk gaya. Jo hua woh safe hai.`,
  outOfAllowance: (name) =>
    `Is mahine ki agent limit poori ho gayi, isliye ${name} ruk gaya. Jo hua woh safe hai.`,
  stoppedBudget: (name) => `${name} aapke jawab ke bina ruk gaya. Jo hua woh safe hai.`,
  stopped: "Theek hai, edit rok diya.",

  importAsk: (project, library) => `Edit taiyaar hai. “${project}” ko ${library} mein jod dun?`,
  importNotice: (project) => `“${project}” Final Cut Pro mein jodne ke liye taiyaar hai.`,
  importing: "Jod raha hun.",
  timelineAsk: (project, event) =>
    `Final Cut Pro mein “${project}” kholiye: “${event}” event mein us par double-click kijiye.`,
  timelineEnded: (project) => `“${project}” khula nahi, isliye use wahin rehne diya.`,
  editorAsk: (label) => `${label} mein apna project kholiye, phir main edit wahan la sakta hun.`,
  sequenceAsk: (sequence) =>
    `Premiere Pro mein “${sequence}” kholiye: Project panel mein us par double-click kijiye.`,
  renderAsk: (project, folder) =>
    `“${project}” Resolve mein hai. Render wahan shuru kijiye; movie ${folder} folder mein aayegi.`,
  renderAuto: (project, folder) =>
    `Resolve “${project}” ki movie bana raha hai, ${folder} folder mein.`,
  premiereExportOffer: (folder) =>
    `Main Premiere Pro se movie ${folder} folder mein export kar sakta hun. Steps screen par hain.`,
  premiereExportYours: (folder) =>
    `Ab Premiere Pro mein Location ko ${folder} folder par set kijiye, naam wahi rakhiye aur Export par click kijiye.`,
  premiereExportNeedsAgent: (folder) =>
    `Settings mein Let Moxel act on kijiye, phir main Premiere Pro se movie ${folder} folder mein export kar dunga.`,
  exportOffer: "Main movie export kar sakta hun. Steps screen par hain.",
  exportNeedsAgent: "Settings mein Let Moxel act on kijiye, phir main movie export kar dunga.",
  exportDeclined: "Theek hai, abhi movie nahi.",
  editorOffer: (label) => `Main ise ${label} mein la sakta hun. Steps screen par hain.`,
  editorNeedsAgent: (label, folder) =>
    `Settings mein Let Moxel act on kijiye, phir main ise ${label} mein le aaunga. Tab tak yeh ${folder} folder mein hai.`,
  editorDeclined: (label) => `Theek hai, ${label} jaisa hai waisa rehne deta hun.`,
  nativeOffer: (name) => `Ab Final Cut Pro mein ${name}. Steps screen par hain.`,
  nativeDone: (name) => `${name} ho gaya.`,
  nativeDeclined: (name) => `Theek hai, ${name} ke bina.`,
  nativeFailed: (name) => `${name} pakka nahi ho paya, ek baar dekh lijiye.`,
  ownOffer: (editor, name) => `Ab ${editor} mein ${name}. Steps screen par hain.`,
  ownDone: (editor, name) => `${editor} mein ${name} ho gaya.`,
  ownDeclined: (_editor, name) => `Theek hai, ${name} ke bina.`,
  ownMissing: (editor, name) => `Aapke ${editor} ke menu mein ${name} nahi dikhta.`,
  ownFailed: (editor, name) => `${editor} mein ${name} pakka nahi ho paya, ek baar dekh lijiye.`,
  noMovie: "Woh movie ab wahan nahi hai.",
  movieAway: "Woh movie jis drive par hai, woh lagi nahi hai. Use lagaiye, phir mujhse kahiye.",
  noProjectFile: "Woh file ab wahan nahi hai.",

  inEditorMovie: "Aapka edit editor mein taiyaar hai. Movie ke liye wahan Export chuniye.",
  inEditor: "Aapka edit editor mein taiyaar hai.",
  movieReady: (movie, folder) => `Aapki movie “${movie}” ${folder} folder mein taiyaar hai.`,
  notImportedIn: (folder, label, byHand) =>
    `Aapka edit ${folder} folder mein hai. ${label} mein laane ke liye: ${byHand}.`,
  deliveredIn: (project, label) => `“${project}” ${label} mein hai.`,
  handedTo: (project, label) => `“${project}” ${label} ko de diya, par abhi wahan dikha nahi.`,
  notImported: (folder) =>
    `Aapka edit ${folder} folder mein hai. Final Cut Pro mein File, phir Import, phir XML chuniye.`,
  delivered: (project, library) => `“${project}” ${library} mein hai.`,
  handed: (project) => `“${project}” Final Cut Pro ko de diya, par abhi wahan dikha nahi.`,
  deliveredFile: (folder) => `Aapka edit ${folder} folder mein taiyaar hai.`,
  versionBefore: (project, library) =>
    `Pichla version ab bhi wahin hai: “${project}”${library ? `, ${library} mein` : ""}.`,
  gaps: (phrase) => `Abhi baaki hai: ${phrase}.`,
  resolvePython: "edit poora karne ke liye Resolve ko Python chahiye",
  resolveStudio: "sirf Resolve Studio edit khud poora kar sakta hai",
  resolveScripting: "Resolve ki settings mein scripting band hai",
  automationOff:
    "macOS mujhe Final Cut se baat nahi karne deta; Privacy & Security, Automation mein ise on kijiye",

  carryOn: (name) => `${name} beech mein ruk gaya tha. Aage badhaun?`,
  carryOnNotice: (name) =>
    `${name} beech mein ruk gaya tha. Aage badhane ke liye “carry on with the edit” boliye.`,
  cantCarryOn: "Woh edit aage nahi badh paya.",
  exportAsk: (project) => `“${project}” ki movie export karun?`,
  exportNotice: (project) =>
    `“${project}” ki movie abhi export nahi hui. “export the edit” boliye.`,
  which: "Aap kiski baat kar rahe hain? Do sawaal baaki hain.",
  whichPrompt: "Kaunsa edit?",
  noEdit: "Edit ke saath woh nahi ho paya.",
  noneRunning: "Koi edit nahi chal raha.",
  noneToStop: "Rokne ke liye koi edit nahi hai.",
  underWay: (line) => `${line}.`,
  planComing: "Plan bas aane hi wala hai.",
  reviseNotice: (project) => `“${project}” ka badlav screen par hai, kharche ke saath.`,
  reviseBlocked(why) {
    const reason = reasonWords(why, 160);
    if (reason === LOCKED_WHY) {
      return "Yeh badlav aapke apne badlav ko kaate bina nahi ho sakta. Bataiye kya hatana hai. Aapka edit jaisa tha waisa hi hai.";
    }
    return `Yeh badlav nahi ho sakta${reason ? `: ${reason}` : ""}. Aapka edit jaisa tha waisa hi hai.`;
  },

  parked: "Video editing is version mein abhi nahi hai.",
  off: "Settings mein video editing band hai.",
  studioPlan: "Edit Studio mein edit chuniye, phir wahin shuru kijiye.",
  typed: "Pehle edit ka plan banata hun. Plan screen par aayega.",
  editorOffOpen: "Aapka edit intezaar kar raha hai, par Edit Studio band hai.",
  editorStarting: "Aapka edit intezaar kar raha hai. Edit Studio abhi shuru ho raha hai.",
  noEditorEdit:
    "Edit Studio mein aapka koi edit nahi hai. Woh kahan hain, yeh meri window mein Video edits batata hai.",
  editorRefused: "Editor woh edit nahi khol paya.",
};
