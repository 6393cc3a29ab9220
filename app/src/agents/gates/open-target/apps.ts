/**
 * NAME     apps: the table of apps that a task may name, with their macOS ids and spoken names
 * PURPOSE  "put it in Word" finds Word under any of its ids or names.
 * SCOPE    Exports APPS and AppName. Each other platform's column has one key per name here.
 * NOTES    Earlier rows win a shared word, and browsers come first. Apps named by an everyday word match only a longer
 *          phrase. The screenshot tool and the home-control app are omitted, because no run may open them.
 */
export interface KnownApp {
  /** The macOS display name, which identifies the app throughout the gates. */
  readonly name: AppName;
  readonly bundle: string;
  readonly browser: boolean;
  /** Spoken names, in lower case. */
  readonly said: readonly string[];
  /** All of its ids, `bundle` first. */
  readonly ids: readonly string[];
  /** All of its names, `name` first. */
  readonly names: readonly string[];
}

const ROWS = [
  ["Safari", "com.apple.Safari", "safari"],
  ["Google Chrome", "com.google.Chrome", "chrome, google chrome, クローム"],
  ["Firefox", "org.mozilla.firefox", "firefox, mozilla firefox"],
  ["Microsoft Edge", "com.microsoft.edgemac", "edge, microsoft edge"],
  ["Brave Browser", "com.brave.Browser", "brave, brave browser"],
  ["Arc", "company.thebrowser.Browser", "arc, arc browser"],
  ["Notes", "com.apple.Notes", "notes, apple notes"],
  ["Reminders", "com.apple.reminders", "reminders"],
  ["Calendar", "com.apple.iCal", "calendar"],
  ["Mail", "com.apple.mail", "mail, apple mail"],
  ["Messages", "com.apple.MobileSMS", "messages, imessage"],
  ["FaceTime", "com.apple.FaceTime", "facetime"],
  ["Music", "com.apple.Music", "music, apple music"],
  ["Spotify", "com.spotify.client", "spotify"],
  ["Photos", "com.apple.Photos", "photos"],
  ["Preview", "com.apple.Preview", "preview"],
  ["TextEdit", "com.apple.TextEdit", "textedit, text edit"],
  ["Pages", "com.apple.iWork.Pages", "pages"],
  ["Numbers", "com.apple.iWork.Numbers", "numbers"],
  ["Keynote", "com.apple.iWork.Keynote", "keynote"],
  ["Finder", "com.apple.finder", "finder"],
  [
    "System Settings",
    "com.apple.systempreferences",
    "system settings, system preferences, settings, preferences",
  ],
  ["App Store", "com.apple.AppStore", "app store"],
  ["Maps", "com.apple.Maps", "maps, apple maps"],
  ["Calculator", "com.apple.calculator", "calculator"],
  ["Clock", "com.apple.clock", "clock"],
  ["Contacts", "com.apple.AddressBook", "contacts"],
  ["Freeform", "com.apple.freeform", "freeform"],
  ["Books", "com.apple.iBooksX", "books, apple books"],
  ["Podcasts", "com.apple.podcasts", "podcasts"],
  ["TV", "com.apple.TV", "apple tv, tv app"],
  ["Shortcuts", "com.apple.shortcuts", "shortcuts"],
  ["Weather", "com.apple.weather", "weather app"],
  ["Slack", "com.tinyspeck.slackmacgap", "slack, スラック"],
  ["zoom.us", "us.zoom.xos", "zoom, ズーム"],
  ["Microsoft Teams", "com.microsoft.teams2", "teams, microsoft teams, チームズ"],
  ["WhatsApp", "net.whatsapp.WhatsApp", "whatsapp, ワッツアップ"],
  ["Telegram", "ru.keepcoder.Telegram", "telegram, テレグラム"],
  ["Discord", "com.hnc.Discord", "discord, ディスコード"],
  ["Microsoft Word", "com.microsoft.Word", "word, microsoft word, ワード"],
  ["Microsoft Excel", "com.microsoft.Excel", "excel, microsoft excel, エクセル"],
  ["Microsoft PowerPoint", "com.microsoft.Powerpoint", "powerpoint, microsoft powerpoint"],
  ["Microsoft Outlook", "com.microsoft.Outlook", "outlook, microsoft outlook"],
  ["Visual Studio Code", "com.microsoft.VSCode", "vs code, vscode, visual studio code"],
  ["Xcode", "com.apple.dt.Xcode", "xcode"],
  ["Final Cut Pro", "com.apple.FinalCut", "final cut, final cut pro"],
  ["iMovie", "com.apple.iMovieApp", "imovie"],
  ["GarageBand", "com.apple.garageband10", "garageband, garage band"],
  ["QuickTime Player", "com.apple.QuickTimePlayerX", "quicktime, quicktime player"],
  ["Notion", "notion.id", "notion"],
  ["Photo Booth", "com.apple.PhotoBooth", "photo booth"],
  ["Find My", "com.apple.findmy", "find my app"],
  ["Voice Memos", "com.apple.VoiceMemos", "voice memos"],
  ["Figma", "com.figma.Desktop", "figma"],
  ["Obsidian", "md.obsidian", "obsidian"],
  ["Stocks", "com.apple.stocks", "stocks, stocks app"],
  ["News", "com.apple.news", "news app, apple news"],
  ["Dictionary", "com.apple.Dictionary", "dictionary, dictionary app"],
  ["Journal", "com.apple.journal", "journal, journal app"],
  ["Stickies", "com.apple.Stickies", "stickies"],
  ["Chess", "com.apple.Chess", "chess, chess app"],
  ["Font Book", "com.apple.FontBook", "font book"],
  ["Image Capture", "com.apple.Image_Capture", "image capture"],
] as const;

/** Other platforms key their column by this type, which keeps the tables in step. */
export type AppName = (typeof ROWS)[number][0];

/**
 * What macOS calls its own apps in German, French, Spanish, Italian, Portuguese, Hindi, Japanese and Chinese. In a task, they
 * count only in an order to open them: other "plans" are no maps.
 */
export const LOCALIZED_NAMES: Partial<Record<AppName, string>> = {
  Calendar: "Kalender, Calendrier, Calendario, कैलेंडर, カレンダー, 日历",
  Notes: "Notizen, Notas, Note, नोट्स, メモ, 备忘录",
  Reminders: "Erinnerungen, Rappels, Recordatorios, Promemoria, रिमाइंडर, リマインダー, 提醒事项",
  Contacts: "Kontakte, Contactos, Contatti, संपर्क, 連絡先, 通讯录",
  Mail: "मेल, メール, 邮件",
  Messages: "Nachrichten, Mensajes, Messaggi, संदेश, メッセージ, 信息",
  Photos: "Fotos, Foto, तस्वीरें, 写真, 照片",
  Preview: "Vorschau, Aperçu, Vista Previa, Anteprima, प्रीव्यू, プレビュー, 预览",
  Music: "Musik, Musique, Música, Musica, संगीत, ミュージック, 音乐",
  Maps: "Karten, Plans, Mapas, Mappe, नक़्शा, マップ, 地图",
  Calculator: "Rechner, Calculette, Calculadora, Calcolatrice, कैलकुलेटर, 計算機, 计算器",
  "System Settings":
    "Systemeinstellungen, Einstellungen, Réglages Système, Réglages, Paramètres, Ajustes del Sistema, Ajustes, Configuración, Impostazioni di Sistema, Impostazioni, Ajustes do Sistema, Definições, Configurações, सेटिंग्स, システム設定, 設定, 系统设置, 设置",
  Clock: "Uhr, Horloge, Reloj, Orologio, घड़ी, 時計, 时钟",
};

const BROWSERS: ReadonlySet<string> = new Set<AppName>([
  "Safari",
  "Google Chrome",
  "Firefox",
  "Microsoft Edge",
  "Brave Browser",
  "Arc",
]);

/** Newer editions that ship under another id and a longer name. */
const ALSO: ReadonlyMap<string, { id: string; name: string }> = new Map([
  ["Pages", { id: "com.apple.Pages", name: "Pages Creator Studio" }],
  ["Numbers", { id: "com.apple.Numbers", name: "Numbers Creator Studio" }],
  ["Keynote", { id: "com.apple.Keynote", name: "Keynote Creator Studio" }],
]);

export const APPS: readonly KnownApp[] = Object.freeze(
  ROWS.map(([name, bundle, said]): KnownApp => {
    const also = ALSO.get(name);
    return Object.freeze({
      name,
      bundle,
      browser: BROWSERS.has(name),
      said: Object.freeze(said.split(", ")),
      ids: Object.freeze(also ? [bundle, also.id] : [bundle]),
      names: Object.freeze(also ? [name, also.name] : [name]),
    });
  }),
);
