/**
 * NAME     hi: what is said about an edit, in Hindi
 */
import { LOCKED_WHY, reasonWords } from "../plan-words.ts";
import type { LineTable } from "./en.ts";

export const LINES_HI: LineTable = {
  cantYet: (asks) => `${asks.join(", ")} अभी नहीं हो सकता। `,
  price: (name, time, price) =>
    `${name} को एडिट करने में ${time || "थोड़ा समय"} लगेगा और खर्च होगा ${price}। शुरू करूँ?`,
  priceNotice: (name) => `${name} का प्लान स्क्रीन पर है। शुरू करने के लिए “start the edit” बोलिए।`,
  planWaits: "एक प्लान आपके जवाब का इंतज़ार कर रहा है। पहले उसे शुरू कीजिए, बदलिए या रद्द कीजिए।",
  changeWaits: "एक बदलाव आपके जवाब का इंतज़ार कर रहा है। पहले उसका जवाब दीजिए।",
  started: "शुरू हो गया। तैयार होते ही बताऊँगा।",
  notStarted: "एडिट शुरू नहीं हो पाया। कोई खर्च नहीं हुआ।",
  noRecording: (name) =>
    `${name} अपनी जगह पर नहीं मिली। उसे वापस रखिए या उसकी ड्राइव लगाइए, फिर मुझसे कहिए।`,
  declined: "ठीक है, शुरू नहीं करूँगा।",
  change: "ठीक है। बताइए क्या बदलना है।",
  blocked: (sentence) => (/read/.test(sentence) ? "वह रिकॉर्डिंग पढ़ी नहीं गई।" : "रिकॉर्डिंग नहीं मिली।"),
  cancelled: "ठीक है, कुछ नहीं चुना गया।",

  budgetAsk: (name, amount) => `${name} पूरा करने के लिए ${amount} चाहिए। आगे बढ़ूँ?`,
  budgetNotice: (name) => `${name} के लिए और क्रेडिट चाहिए। आगे बढ़ने के लिए “go on with the edit” बोलिए।`,
  goingOn: "एडिट आगे बढ़ रहा है।",
  failed: (name, why) => `${name} पूरा नहीं हो पाया${why ? `: ${why}` : ""}।`,
  outOfCredits: (name) => `इस महीने के क्रेडिट खत्म हो गए, इसलिए ${name} रुक गया। जो हुआ वह सुरक्षित है।`,
  outOfAllowance: (name) =>
    `इस महीने की एजेंट सीमा पूरी हो गई, इसलिए ${name} रुक गया। जो हुआ वह सुरक्षित है।`,
  stoppedBudget: (name) => `${name} आपके जवाब के बिना रुक गया। जो हुआ वह सुरक्षित है।`,
  stopped: "ठीक है, एडिट रोक दिया।",

  importAsk: (project, library) => `एडिट तैयार है। “${project}” को ${library} में जोड़ दूँ?`,
  importNotice: (project) => `“${project}” Final Cut Pro में जोड़ने के लिए तैयार है।`,
  importing: "जोड़ रहा हूँ।",
  timelineAsk: (project, event) =>
    `Final Cut Pro में “${project}” खोलिए: “${event}” इवेंट में उस पर डबल-क्लिक कीजिए।`,
  timelineEnded: (project) => `“${project}” खुला नहीं, इसलिए उसे वहीं रहने दिया।`,
  editorAsk: (label) => `${label} में अपना प्रोजेक्ट खोलिए, फिर मैं एडिट वहाँ ला सकता हूँ।`,
  sequenceAsk: (sequence) =>
    `Premiere Pro में “${sequence}” खोलिए: Project पैनल में उस पर डबल-क्लिक कीजिए।`,
  renderAsk: (project, folder) =>
    `“${project}” Resolve में है। रेंडर वहाँ शुरू कीजिए; मूवी ${folder} फ़ोल्डर में आएगी।`,
  renderAuto: (project, folder) => `Resolve “${project}” की मूवी बना रहा है, ${folder} फ़ोल्डर में।`,
  premiereExportOffer: (folder) =>
    `मैं Premiere Pro से मूवी ${folder} फ़ोल्डर में एक्सपोर्ट कर सकता हूँ। स्टेप स्क्रीन पर हैं।`,
  premiereExportYours: (folder) =>
    `अब Premiere Pro में Location को ${folder} फ़ोल्डर पर सेट कीजिए, नाम वही रखिए और Export पर क्लिक कीजिए।`,
  premiereExportNeedsAgent: (folder) =>
    `Settings में Let Moxel act चालू कीजिए, फिर मैं Premiere Pro से मूवी ${folder} फ़ोल्डर में एक्सपोर्ट कर दूँगा।`,
  exportOffer: "मैं मूवी एक्सपोर्ट कर सकता हूँ। स्टेप स्क्रीन पर हैं।",
  exportNeedsAgent: "Settings में Let Moxel act चालू कीजिए, फिर मैं मूवी एक्सपोर्ट कर दूँगा।",
  exportDeclined: "ठीक है, अभी मूवी नहीं।",
  editorOffer: (label) => `मैं इसे ${label} में ला सकता हूँ। स्टेप स्क्रीन पर हैं।`,
  editorNeedsAgent: (label, folder) =>
    `Settings में Let Moxel act चालू कीजिए, फिर मैं इसे ${label} में ले आऊँगा। तब तक यह ${folder} फ़ोल्डर में है।`,
  editorDeclined: (label) => `ठीक है, ${label} जैसा है वैसा रहने देता हूँ।`,
  nativeOffer: (name) => `अब Final Cut Pro में ${name}। स्टेप स्क्रीन पर हैं।`,
  nativeDone: (name) => `${name} हो गया।`,
  nativeDeclined: (name) => `ठीक है, ${name} के बिना।`,
  nativeFailed: (name) => `${name} पक्का नहीं हो पाया, एक बार देख लीजिए।`,
  ownOffer: (editor, name) => `अब ${editor} में ${name}। स्टेप स्क्रीन पर हैं।`,
  ownDone: (editor, name) => `${editor} में ${name} हो गया।`,
  ownDeclined: (_editor, name) => `ठीक है, ${name} के बिना।`,
  ownMissing: (editor, name) => `आपके ${editor} के मेन्यू में ${name} नहीं दिखता।`,
  ownFailed: (editor, name) => `${editor} में ${name} पक्का नहीं हो पाया, एक बार देख लीजिए।`,
  noMovie: "वह मूवी अब वहाँ नहीं है।",
  movieAway: "वह मूवी जिस ड्राइव पर है, वह जुड़ी नहीं है। उसे लगाइए, फिर मुझसे कहिए।",
  noProjectFile: "वह फ़ाइल अब वहाँ नहीं है।",

  inEditorMovie: "आपका एडिट एडिटर में तैयार है। मूवी के लिए वहाँ Export चुनिए।",
  inEditor: "आपका एडिट एडिटर में तैयार है।",
  movieReady: (movie, folder) => `आपकी मूवी “${movie}” ${folder} फ़ोल्डर में तैयार है।`,
  notImportedIn: (folder, label, byHand) =>
    `आपका एडिट ${folder} फ़ोल्डर में है। ${label} में लाने के लिए: ${byHand}।`,
  deliveredIn: (project, label) => `“${project}” ${label} में है।`,
  handedTo: (project, label) => `“${project}” ${label} को दे दिया, पर अभी वहाँ दिखा नहीं।`,
  notImported: (folder) =>
    `आपका एडिट ${folder} फ़ोल्डर में है। Final Cut Pro में File, फिर Import, फिर XML चुनिए।`,
  delivered: (project, library) => `“${project}” ${library} में है।`,
  handed: (project) => `“${project}” Final Cut Pro को दे दिया, पर अभी वहाँ दिखा नहीं।`,
  deliveredFile: (folder) => `आपका एडिट ${folder} फ़ोल्डर में तैयार है।`,
  versionBefore: (project, library) =>
    `पिछला वर्ज़न अब भी वहीं है: “${project}”${library ? `, ${library} में` : ""}।`,
  gaps: (phrase) => `अभी बाकी है: ${phrase}।`,
  resolvePython: "एडिट पूरा करने के लिए Resolve को Python चाहिए",
  resolveStudio: "सिर्फ़ Resolve Studio एडिट खुद पूरा कर सकता है",
  resolveScripting: "Resolve की सेटिंग में स्क्रिप्टिंग बंद है",
  automationOff:
    "macOS मुझे Final Cut से बात नहीं करने देता; Privacy & Security, Automation में इसे चालू कीजिए",

  carryOn: (name) => `${name} बीच में रुक गया था। आगे बढ़ाऊँ?`,
  carryOnNotice: (name) => `${name} बीच में रुक गया था। आगे बढ़ाने के लिए “carry on with the edit” बोलिए।`,
  cantCarryOn: "वह एडिट आगे नहीं बढ़ पाया।",
  exportAsk: (project) => `“${project}” की मूवी एक्सपोर्ट करूँ?`,
  exportNotice: (project) => `“${project}” की मूवी अभी एक्सपोर्ट नहीं हुई। “export the edit” बोलिए।`,
  which: "आप किसकी बात कर रहे हैं? दो सवाल बाकी हैं।",
  whichPrompt: "कौन सा एडिट?",
  noEdit: "एडिट के साथ वह नहीं हो पाया।",
  noneRunning: "कोई एडिट नहीं चल रहा।",
  noneToStop: "रोकने के लिए कोई एडिट नहीं है।",
  underWay: (line) => `${line}।`,
  planComing: "प्लान बस आने ही वाला है।",
  reviseNotice: (project) => `“${project}” का बदलाव स्क्रीन पर है, खर्च के साथ।`,
  reviseBlocked(why) {
    const reason = reasonWords(why, 160);
    if (reason === LOCKED_WHY) {
      return "यह बदलाव आपके अपने बदलाव को काटे बिना नहीं हो सकता। बताइए क्या हटाना है। आपका एडिट जैसा था वैसा ही है।";
    }
    return `यह बदलाव नहीं हो सकता${reason ? `: ${reason}` : ""}। आपका एडिट जैसा था वैसा ही है।`;
  },

  parked: "वीडियो एडिटिंग इस वर्ज़न में अभी नहीं है।",
  off: "सेटिंग में वीडियो एडिटिंग बंद है।",
  studioPlan: "Edit Studio में एडिट चुनिए, फिर वहीं शुरू कीजिए।",
  typed: "पहले एडिट का प्लान बनाता हूँ। प्लान स्क्रीन पर आएगा।",
  editorOffOpen: "आपका एडिट इंतज़ार कर रहा है, पर Edit Studio बंद है।",
  editorStarting: "आपका एडिट इंतज़ार कर रहा है। Edit Studio अभी शुरू हो रहा है।",
  noEditorEdit: "Edit Studio में आपका कोई एडिट नहीं है। वे कहाँ हैं, यह मेरी विंडो में Video edits बताता है।",
  editorRefused: "एडिटर वह एडिट नहीं खोल पाया।",
};
