/**
 * NAME     notch-helper: stands in for Moxel's small surface at the top of a Mac's screen
 * PURPOSE  Draws its state on the simulated desktop, and reports what the user does with it.
 * SCOPE    Reads command lines and prints event lines. Exits on "quit".
 */
import type { RemoteEvent } from "#dev/desktop/connect.ts";
import { readLines } from "#dev/desktop/protocol.ts";
import { button, column, field, row, text, type Node } from "#dev/desktop/scene.ts";
import { begin, print, suffer } from "./helper.ts";

const phases = ["idle", "hovering", "expanded", "listening", "thinking", "speaking"] as const;
/**
 * A phase with an empty text gets the narrower surface in draw, 190 wide instead of 230.
 */
const said = {
  idle: "",
  hovering: "Ask Moxel",
  expanded: "",
  listening: "Listening",
  thinking: "Thinking",
  speaking: "Speaking",
} as const;
const skins: Record<string, string> = {
  turquoise: "#3DDFCF",
  coral: "#FF7A63",
  yellow: "#FCD13C",
  purple: "#6E52A6",
  white: "#F5F5F2",
};
/**
 * Counted in characters of one command line. A longer line is dropped before it is parsed.
 */
const MOST_LINE = 262_144;
const CARD_MS = 12_000;
/**
 * An empty list of microphone users as JSON, in the form that tellMicUsers compares.
 */
const NOBODY = "[]";

interface Card {
  text: string;
  actions: { id: string; label: string }[];
}

/**
 * Holds the whole state in local variables. Commands from stdin change it and mostly end in a new
 * drawing, while events from the desktop are turned into printed lines. It runs until a quit, the
 * end of stdin or the loss of the desktop.
 */
export async function notchHelper(): Promise<void> {
  const { desk, refusal } = await begin("notch-helper");
  const tell = (event: string, more: object = {}) =>
    print(`${JSON.stringify({ event, ...more })}\n`);
  let phase: (typeof phases)[number] = "idle";
  /** Whether the typing box was opened during a recording, which goes on once the box is closed. */
  let isOverListening = false;
  let skin = "turquoise";
  let draft = "";
  /** The next drawing puts the caret at the end of the typing box. */
  let takesCaret = false;
  let pills: { id: string; label: string }[] = [];
  let card: Card | null = null;
  let cardTimer: NodeJS.Timeout | undefined;
  let isShown = false;
  let isReady = false;
  let micWatched = false;
  let micSeen = NOBODY;

  // Builds the entire surface anew from the current state, so a caller changes the state first and
  // then draws. Sending null takes the surface away.
  function draw(): Promise<void> {
    if (!isShown) return desk.call("showNotch", process.pid, null);
    const open = phase === "expanded";
    const rows: Node[] = [status()];
    const offers = open && pills.length > 0;
    if (offers) rows.push(pillRow());
    if (open) rows.push(ask());
    if (card) rows.push(...cardRows(card));
    // Cleared only after ask() has read it, so that a later redraw doesn't pull the caret back.
    takesCaret = false;
    // Each part adds its share to the bar's 32: expanded, with pills and a card, it is 32 + 52 +
    // 38 + 84 = 206.
    const height = 32 + (open ? 52 : 0) + (offers ? 38 : 0) + (card ? 84 : 0);
    const width = open || card ? 420 : said[phase] ? 230 : 190;
    return desk.call("showNotch", process.pid, {
      width,
      height,
      content: column({ pad: [0, 14], gap: 8 }, ...rows),
    });
  }
  // A skin name that isn't in the table is drawn in turquoise.
  const status = () =>
    row(
      { height: 32, pack: "apart" },
      { is: "drawing", name: "Moxel", width: 22, height: 20, svg: head(skins[skin] ?? "#3DDFCF") },
      text(said[phase], { type: "hint", ink: "#F7F6F3" }),
    );
  // The "pill:" before the id tells pressed which kind of button it was.
  const pillRow = () =>
    row(
      { gap: 8, height: 30 },
      ...pills.map(({ id, label }) => button(label, { id: `pill:${id}` })),
    );
  const ask = () =>
    row(
      { gap: 8, height: 36 },
      field("Ask Moxel", draft, {
        id: "notch-draft",
        grow: 1,
        hint: "Ask me about anything",
        focused: takesCaret,
      }),
      button("Speak", { id: "speak" }),
      button("Settings", { id: "settings", look: "quiet" }),
    );
  const cardRows = ({ text: words, actions }: Card): Node[] => [
    text(words, { ink: "#F7F6F3" }),
    row(
      { gap: 8 },
      ...actions.map((action) => button(action.label, { id: `card:${action.id}` })),
      button("Dismiss", { id: "dismiss", look: "quiet" }),
    ),
  ];
  // Stops the timer first, so a card that the user has answered isn't reported as dismissed later.
  function dropCard(event: string, more: object = {}): void {
    clearTimeout(cardTimer);
    card = null;
    void draw();
    void tell(event, more);
  }

  async function tellMicUsers(): Promise<void> {
    const { micUsers } = await desk.call("facts");
    const users = micUsers.map(({ app, name, pid }) => ({ bundle: app, name, pid, legacy: false }));
    const now = JSON.stringify(users);
    // Tested after the wait for the facts, so a watch that was switched off meanwhile stays
    // silent. An unchanged list isn't reported twice.
    if (!micWatched || now === micSeen) return;
    micSeen = now;
    await tell("micUse", { text: now });
  }

  desk.on((event: RemoteEvent) => {
    if (event.is === "fault" && event.helper === "notch-helper") void suffer(event.fault);
    if (event.is === "facts") void tellMicUsers();
    if (event.is !== "notch") return;
    if (event.what === "enter") void tell("hoverEnter");
    if (event.what === "leave") void tell("hoverLeave");
    if (event.what === "press") pressed(event.id);
    if (event.what === "away" && phase === "expanded") {
      // A click elsewhere closes the typing box and returns to the recording if the box was opened
      // over one.
      phase = isOverListening ? "listening" : "idle";
      void draw();
    }
    if (event.what === "dropped") void tell("fileDrop", { text: event.text });
    // Text equal to the draft is not reported, so a draft that the app has set itself isn't echoed
    // back.
    if (event.what === "typed" && event.text !== draft) {
      draft = event.text.slice(0, 500);
      void tell("draftChanged", { text: draft });
    }
    // A draft of blanks alone isn't sent. The words are copied before the draft is emptied for the
    // redraw.
    if (event.what === "sent" && draft.trim()) {
      const words = draft.trim().slice(0, 2000);
      draft = "";
      void draw();
      void tell("composeSubmit", { text: words });
    }
  });
  function pressed(id: string): void {
    // "pill:today" splits into the kind "pill" and the id "today". An id without a colon is its
    // own kind, and an unknown kind counts as a plain click.
    const [kind, which = ""] = id.split(":");
    if (kind === "notch-draft") void tell("caret");
    else if (kind === "speak") void tell("composeSubmit", { text: "__mic_toggle__" });
    else if (kind === "settings") void tell("quickAction", { id: "settings" });
    else if (kind === "pill") void tell("quickAction", { id: which });
    else if (kind === "card") dropCard("cardAction", { id: which });
    else if (kind === "dismiss") dropCard("cardDismiss");
    else void tell("click");
  }

  readLines(process.stdin, (line) => {
    if (line.length > MOST_LINE || !line.startsWith("{")) return;
    const command = JSON.parse(line);
    switch (command.cmd) {
      case "show":
      case "hide":
        isShown = command.cmd === "show";
        void draw().then(() => {
          // A hide may have come while the drawing was under way, so isShown is checked again.
          // Ready is told once at most, and not at all after a refusal.
          if (!isShown || isReady || refusal) return;
          isReady = true;
          void tell("ready");
        });
        return;
      case "setActivity":
        // This line and the next compare with the old phase, so they must stay ahead of its
        // change.
        takesCaret = command.phase === "expanded" && phase !== "expanded";
        // Left alone while the box is already open, so a repeated "expanded" doesn't forget the
        // recording. From listening to expanded it becomes true.
        if (phase !== "expanded") isOverListening = phase === "listening";
        // An unknown phase leaves the current one in place.
        phase = phases.find((one) => one === command.phase) ?? phase;
        if (!takesCaret) break;
        // The caret is reported once the box is drawn. The return then avoids a second drawing at
        // the end.
        void draw().then(() => tell("caret"));
        return;
      case "draft":
        draft = String(command.text).slice(0, 500);
        takesCaret = phase === "expanded";
        break;
      case "pills":
        // Shows the first two pills and ignores the rest.
        pills = command.pills.slice(0, 2);
        break;
      case "skin":
        skin = String(command.skin);
        break;
      case "card":
        card = command.card;
        // The timer of an earlier card would otherwise dismiss this one too soon.
        clearTimeout(cardTimer);
        // A timeout of 0 sets no timer, and a missing one means 12 seconds.
        if (command.card.timeoutMs !== 0)
          cardTimer = setTimeout(() => dropCard("cardDismiss"), command.card.timeoutMs ?? CARD_MS);
        break;
      case "cardClear":
        card = null;
        break;
      case "micWatch":
        micWatched = command.token === "on";
        // Starting from the empty list, a microphone already in use is reported as soon as the
        // watch begins.
        micSeen = NOBODY; // only a change is reported
        void tellMicUsers();
        return;
      case "quit":
        // Exits even if the desktop fails to take the surface away.
        void desk.call("showNotch", process.pid, null).finally(() => process.exit(0));
        return;
      default:
        return;
    }
    void draw();
  });
  process.stdin.once("end", () => process.exit(0));
  if (refusal) console.error(refusal);
  // Keeps the function waiting while the desktop is there; the work happens in the handlers above.
  await desk.gone;
  process.exit(0);
}

/** Draws Moxel's head at the size that fits the notch. */
function head(colour: string): string {
  // The shapes leave a margin of 1 inside the 22 by 20 box that status gives the drawing.
  return `<rect x="1" y="1" width="20" height="18" rx="6" fill="${colour}"/><rect x="4" y="4" width="14" height="11.500" rx="4" fill="#182726"/><rect x="7" y="8.500" width="3" height="3.500" rx="1.200" fill="#F4F6F6"/><rect x="12" y="8.500" width="3" height="3.500" rx="1.200" fill="#F4F6F6"/>`;
}
