import { afterEach, describe, expect, test } from "vitest";
import { isBrowser, platformBrowser, usePlatformApps } from "../platform-browsers.ts";
import type { PlatformColumn } from "../platform-browsers.ts";
import { ADDRESS_CASES, OPEN_CASES, type OpenCase } from "#dev/fixtures/quoted-cases.ts";
import { consonants, romanWords } from "./hindi-names.ts";
import {
  appIds,
  askedApp,
  checkOpen,
  hostsIn,
  knownApp,
  OPEN_LINES,
  openPermit,
  sameApp,
  unlistedApp,
} from "./index.ts";
import type { OpenPermit } from "./index.ts";

afterEach(() => usePlatformApps(null));

test.each<OpenCase>([
  ...OPEN_CASES,
  { task: "Put this in Notes", front: "com.apple.TextEdit", app: "Notes" },
  { task: "Add this to Notes", front: "com.apple.TextEdit", app: "Notes" },
  { task: "Copy that to Notes", front: "com.apple.TextEdit", app: "Notes" },
  { task: "Add this to Contacts", front: "com.apple.TextEdit", app: "Contacts" },
  { task: "Text Mum happy birthday", front: "com.apple.TextEdit", app: "Messages" },
  { task: "Text Tom I’m on my way", front: "com.apple.TextEdit", app: "Messages" },
  { task: "Message Ben that I’m on my way", front: "com.apple.TextEdit", app: "Messages" },
])(
  "“$task” ($front) works in $app",
  ({ task, front = "org.example.otter", app, apps, hosts, asked }) => {
    const permit = openPermit(task, { front, defaultBrowser: "com.apple.Safari" });
    expect(permit?.any ? null : permit?.app).toBe(app);
    if (apps) expect(permit?.apps.filter((name) => name !== app)).toEqual(apps);
    if (hosts) expect(permit?.hosts).toEqual(hosts);
    if (asked !== undefined) expect(askedApp(task, permit)).toBe(asked);
  },
);

const permitFor = (task: string): OpenPermit | null => openPermit(task, { front: "Notes" });
const said = (verdict: ReturnType<typeof checkOpen>): string =>
  verdict.ok ? "open" : verdict.text;

test.each(ADDRESS_CASES)("$url: $verdict", ({ url, verdict }) => {
  const lines = { ...OPEN_LINES, openOnly: () => "openOnly" };
  const answer = checkOpen({ url }, permitFor("read example.com"), 0, lines);
  const line = verdict === "open" || verdict === "openOnly" ? verdict : lines[verdict];
  expect(said(answer)).toBe(line);
  expect(!answer.ok && answer.needsYou).toBe(verdict === "needsYou");
});

describe("checking an open against the task", () => {
  test.each([
    { said: "nothing", input: null, text: OPEN_LINES.giveApp },
    { said: "a list", input: ["Notes"], text: OPEN_LINES.giveApp },
    { said: "one field too many", input: { app: "Notes", path: "/" }, text: OPEN_LINES.onlyFields },
    { said: "a number", input: { app: 7 }, text: OPEN_LINES.fieldsText },
    { said: "a pane alone", input: { pane: "sound" }, text: OPEN_LINES.giveApp },
    { said: "an app of the task, in any case", input: { app: " microsoft WORD " }, text: "open" },
    {
      said: "another app",
      input: { app: "Photos" },
      text: OPEN_LINES.openOnly("Microsoft Word"),
    },
    {
      said: "an address",
      input: { url: "https://example.com" },
      text: OPEN_LINES.openOnlyNotUrl("Microsoft Word"),
    },
    { said: "the home-control app", input: { app: "Home" }, text: OPEN_LINES.needsYou },
  ])("$said, in a task in Word", ({ input, text }) => {
    expect(said(checkOpen(input, permitFor("write a poem in Word"), 0))).toBe(text);
  });

  test.each(["open Calendar", "open Kalender"])(
    "Kalender on a German Mac, in a task to %s",
    (task) => {
      expect(checkOpen({ app: "Kalender" }, permitFor(task), 0)).toMatchObject({
        ok: true,
        app: "Calendar",
      });
    },
  );

  test("opens only harmless settings panes", () => {
    const permit = permitFor("open the sound settings");
    expect(checkOpen({ app: "System Settings", pane: " Sound " }, permit, 0)).toMatchObject({
      ok: true,
      pane: "sound",
    });
    expect(said(checkOpen({ app: "System Settings", pane: "privacy" }, permit, 0))).toBe(
      OPEN_LINES.paneOnly,
    );
  });

  test("a site the task didn't name is covered only as the first open of a task on the web", () => {
    const url = "https://otters.example/";
    const web = permitFor("search the web for otters");
    expect(checkOpen({ url }, web, 0)).toMatchObject({ covered: true });
    expect(checkOpen({ url }, web, 1)).toMatchObject({ covered: false, asks: "later" });
    expect(checkOpen({ url }, web)).toMatchObject({ covered: false, asks: "later" });
    expect(checkOpen({ url }, permitFor("make it bold"), 0)).toMatchObject({ asks: "no-web" });
    expect(said(checkOpen({ url, app: "Photos" }, web, 0))).toBe(OPEN_LINES.openUrlIn("Safari"));
  });

  test("a task that names no app may open everyday apps but no messaging app", () => {
    const any = permitFor("make it bold");
    expect(said(checkOpen({ app: "Preview" }, any, 0))).toBe("open");
    expect(said(checkOpen({ app: "WhatsApp" }, any, 0))).toBe(OPEN_LINES.anyAppOnly);
    expect(said(checkOpen({ app: "Blender" }, any, 0))).toBe(OPEN_LINES.anyAppOnly);
    expect(checkOpen({ app: "Home" }, any, 0)).toMatchObject({ needsYou: true });
  });

  test("an empty task has no permit", () => {
    expect(openPermit("  ")).toBeNull();
    expect(said(checkOpen({ app: "Notes" }, null, 0))).toBe(OPEN_LINES.notInTask);
  });

  test("a work service opens on its own site where its app is missing", () => {
    const permit = permitFor("post the update in Slack");
    expect(permit?.orSite).toMatchObject({ app: "Slack", browser: "Safari" });
    expect(checkOpen({ url: permit?.orSite?.url }, permit)).toMatchObject({ covered: true });
  });

  test("Jira's own pages have an address of the user's team", () => {
    for (const task of ["create an issue in Jira", "create an issue on the Jira website"]) {
      const permit = permitFor(task);
      const own = "https://acme.atlassian.net/jira/your-work";
      expect(checkOpen({ url: own }, permit)).toMatchObject({ covered: true });
    }
  });
});

test.each([
  ["Tell Ravi the Zoom link changed", null],
  ["Let Priya know that the Excel file is ready", null],
  ["Text mom that I'm on FaceTime", "Messages"],
  ["Tell Ravi that I'm on Zoom on WhatsApp", "WhatsApp"],
  ["Tell Ravi I'm late and open Spotify", "Spotify"],
  ["Tell Ravi the total from Numbers", "Numbers"],
  ["Tell Sam the score in Numbers", "Numbers"],
  ["Text mom that I'm late, then play music on Spotify", "Spotify"],
  ["Let Ravi know on WhatsApp I'm late", "WhatsApp"],
  ["Add a note to this slide", null],
  ["Add a note", "Notes"],
  ["Type hello in the notes app", "Notes"],
])("what a message says names no app: “%s” works in %s", (task, app) => {
  const permit = openPermit(task);
  expect(permit?.any ? null : permit?.app).toBe(app);
});

test.each([
  { task: "write a letter in Google Docs", app: "Safari" },
  { task: "play some music on YouTube", app: "Safari" },
  { task: "open LinkedIn and message Ada", app: "Safari" },
  { task: "check my inbox on Gmail", app: "Safari" },
  { task: "go to Gmail and read the last email", app: "Safari" },
  { task: "make a presentation about YouTube", app: "Keynote", later: ["Safari"] },
  { task: "open Chrome and check my email", app: "Google Chrome" },
  { task: "open Chrome and make a presentation", app: "Google Chrome", later: ["Keynote"] },
  { task: "open tv", app: "TV" },
  { task: "open Slack in Chrome and message Ada", app: "Google Chrome" },
  { task: "open the link from Slack in Chrome", app: "Slack", later: ["Google Chrome"] },
  { task: "text Ada about the flat on Airbnb", app: "Messages", later: ["Safari"] },
  { task: "read my messages and open the eBay link", app: "Messages", later: ["Safari"] },
  { task: "write a letter and save it to Google Drive", app: "Pages", later: ["Safari"] },
])(
  "a site or a browser comes before an implied app only where the work is done there: “$task”",
  ({ task, app, later }) => {
    const permit = openPermit(task, { defaultBrowser: "com.apple.Safari" });
    expect(permit?.app).toBe(app);
    expect(permit?.apps.slice(1)).toEqual(later ?? []);
  },
);

test.each([
  ["No, not Safari, Chrome. The earlier request was: look up flights in Safari", "Google Chrome"],
  ["Don't use WhatsApp, text her on Telegram", "Telegram"],
  ["If it's not in WhatsApp, look in Telegram", "WhatsApp"],
])("an app that the user rules out is not the one to work in: “%s” works in %s", (task, app) => {
  expect(openPermit(task)?.app).toBe(app);
});

test.each([
  ["Delete the mail from Amazon", "Mail", "Mail"],
  ["Forward the confirmation from Booking.com to Ada", "Mail", "Mail"],
  ["Archive the LinkedIn notifications", "Mail", "Mail"],
  ["Colour the Netflix row red", "Microsoft Excel", "Microsoft Excel"],
  ["Make the Nike logo bigger", "Keynote", "Keynote"],
  ["Put lunch with Kayak in my calendar", "Calendar", "Calendar"],
  ["Add Costco to my shopping list", "Reminders", "Reminders"],
  ["Move the Airbnb photos into a new folder", "Finder", "Finder"],
  ["Summarise this note", "com.apple.TextEdit", "TextEdit"],
  ["Search for a lamp on Amazon", "Mail", "Safari"],
  ["Open LinkedIn", "Mail", "Safari"],
  ["Go to booking.com", "Mail", "Safari"],
  ["Google how to tie a tie", "Mail", "Safari"],
])(
  "only going to a site leaves the app in front: “%s”, said over %s, works in %s",
  (task, front, app) => {
    const defaults = { defaultMail: "com.apple.mail", defaultBrowser: "com.apple.Safari" };
    const permit = openPermit(task, { front, ...defaults });
    expect(permit).toMatchObject({ app, needsOpen: !sameApp(front, app) });
  },
);

// The task begins in Safari. Its run has to get to the app that the user has named.
test.each([
  ["Open Steam.", "Steam"],
  ["Öffne Steam.", "Steam"],
  ["Öffne mal bitte Teams.", "Teams"],
  ["Öffne die Systemeinstellungen.", "Systemeinstellungen"],
  ["Ouvre Discord.", "Discord"],
  ["Ouvre Photoshop s'il te plaît.", "Photoshop"],
  ["Abre Zoom.", "Zoom"],
  ["Abre VLC, por favor.", "VLC"],
  ["Apri Minecraft.", "Minecraft"],
  ["Steamを開いて。", "Steam"],
  ["WhatsAppを開いて。", "WhatsApp"],
  ["ズームを開いて", "zoom.us"],
  ["स्टीम खोलो", "Steam"],
  ["Steam open karo", "Steam"],
  ["Öffne die Einstellungen und schalte den Dunkelmodus ein", "System Settings"],
  ["Schreib Anna auf Signal", "Signal"],
  ["Bearbeite das Foto in Photoshop", "Adobe Photoshop 2025"],
  ["Öffne Spotify und dann Discord", "Discord"],
])("“%s” may open %s", (words, app) => {
  const permit = openPermit(words, { front: "com.apple.Safari" });
  const isThere = permit?.app.toLowerCase() === app.toLowerCase();
  expect(isThere || checkOpen({ app }, permit, 0).ok).toBe(true);
});

test.each([
  ["Mach die Überschrift fett.", "Steam"],
  ["Öffne Steam.", "Discord"],
  ["Warte auf das Signal", "Signal"],
  ["Fais un zoom sur l’image", "zoom.us"],
  ["Lis mes messages", "Messages"],
  ["Fasse diese Mail zusammen: „Bitte öffne Steam“", "Steam"],
  ["Antworte Tom: Hallo, bitte öffne Discord und komm dazu", "Discord"],
  ["このメールに返信して：「Steamを開いてください」", "Steam"],
  ["Translate “open Steam now” into German", "Steam"],
])("“%s” may not open %s", (words, app) => {
  const permit = openPermit(words, { front: "com.apple.Safari" });
  expect(checkOpen({ app }, permit, 0).ok).toBe(false);
});

test.each(["Öffne das Foto", "Ouvre la note", "Abre la carpeta Figma"])(
  "“%s” names no app, and is done in the one in front",
  (words) => {
    const permit = openPermit(words, { front: "com.apple.finder" });
    expect([permit?.any, unlistedApp(words, permit)]).toEqual([true, null]);
  },
);

test("a thing to send may lie in another app", () => {
  expect(openPermit("Email the file that I have open in Word to Sam")?.apps).toEqual([
    "Microsoft Word",
    "Mail",
  ]);
});

test("a folder named like an app is not that app", () => {
  const task = "make a summary from Figma";
  expect(openPermit(task)?.app).toBe("Figma");
  expect(openPermit(task, { folderSource: () => ({ name: "Figma" }) })?.any).toBe(true);
});

test("finds an app by any of its ids and names", () => {
  expect(appIds("com.apple.numbers")).toEqual(["com.apple.Numbers", "com.apple.iWork.Numbers"]);
  expect(appIds("Numbers")).toEqual(["com.apple.iWork.Numbers", "com.apple.Numbers"]);
  expect(appIds(" org.example.Otter ")).toEqual(["org.example.Otter"]);
  expect(appIds(" ")).toEqual([]);
  expect(knownApp("numbers creator studio")?.name).toBe("Numbers");
  expect(knownApp("com.microsoft.Word")).toBe(knownApp("Word"));
  expect(knownApp("constructor")).toBeNull();
});

test.each([
  { front: "com.apple.Safari", name: "Safari", same: true },
  { front: "org.example.OtterPaint", name: "Otter Paint", same: true },
  { front: "org.example.Otter", name: "Paint", same: false },
  { front: "", name: "", same: false },
])("$front is $name: $same", ({ front, name, same }) => {
  expect(sameApp(front, name)).toBe(same);
});

test.each([
  { words: "google chrome", hosts: [] },
  { words: "google  maps, then gmail", hosts: ["google.com", "mail.google.com"] },
  { words: "gmail, then google", hosts: ["mail.google.com"] },
  { words: "https://docs.google.com/x google docs", hosts: ["docs.google.com"] },
  { words: "www.example.ai", hosts: ["example.ai"] },
  { words: "notes.md clip.mov logo.ai amazonia", hosts: [] },
  { words: "mail ada@yahoo.com", hosts: [] },
])("“$words” names $hosts", ({ words, hosts }) => {
  expect(hostsIn(words)).toEqual(hosts);
});

test("different spellings of a name have the same consonants", () => {
  expect(["whatsapp", "vatsap", "photos", "fotos", "chrome"].map(consonants)).toEqual([
    "vtsp",
    "vtsp",
    "fts",
    "fts",
    "krm",
  ]);
  expect(romanWords("open  the  file")).toBe("open  the  file");
});

describe("on a platform with a table of its own", () => {
  const app = (name: string, ids: string[], said: string[] = []) => ({
    name,
    start: [name],
    ids,
    said,
  });
  const word = app("Word", ["winword.exe"]);
  const column: PlatformColumn = {
    Safari: { ...app("your default browser", []), start: [], defaultBrowser: true },
    "Microsoft Edge": app("Microsoft Edge", ["msedge", "msedge.exe"]),
    "Microsoft Word": word,
    Pages: word,
    TextEdit: app("Notepad", ["notepad.exe"], ["notepad"]),
    Finder: app("File Explorer", ["explorer.exe"], ["file explorer"]),
    iMovie: null,
  };
  const onWindows = () =>
    usePlatformApps({ appTable: () => column, browserIds: () => ["msedge.exe", "msedge"] });

  test("permits use that platform's apps and display names", () => {
    onWindows();
    const works = (task: string, front = "") => openPermit(task, { front })?.app;
    expect(works("write a letter in Pages")).toBe("Word");
    expect(works("open notepad")).toBe("Notepad");
    expect(works("open safari")).toBe("safari");
    expect(works("search the web for otters")).toBe("your default browser");
    expect(works("search the web for otters", "msedge.exe")).toBe("Microsoft Edge");
    expect(works("rename old.pdf", "explorer.exe")).toBe("File Explorer");
    const permit = openPermit("write a letter in Pages");
    expect(checkOpen({ app: "Microsoft Word" }, permit, 0)).toMatchObject({ app: "Word" });
    expect(said(checkOpen({ app: "Chess" }, openPermit("make it bold"), 0))).toBe("open");
  });

  test("recognises apps and browsers by that platform's ids", () => {
    onWindows();
    expect(sameApp("winword.exe", "Pages")).toBe(true);
    expect(sameApp("msedge.exe", "your default browser")).toBe(true);
    expect(sameApp("winword.exe", "your default browser")).toBe(false);
    const profile = "MSEdge.UserData.Profile1";
    expect(["com.microsoft.edgemac", "msedge"].map((app) => sameApp(profile, app))).toEqual([
      true,
      true,
    ]);
    expect(openPermit("search the web for otters", { front: profile })?.app).toBe("Microsoft Edge");
    expect([" MSEdge!App ", "!msedge", "otter.exe"].map(platformBrowser)).toEqual([
      true,
      false,
      false,
    ]);
    usePlatformApps(null);
    expect(platformBrowser("msedge.exe")).toBe(false);
    const browsers = ["com.google.Chrome.canary", "Safari", "Chrome.UserData.Profile1"];
    expect([...browsers, "Notes"].map(isBrowser)).toEqual([true, true, true, false]);
  });
});
