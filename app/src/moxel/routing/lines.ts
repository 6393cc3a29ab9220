/**
 * NAME     lines: what Moxel says when routing answers a turn itself
 * PURPOSE  Keeps the text that users read or hear out of the routing logic.
 * SCOPE    ROUTING_LINES, FOLDER_LINES. English only.
 */
import type { WordPlatform } from "#page/lib/words/word-table.ts";
import { Words } from "#page/lib/words/words.ts";

export const ROUTING_LINES = {
  secret: "That sounded like a password, a code or a card number, so I’ll leave it with you.",
  noTasks: "I can’t work your apps for you in this version. Ask me how, and I’ll show you.",
  noNotes: "I can’t take notes in this version.",
  noVideo: "I can’t edit videos in this version. Ask me how, and I’ll show you.",
  noFolders: "I can’t read folders in this version. Open the document and ask me about it.",
} as const;

export const FOLDER_LINES = {
  whichFolder: "Which folder do you mean?",
  notFound: (name: string) => `I couldn’t find a folder called ${name}.`,
  frontDenied:
    "I can’t see which folder is open. Allow Ottervale to control Finder in System Settings, or tell me its name.",
  empty: (name: string) => `I couldn't find anything I can read in ${name}.`,
  failed: (name: string) => `I couldn't read ${name}.`,
  denied: (name: string, platform: WordPlatform) =>
    Words.say("spoken.folder-denied", platform, { name }),
  folderInCloud: (name: string) => `${name} is only in the cloud. Download it and ask me again.`,
  filesInCloud: (name: string, count: number) =>
    count === 1
      ? `The file in ${name} is only in the cloud. Download it and ask me again.`
      : `The ${count ? `${count} ` : ""}files in ${name} are only in the cloud. Download them and ask me again.`,
  reading: (name: string) => `Reading ${name}`,
} as const;

export const FOLDER_WHERE = {
  knowledge: "in your knowledge folder",
  desktop: "on the Desktop",
  documents: "in Documents",
  downloads: "in Downloads",
  pointed: "in front",
} as const;
