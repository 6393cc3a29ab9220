/**
 * NAME     attach-file: attaches a file to the next question
 * PURPOSE  The user can ask about a document without copying it anywhere.
 * SCOPE    notchAttachFile for the home surface's button; addFile for a file dropped on it.
 */
import { statSync } from "node:fs";
import { basename } from "node:path";
import { platform } from "#main/platform/index.ts";
import { wordPlatform } from "#main/platform/word-platform.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Cards } from "../overlay/contract.ts";
import type { HomeParts } from "../home/contract.ts";
import type { Root } from "../root.ts";
import { Words } from "#page/lib/words/words.ts";

const log = createLog("attach");

interface Deps extends Pick<Root, "shell" | "send"> {
  cards: Pick<Cards, "returnFront">;
  attachFile: HomeParts["attachFile"];
}

const PROMPT = "Add a file for Ottervale to read";

export async function notchAttachFile(root: Deps): Promise<void> {
  const { app, dialog } = root.shell;
  // On a Mac, the dialog would open behind the app in front. On Windows, the button's panel already has the focus.
  if (platform().id !== "windows") attempt(() => app.focus({ steal: true }));
  const picked = await dialog
    // macOS shows the message, and no title
    .showOpenDialog({ title: PROMPT, message: PROMPT, properties: ["openFile"] })
    .catch(() => null);
  root.cards.returnFront();
  const path = picked?.canceled === false ? picked.filePaths[0] : undefined;
  if (path) await addFile(root, path);
}

export async function addFile(
  { attachFile, send }: Pick<Deps, "attachFile" | "send">,
  path: string,
): Promise<void> {
  const name = basename(path);
  try {
    if (!statSync(path).isFile()) throw new Error("not a file");
    const text = await attachFile(path);
    send("notice", { message: text.trim() ? added(name) : `Added ${name}.` });
  } catch (error) {
    if (!isRealPackaged()) log.warn(`${name}: ${errorMessage(error)}`);
    send("notice", { message: `Couldn’t read ${name}. Try another file.`, kind: "error" });
  }
}

function added(name: string): string {
  return Words.say("notice.file-added", wordPlatform(), { name });
}
