/**
 * NAME     lines: the wording of Moxel's fixed lines, by language
 * PURPOSE  A translator finds all lines of one language together.
 * SCOPE    LINES_BY_LANGUAGE, for index.ts
 * NOTES    "Run it" is the button's label, which stays English. A line must come out of `toSpeech`
 *          unchanged, because cached audio is found by the spoken text.
 */
import type { SpokenLanguage } from "#main/shared/said-words/small-words.ts";

/**
 * `acksFor` in index.ts compares against these three literals one by one, so a fourth intent added
 * here gets an empty list there until that check names it too.
 */
export type AckIntent = "teach" | "point" | "guide";
/**
 * Each list holds whole utterances, opening and ending already joined, because `ALL_FIXED_TEXTS`
 * and `registerLineMoods` work with complete texts.
 */
export type DayLines = Record<"morning" | "afternoon" | "evening" | "night", readonly string[]>;

/**
 * An optional line may be left out of a language: `column` skips the undefined value and `lineFor`
 * then returns null. Only English has the two tasksOff lines, so `lineFor("tasksOffActing", "de")`
 * is null, not the English text. A line without the question mark must be written for each
 * language before the table compiles.
 */
interface SingleLines {
  /** Said beside the "Run it" card. */
  runItOffer: string;
  taskStart: string;
  /** A spoken task while acting is switched off. */
  tasksOffActing?: string;
  /** A spoken task while starting tasks at once is switched off. */
  tasksOffSpoken?: string;
  /**
   * Kept out of `CACHEABLE` in index.ts, as is `codeOmitted`, so its text is not in
   * `ALL_FIXED_TEXTS` and its audio may not be kept on disk. `lineFor` adds both back by name.
   */
  editStillRunning: string;
  /**
   * Gets its apologetic mood in moods.ts by exact text, taken from this table at registration, so
   * a rewording needs no change there.
   */
  selectionUnread: string;
  /** Said before a rewrite that is read out because it could not be typed. */
  rewriteNotTyped: string;
  /** Said in place of a program's code. */
  codeOmitted: string;
}
/**
 * Leaves out `ack`, `keys` and the greetings. `lineFor` takes other strings as well: "greetFirst"
 * yields a text, while "greetStart" yields null because its entry is an object of lists.
 */
export type LineName = keyof SingleLines;

/**
 * Grouped by language here and turned round by `column`, which builds one table for each kind of
 * line with the languages as its keys.
 */
export interface LanguageLines extends SingleLines {
  /** Said as soon as a spoken question is released. */
  ack: Record<AckIntent, readonly string[]>;
  /** The talk keys, as they are said aloud. */
  keys: { mac: string; pc: string };
  /**
   * Takes the keys as an argument because their names differ by platform: index.ts calls it once
   * with `keys.mac` and once with `keys.pc` while loading, and keeps the results as `greetFirst`
   * and `greetFirstPc`. The text must therefore depend on `keys` alone.
   */
  greetFirst: (keys: string) => string;
  /**
   * Also called for both key sets. An ending that names no keys gives the same text twice, which
   * the set of cacheable texts holds once: English has 8 texts for each platform, 4 of them
   * shared, so 12 distinct ones.
   */
  greetStart: (keys: string) => DayLines;
}

/**
 * The type demands an entry for each `SpokenLanguage`. Lookups match the key exactly, so a tag
 * such as "pt-BR" finds nothing under `pt` and gets silence; callers have to pass the short code.
 */
export const LINES_BY_LANGUAGE: Readonly<Record<SpokenLanguage, LanguageLines>> = {
  en: {
    ack: {
      teach: ["Let me show you.", "Sure, I’ll draw it out.", "Let’s work through it."],
      point: ["Let me find it.", "Let me look.", "Looking for it now."],
      guide: ["I’ll walk you through it.", "Let’s do it together.", "Let’s take it step by step."],
    },
    runItOffer: "I can do that for you. Click Run it to start.",
    taskStart: "On it.",
    tasksOffActing: "I can’t act for you yet. Turn on Let Moxel act in Settings.",
    tasksOffSpoken: "I can’t start tasks by voice yet. Turn on Start tasks at once in Settings.",
    editStillRunning: "I’m still working on that edit.",
    selectionUnread: "I can’t read what’s selected in this app.",
    rewriteNotTyped: "I couldn’t type it in, so here it is.",
    codeOmitted: "code block omitted.",
    keys: { mac: "Function and Control", pc: "Control and Windows" },
    greetFirst: (keys) => `Hi, I’m Moxel. Hold ${keys} and ask me anything.`,
    // With the mac keys, `morning[0]` becomes “Good morning. Hold Function and Control when you
    // need me.” The space that ends each opening is needed, since the parts are joined with
    // nothing between them.
    greetStart: (keys) =>
      startLines(
        ["Good morning. ", "Good afternoon. ", "Good evening. ", "Up late? "],
        [`Hold ${keys} when you need me.`, "I’m here if you need me."],
      ),
  },
  es: {
    ack: {
      teach: ["Te lo muestro.", "Claro, te lo dibujo."],
      point: ["Déjame buscarlo.", "Voy a mirar."],
      guide: ["Te guío paso a paso.", "Hagámoslo juntos."],
    },
    runItOffer: "Puedo hacerlo por ti. Haz clic en Run it para empezar.",
    taskStart: "Voy con ello.",
    editStillRunning: "Sigo trabajando en esa edición.",
    selectionUnread: "No puedo leer lo que está seleccionado en esta aplicación.",
    rewriteNotTyped: "No pude escribirlo, así que aquí lo tienes.",
    codeOmitted: "código omitido.",
    keys: { mac: "Función y Control", pc: "Control y Windows" },
    // “Pulsadas” is plural to agree with two keys, so changing `keys` to a single key means
    // rewording this line and the greeting below.
    greetFirst: (keys) => `Hola, soy Moxel. Mantén pulsadas ${keys} y pregúntame lo que quieras.`,
    greetStart: (keys) =>
      startLines(
        ["Buenos días. ", "Buenas tardes. ", "Buenas noches. ", "¿Trasnochando? "],
        [`Mantén pulsadas ${keys} cuando me necesites.`, "Aquí estoy si me necesitas."],
      ),
  },
  fr: {
    ack: {
      teach: ["Je vous montre.", "Bien sûr, je vous le dessine."],
      point: ["Je le cherche.", "Je regarde."],
      guide: ["Je vous guide pas à pas.", "Faisons-le ensemble."],
    },
    runItOffer: "Je peux le faire pour vous. Cliquez sur Run it pour commencer.",
    taskStart: "Je m’en occupe.",
    editStillRunning: "Je travaille encore sur ce montage.",
    selectionUnread: "Je ne peux pas lire la sélection dans cette application.",
    rewriteNotTyped: "Je n’ai pas pu le saisir, alors le voici.",
    codeOmitted: "code omis.",
    keys: { mac: "Fonction et Contrôle", pc: "Contrôle et Windows" },
    greetFirst: (keys) => `Bonjour, je suis Moxel. Maintenez ${keys} et posez-moi une question.`,
    // Morning and afternoon share an opening, so their texts are equal: 3 distinct openings with 2
    // endings make 6 texts for each platform, not 8.
    greetStart: (keys) =>
      startLines(
        ["Bonjour. ", "Bonjour. ", "Bonsoir. ", "Encore debout? "],
        [`Maintenez ${keys} pour me parler.`, "Je suis là si besoin."],
      ),
  },
  de: {
    ack: {
      teach: ["Ich zeige es dir.", "Klar, ich zeichne es auf."],
      point: ["Ich suche es.", "Ich schaue mal."],
      guide: ["Ich führe dich durch.", "Machen wir es zusammen."],
    },
    runItOffer: "Das kann ich für dich erledigen. Klicke zum Starten auf Run it.",
    taskStart: "Wird gemacht.",
    editStillRunning: "Ich arbeite noch an diesem Schnitt.",
    selectionUnread: "Ich kann die Auswahl in dieser App nicht lesen.",
    rewriteNotTyped: "Ich konnte es nicht eintippen, also hier ist es.",
    codeOmitted: "Code ausgelassen.",
    keys: { mac: "Funktion und Control", pc: "Steuerung und Windows" },
    // “Halte” and “gedrückt” enclose the keys, so the names have to go inside the sentence and
    // cannot be appended to it.
    greetFirst: (keys) => `Hallo, ich bin Moxel. Halte ${keys} gedrückt und frag mich etwas.`,
    greetStart: (keys) =>
      startLines(
        ["Guten Morgen. ", "Guten Tag. ", "Guten Abend. ", "Noch wach? "],
        [`Halte ${keys} gedrückt, wenn du mich brauchst.`, "Ich bin da, wenn du mich brauchst."],
      ),
  },
  pt: {
    ack: {
      teach: ["Vou te mostrar.", "Claro, vou desenhar."],
      point: ["Vou procurar.", "Deixa eu ver."],
      guide: ["Vou te guiar passo a passo.", "Vamos fazer juntos."],
    },
    runItOffer: "Posso fazer isso para você. Clique em Run it para começar.",
    taskStart: "Deixa comigo.",
    editStillRunning: "Ainda estou trabalhando nessa edição.",
    selectionUnread: "Não consigo ler o que está selecionado neste aplicativo.",
    rewriteNotTyped: "Não consegui digitar, então aqui está.",
    codeOmitted: "código omitido.",
    keys: { mac: "Função e Control", pc: "Control e Windows" },
    greetFirst: (keys) => `Olá, eu sou o Moxel. Segure ${keys} e pergunte o que quiser.`,
    greetStart: (keys) =>
      startLines(
        ["Bom dia. ", "Boa tarde. ", "Boa noite. ", "Ainda por aqui? "],
        [`Segure ${keys} quando precisar de mim.`, "Estou aqui se precisar."],
      ),
  },
  it: {
    ack: {
      teach: ["Te lo mostro.", "Certo, te lo disegno."],
      point: ["Lo cerco subito.", "Fammi guardare."],
      guide: ["Ti guido passo dopo passo.", "Facciamolo insieme."],
    },
    runItOffer: "Posso farlo io. Fai clic su Run it per iniziare.",
    taskStart: "Ci penso io.",
    editStillRunning: "Sto ancora lavorando a quel montaggio.",
    selectionUnread: "Non riesco a leggere la selezione in questa app.",
    rewriteNotTyped: "Non sono riuscito a scriverlo, quindi eccolo qui.",
    codeOmitted: "codice omesso.",
    keys: { mac: "Funzione e Control", pc: "Control e Windows" },
    greetFirst: (keys) => `Ciao, sono Moxel. Tieni premuti ${keys} e chiedimi quello che vuoi.`,
    greetStart: (keys) =>
      startLines(
        ["Buongiorno. ", "Buon pomeriggio. ", "Buonasera. ", "Ancora in piedi? "],
        [`Tieni premuti ${keys} quando ti servo.`, "Sono qui se ti servo."],
      ),
  },
  hi: {
    ack: {
      teach: ["मैं दिखाता हूँ।", "ज़रूर, बनाकर समझाता हूँ।"],
      point: ["मैं ढूँढता हूँ।", "एक पल, देखता हूँ।"],
      guide: ["मैं एक-एक कदम बताता हूँ।", "चलिए, साथ में करते हैं।"],
    },
    runItOffer: "मैं यह कर सकता हूँ। शुरू करने के लिए Run it पर क्लिक कीजिए।",
    taskStart: "अभी करता हूँ।",
    editStillRunning: "मैं अभी उसी एडिट पर काम कर रहा हूँ।",
    selectionUnread: "इस ऐप में चुना हुआ टेक्स्ट मैं पढ़ नहीं पा रहा।",
    rewriteNotTyped: "मैं इसे टाइप नहीं कर पाया, तो सुनिए।",
    codeOmitted: "कोड छोड़ दिया गया।",
    keys: { mac: "फ़ंक्शन और कंट्रोल", pc: "कंट्रोल और विंडोज़" },
    greetFirst: (keys) => `नमस्ते, मैं Moxel हूँ। ${keys} दबाकर रखिए और कुछ भी पूछिए।`,
    greetStart: (keys) =>
      startLines(
        ["सुप्रभात। ", "नमस्ते। ", "शुभ संध्या। ", "अभी तक जाग रहे हैं? "],
        [`ज़रूरत हो तो ${keys} दबाकर रखिए।`, "ज़रूरत हो तो मैं यहीं हूँ।"],
      ),
  },
  ja: {
    ack: {
      teach: ["お見せしますね。", "図にしてみましょう。"],
      point: ["探してみますね。", "見てみます。"],
      guide: ["順番にご案内します。", "一緒にやりましょう。"],
    },
    runItOffer: "代わりに実行できます。Run it をクリックしてください。",
    taskStart: "取りかかります。",
    editStillRunning: "その編集はまだ作業中です。",
    selectionUnread: "このアプリでは選択した内容を読み取れません。",
    rewriteNotTyped: "入力できなかったので、読み上げます。",
    codeOmitted: "コードは省略します。",
    keys: { mac: "ファンクションとコントロール", pc: "コントロールとウィンドウズ" },
    greetFirst: (keys) => `こんにちは、Moxelです。${keys}を押しながら、何でも聞いてください。`,
    // No opening ends in a space here, nor in Chinese below, because these scripts set none after
    // “。”. A space added for symmetry would change the text that cached audio is found by.
    greetStart: (keys) =>
      startLines(
        ["おはようございます。", "こんにちは。", "こんばんは。", "遅くまでお疲れさまです。"],
        [`ご用のときは${keys}を押しながら話してください。`, "いつでも呼んでください。"],
      ),
  },
  zh: {
    ack: {
      teach: ["我来演示一下。", "好，我画给你看。"],
      point: ["我来找找。", "我看一下。"],
      guide: ["我带你一步步来。", "我们一起做吧。"],
    },
    runItOffer: "我可以帮你完成。点击 Run it 开始。",
    taskStart: "这就去办。",
    editStillRunning: "那个剪辑我还在处理。",
    selectionUnread: "我读不到这个应用里选中的内容。",
    rewriteNotTyped: "我没能输入进去，就念给你听吧。",
    codeOmitted: "代码略过。",
    keys: { mac: "功能键和 Control 键", pc: "Control 键和 Windows 键" },
    // Both key names in `keys` carry their own 键, so the sentence adds no word for “key”.
    greetFirst: (keys) => `你好，我是 Moxel。按住${keys}，随时问我。`,
    greetStart: (keys) =>
      startLines(
        ["早上好。", "下午好。", "晚上好。", "还没休息吗？"],
        [`需要我时，请按住${keys}。`, "有需要随时叫我。"],
      ),
  },
};

/** Follows the opening of each part of the day with each of the endings. */
function startLines(
  [morning, afternoon, evening, night]: [string, string, string, string],
  endings: string[],
): DayLines {
  // Joins in the order of `endings`: “Bom dia. ” with two endings gives two texts, and an empty
  // list of endings would give none.
  const after = (opening: string) => endings.map((ending) => opening + ending);
  // The openings arrive by position, so swapping two of them greets at the wrong time of day
  // without a type error.
  return {
    morning: after(morning),
    afternoon: after(afternoon),
    evening: after(evening),
    night: after(night),
  };
}
