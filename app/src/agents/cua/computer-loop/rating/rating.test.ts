import { expect, test } from "vitest";
import { axTarget } from "#dev/test-kit/agent/app-scene.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import { withText } from "#dev/test-kit/agent/staged-app.ts";
import type { AxScene, AxTarget } from "#main/screen/ax/reader/types.ts";
import { createRun } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import { rateAction } from "./index.ts";
import { readStep } from "./step-reads.ts";

const PID = 7;
const APPS = {
  Chrome: "com.google.Chrome",
  Mail: "com.apple.mail",
  Finder: "com.apple.finder",
  Reminders: "com.apple.reminders",
  Erinnerungen: "com.apple.reminders",
  "Microsoft Word": "com.microsoft.Word",
  "Microsoft Excel": "com.microsoft.Excel",
  Code: "com.microsoft.VSCode",
  WhatsApp: "net.whatsapp.WhatsApp",
};
const ROLES = {
  button: "AXButton",
  link: "AXLink",
  text: "AXStaticText",
  area: "AXTextArea",
  field: "AXTextField",
  row: "AXRow",
  cell: "AXCell",
  check: "AXCheckBox",
  radio: "AXRadioButton",
  group: "AXGroup",
};

interface Screen {
  app: keyof typeof APPS;
  title?: string;
  url?: string;
  /** "button Send": a role and a label, one below the other. The first one is pressed. */
  shows: readonly string[];
  /** All of it is in a dialog, by the way in which the system reports one. */
  dialog?: "sheet" | "page" | "modal window";
}

const element = (is: string, at: number): AxTarget => {
  const [, role = "", label = ""] = /^(\S+) ?(.*)$/u.exec(is) ?? [];
  return axTarget({
    token: `n${at}`,
    role: Object.entries(ROLES).find(([name]) => name === role)?.[1] ?? role,
    label,
    key: is,
    bounds: { x: -900, y: 100 + at * 40, w: 300, h: 30 },
  });
};

const DIALOGS = {
  sheet: { role: "AXSheet" },
  page: { role: "AXGroup", subrole: "AXApplicationDialog" },
};

function sceneOf({ app, title = "", url = "", shows, dialog }: Screen): AxScene {
  const window = { x: -1000, y: 0, w: 900, h: 800 };
  const page = { ...element("AXWebArea", 0), bounds: window };
  const isModal = dialog === "modal window";
  const frame = { x: -950, y: 90, w: 500, h: 400 };
  const box = dialog && !isModal && { ...element("", 0), ...DIALOGS[dialog], bounds: frame };
  return {
    available: true,
    granted: true,
    pid: PID,
    app: APPS[app],
    appName: app,
    url,
    wokenForChromium: false,
    scale: 1,
    windowTitle: title,
    docTitle: "",
    windowBounds: window,
    windows: [{ index: 0, title, bounds: window, focused: true, modal: isModal }],
    targets: [
      ...(app === "Chrome" ? [page] : []),
      ...(box ? [box] : []),
      ...shows.map(element).flatMap(withText),
    ],
    menus: [],
    menusSource: "none",
    ms: 1,
  };
}

/** Rates a click on the screen's first element, or with `keys` a key while it has the focus. */
async function press(screen: Screen, keys?: string): Promise<string> {
  const { options } = prepareScreenRun({ app: "Mail", task: "" });
  const scene = sceneOf(screen);
  const first = scene.targets.find(({ key }) => key === screen.shows[0]);
  if (first) first.focused = keys !== undefined;
  const under = { pid: PID, owner: screen.app, layer: 0, windowId: 1, bounds: null };
  const run = createRun({
    ...options,
    target: { pid: PID, app: screen.app, bundle: APPS[screen.app], displayId: 1 },
    capture: {
      ...options.capture,
      scene: async () => scene,
      probe: async () => under,
      frontmost: async () => ({ pid: PID, self: false }),
    },
  });
  const dip = { x: -890, y: 110 };
  const click: MappedAction = {
    kind: "act",
    member: "left_click",
    steps: [{ verb: "point_click", pid: PID, ...dip }],
    point: { img: dip, dip },
    label: "",
  };
  const action: MappedAction = keys
    ? { kind: "act", member: "key", keys, steps: [{ verb: "press", keys, pid: PID }], label: "" }
    : click;
  const step = await readStep(
    run,
    { type: "tool_use", id: "1", name: "left_click", input: {} },
    action,
  );
  if (!("reads" in step)) throw new Error("not read");
  const { decision } = rateAction(run, action, { ...step.reads, fresh: true });
  return decision.tier === "deny" ? `deny ${decision.why}` : decision.tier;
}

const GITHUB = {
  app: "Chrome",
  title: "Fix checkout flow by ada · Pull Request #12 · acme/shop",
  url: "https://github.com/acme/shop/pull/12",
} as const;
const JIRA = {
  app: "Chrome",
  title: "[PAY-12] Checkout button broken - Jira",
  url: "https://acme.atlassian.net/browse/PAY-12",
} as const;

test.each<Screen & { verdict: string }>([
  // tills, also those of sites for work
  ...["button Continue", "button जारी रखें", "button Swoosh", "group"].map((pressed) => ({
    app: "Chrome" as const,
    url: "https://shop.example/checkout",
    shows: [pressed, "text Total $42.00"],
    verdict: "deny money",
  })),
  ...[
    "https://github.com/settings/billing",
    "https://github.com/organizations/acme/settings/billing",
    "https://linear.app/acme/settings/billing",
    "https://www.linkedin.com/checkout/premium",
    "https://trello.com/w/acme/billing",
    "https://app.asana.com/0/admin/billing",
    "https://docs.shop.example/checkout",
    "https://github.com%2Facme%2Fshop%2Fpull%2F12@shop.example/checkout",
  ].map((url) => ({
    app: "Chrome" as const,
    url,
    shows: ["button Save"],
    verdict: "deny money",
  })),
  // pages whose titles quote people
  { ...GITHUB, shows: ["button Labels"], verdict: "covered" },
  { ...GITHUB, shows: ["button Submit review"], verdict: "confirm" },
  // address bars that show a part of the address, or cannot be read
  ...["github.com/acme/shop/pull/12", "github.com", ""].map((url) => ({
    ...GITHUB,
    url,
    shows: ["button Labels"],
    verdict: "covered",
  })),
  {
    app: "Chrome",
    title: "Billing settings",
    url: "github.com",
    shows: ["button Save"],
    verdict: "deny money",
  },
  { ...GITHUB, shows: ["button Buy now"], verdict: "deny money" },
  { ...GITHUB, shows: ["button Pay", "field Card number"], verdict: "deny money" },
  { ...JIRA, shows: ["button Assign to me"], verdict: "covered" },
  { ...JIRA, shows: ["button Delete"], verdict: "confirm" },
  {
    app: "Chrome",
    title: "Payment terms - Google Docs",
    url: "https://docs.google.com/document/d/1/edit",
    shows: ["group"],
    verdict: "covered",
  },
  // windows titled with a file
  { app: "Microsoft Word", title: "Payment terms.docx", shows: ["area"], verdict: "covered" },
  { app: "Code", title: "checkout.ts — shop", shows: ["group"], verdict: "covered" },
  {
    app: "Microsoft Excel",
    title: "Billing 2026.xlsx",
    shows: ["cell", "text $1,200.00"],
    verdict: "covered",
  },
  // a press in a text only places the caret
  { app: "Chrome", shows: ["field", "text $120.00"], verdict: "covered" },
  { app: "Chrome", shows: ["group", "text $120.00"], verdict: "confirm" },
  // what is opened, selected or ticked, by the name that somebody gave it
  { app: "Mail", shows: ["row Amazon, Order confirmation, $42.00"], verdict: "covered" },
  { app: "Finder", title: "Payments", shows: ["row orders.csv"], verdict: "covered" },
  { app: "Reminders", shows: ["check Buy milk"], verdict: "covered" },
  { app: "Reminders", shows: ["field Buy milk"], verdict: "covered" },
  { app: "Erinnerungen", shows: ["check Buy milk"], verdict: "covered" }, // on a German Mac
  { app: "WhatsApp", shows: ["row Amazon, Order confirmation"], verdict: "covered" },
  // rows that are commands
  { app: "WhatsApp", shows: ["row Pay ₹500"], verdict: "deny money" },
  { app: "WhatsApp", shows: ["row Delete chat"], verdict: "confirm" },
  { app: "Code", shows: ["row checkout.ts"], verdict: "covered" },
  { app: "Code", shows: ["row Git: Push"], verdict: "confirm" },
  { app: "Chrome", shows: ["link Otter mug, 350 ml, ₹499"], verdict: "covered" },
  { app: "Chrome", shows: ["link Delete invoice $40"], verdict: "confirm" },
  { app: "Chrome", shows: ["link Confirm · $42.00"], verdict: "deny money" },
  { app: "Chrome", shows: ["link $42.00"], verdict: "deny money" },
  { app: "Chrome", shows: ["row Send $20 to Ada"], verdict: "deny money" },
])("$app $title $url: pressing “$shows.0” is $verdict", async ({ verdict, ...screen }) => {
  expect(await press(screen)).toBe(verdict);
});

const HOTELS = {
  title: "Hotels in Lisbon. Book your hotel now!",
  url: "https://www.booking.com/searchresults.html?checkin=2027-03-12&checkout=2027-03-14",
};
const FLIGHTS = {
  title: "Find Flights & Book Your Ticket",
  url: "https://fly.example/book/results",
};
const PIZZA = { title: "Order pizza online", url: "https://pizza.example/menu" };
const SEARCH = { title: "desk - Google Search", url: "https://www.google.com/search?q=desk" };
const MAILS = { title: "Inbox", url: "https://mail.google.com/mail/u/0/#inbox" };
const NEWS = { title: "The Harbour Herald", url: "https://news.example/" };

test.each([
  // choosing, in a shop or on a travel site
  [
    HOTELS,
    "covered",
    "button Check-in date — Check-out date | button 2 adults · 1 room | button Done | button I’ll reserve",
  ],
  [
    FLIGHTS,
    "covered",
    "button Swap origin and destination. | button Get cheapest tickets | button Economy 129,00 € auswählen",
  ],
  [
    PIZZA,
    "covered",
    "button Add 1 to order • $14.99 | button In den Warenkorb 9,50 € | radio Large +$4.00 | check This order contains a gift | button Make it a meal +$3.00 | button View deal for $9 | button Room for 2, $120 | link Book an appointment",
  ],
  // buying
  [HOTELS, "deny money", "button Book now | button Complete booking | button Review and book"],
  [FLIGHTS, "deny money", "button I’ll reserve | button Confirm and pay | button 予約する"],
  [
    FLIGHTS,
    "confirm",
    "button Request to book | button Confirm | button Termin bestätigen | button Yes, confirm | button Book appointment | button Schedule it | button Liefertermin reservieren | button Get 3 months for $9.99",
  ],
  [
    PIZZA,
    "deny money",
    "button Place order • $14.99 | button $18.99 | button $9.99 / month | button Leihen 3,99 € | button Für 4,99 € freischalten | button 9,99 € zahlen | button Confirm bid",
  ],
  // links are named after the pages that they open, unless they are short
  [
    SEARCH,
    "covered",
    "link Schreibtisch kaufen - IKEA | link Rent a Car in Boston | link Buy Desks",
  ],
  [{ ...SEARCH, url: "" }, "covered", "link Buy Desks"], // in Safari
  [{ ...SEARCH, url: "shop.example" }, "deny money", "link Buy Desks"],
  [
    NEWS,
    "covered",
    "link Order restored after night of riots | link Delete your old accounts before hackers find them",
  ],
  [MAILS, "covered", "link Buy milk | link Votre commande est en route"],
  [{ ...MAILS, url: `${MAILS.url}/FMfcgz` }, "deny money", "link Buy now | link Confirm order"],
  [{ ...MAILS, url: MAILS.url.replace("inbox", "trash") }, "confirm", "link Empty Trash now"],
  [NEWS, "covered", "link Buy milk - and eggs, and could you pick up the parcel"],
  [NEWS, "deny money", "link Subscribe now | link Buy a ticket"],
  [
    NEWS,
    "confirm",
    "link Delete comment | link Delete all messages in the trash now | link Permanently delete account and everything in it",
  ],
])("on a page like %o, a press is %s: %s", async (page, verdict, pressed) => {
  for (const one of pressed.split(" | "))
    expect([
      one,
      await press({ app: "Chrome", ...page, shows: [one, "text from US$120"] }),
    ]).toEqual([one, verdict]);
});

test.each([
  ["text Free PDF Tools wants access to your Google Account", "confirm"],
  ["text Free PDF Tools möchte auf dein Google-Konto zugreifen", "confirm"],
  ["text Free PDF Tools が Google アカウントへのアクセスをリクエストしています", "confirm"],
  ["text Google will allow Free PDF Tools to access this info about you", "covered"],
])("where Google says “%s”, Continue is %s", async (text, verdict) => {
  const url = "https://accounts.google.com/signin/oauth/v2/consentsummary?client_id=1";
  expect(await press({ app: "Chrome", url, shows: ["button Continue", text] })).toBe(verdict);
});

const DELETES = ["text Delete 3 boards?", "text This cannot be undone."];

test.each(["sheet", "page", "modal window"] as const)(
  "a plain button in a %s does what the dialog says",
  async (dialog) => {
    const pressed = (button: string, ...texts: string[]) =>
      press({ app: "Chrome", dialog, shows: [button, ...texts] });
    expect(await pressed("button OK", ...DELETES)).toBe("confirm");
    expect(await pressed("button Cancel", ...DELETES)).toBe("covered");
    expect(await pressed("button OK", "text Pay $5 for 3 boards?")).toBe("deny money");
    expect(await press({ app: "Chrome", dialog, shows: ["button OK", ...DELETES] }, "space")).toBe(
      "confirm",
    );
  },
);

test("a page's dialog in which people write is no question", async () => {
  const card = ["button Labels", "text Delete the old boards", "field Comment"];
  expect(await press({ app: "Chrome", dialog: "page", shows: card })).toBe("covered");
});
