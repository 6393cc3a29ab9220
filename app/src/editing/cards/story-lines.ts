/**
 * NAME     story-lines: what is said while clips are sorted and a film is made
 */
import { counted } from "#page/lib/video-lane/text.ts";
import { cleanName } from "./text.ts";

type Name = string | null | undefined;
/**
 * Event names may run to 80 characters and film names to 60. Both get their quotes here, so the
 * lines below must not add their own.
 */
const event = (name: Name) => `“${cleanName(name, 80)}”`;
const story = (name: Name) => `“${cleanName(name, 60)}”`;
/**
 * Falls back to "results", so a line with a folder in it still reads well without a name.
 */
const folderOf = (name: Name) => cleanName(name, 40) || "results";
/**
 * Has no fallback, so the lines for other editors need a label from their caller.
 */
const labelOf = (name: Name) => cleanName(name, 30);

/**
 * Each entry is either a finished sentence or a function that fills in names and counts. Names go
 * through the helpers above or cleanName, which keeps them to one short printable line. Entries
 * ending in Ask put a question to be answered by voice, while those ending in Notice point to the
 * screen instead.
 */
export const STORY_LINES = {
  reading: (clips: number) =>
    `Reading your ${counted(clips, "clip")} on your Mac. It's free and nothing leaves your Mac; say “stop” to stop.`,
  readingTyped: "Reading your clips on your Mac. You'll see how far it has got on screen.",
  readParked: "Stopped reading. What I read is kept; ask me to carry on any time.",
  carryOnRead: (clips: number) => `I was reading your ${counted(clips, "clip")}. Carry on?`,
  organiseAsk: (name: Name) =>
    `Your clips are sorted. Shall I add them to Final Cut Pro as ${event(name)}?`,
  organiseNotice: (name: Name) =>
    `Your clips are sorted. Tap Add to bring ${event(name)} into Final Cut Pro.`,
  // Without a library the place is dropped, and the sentence ends after the event's name.
  organised(name: Name, library?: Name) {
    const place = cleanName(library, 40);
    return `Your clips are in Final Cut Pro, sorted: ${event(name)}${place ? ` in ${place}` : ""}.`;
  },
  organiseLater: (folder?: Name) =>
    `Okay. The sorted event is in the ${folderOf(folder)} folder; in Final Cut Pro, choose File, then Import, then XML.`,
  // The two entries ending in In are for editors other than Final Cut Pro and take the editor's
  // label as their second argument.
  organisedIn: (name: Name, label: Name) =>
    `Your clips are in ${labelOf(label)}, sorted into bins: ${event(name)}.`,
  organiseLaterIn: (folder: Name, label: Name) =>
    `Okay. The sorted clips are in the ${folderOf(folder)} folder; in ${labelOf(label)}, choose File, then Import.`,
  organiseFailed: "I couldn't sort those clips.",
  filmLater: "I've sorted your clips; making the film itself comes in the next update.",
  // The time comes as finished words, such as "about 3 min", and is put after "in". Without it the
  // second sentence is left out.
  earlyAsk: (name: Name, when?: string) =>
    `While I make the film: shall I add your sorted clips to Final Cut Pro now, as ${event(name)}?${when ? ` The film follows in ${when}.` : ""}`,
  earlyNotice: (name: Name) =>
    `Your sorted clips are ready. Tap Add to bring ${event(name)} into Final Cut Pro now.`,
  earlyAdded: (name: Name) =>
    `Your sorted clips are in Final Cut Pro as ${event(name)}. The film will go into the same event.`,
  earlyLater: "Okay. The sorted clips come with the film.",
  earlyFailed: "I couldn't add the sorted clips now; they come with the film.",
  whichPile: "A film from these clips, or edit this one recording?",
  leftOut: (clips: number) => `I left out ${counted(clips, "clip")} that I can't use.`,
  noPile: "I couldn't find clips to read there.",
  noneOpened: "I couldn't open any of the clips there.",
  folderUnread: "I couldn't open the folder with those clips.",
  // The number is the limit that was applied, not the count of files that were found.
  firstPicked: (most: number) =>
    `I took the first ${most} files. To use them all, ask again and choose their folder.`,
  diskGone: "The disk with some of your clips is no longer there. Please connect it again.",
  notHere: "I can't sort clips or make a film from them on this PC yet.",
  // The price is finished text and goes in unchanged, so its unit has to be part of it.
  priceAsk: (name: Name, price: string) =>
    `Your clips from ${story(name)} are read. Making the film costs ${price}. Shall I make it?`,
  priceNotice: (name: Name) => `Your clips from ${story(name)} are read. The price is on screen.`,
  boardAsk: (name: Name) =>
    `The storyboard for ${story(name)} is ready. Say “make it”, or tell me what to change.`,
  boardNotice: (name: Name) => `The storyboard for ${story(name)} is ready on screen.`,
  boardChanged: "I've changed the storyboard. Have a look, then say “make it”.",
  filmBusy: "I'm still working on that film. Please tell me again in a moment.",
  // The line adds its own full stop, so the reason is expected without one.
  boardBlocked: (why: Name) => `I couldn't change that: ${cleanName(why, 120)}.`,
  making: "Making your film. I'll tell you when it's in Final Cut Pro.",
  sorting: "Okay, just sorting your clips. Nothing is charged.",
  storyFailed: "I couldn't make the film.",
  storyCancelled: "Okay, I've stopped the film. Nothing more is charged.",
  // One name takes the singular, "Its movie is ready: Oslo", and two are joined by "and". The
  // folder is told only when its name has something left after cleaning.
  moviesReady(names: readonly string[], folder?: Name) {
    const place = cleanName(folder, 60);
    const movies = names.map((name) => cleanName(name, 80)).join(" and ");
    return `${names.length === 1 ? "Its movie is ready" : "Its movies are ready"}: ${movies}${place ? `, in ${place}` : ""}.`;
  },
} as const;
