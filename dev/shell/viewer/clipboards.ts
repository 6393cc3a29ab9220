/**
 * NAME     clipboards: the user's own clipboard beside the simulated desktop's
 * PURPOSE  What is pasted is what was copied last, in the user's own apps or on the desktop.
 * SCOPE    createClipboards, for the keyboard
 * NOTES    A browser shows its clipboard only to a paste, so what the user copies elsewhere is noticed then.
 */
import type { DevShell } from "../index.ts";

/** Pages of the app get the event that they would get from a browser. */
const pasteInPage = (text: string) => `{
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", ${JSON.stringify(text)});
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  if (document.activeElement.dispatchEvent(event))
    document.execCommand("insertText", false, ${JSON.stringify(text)});
}`;

export function createClipboards({ host, shell }: Pick<DevShell, "host" | "shell">) {
  /** The user's own text at the last paste. */
  let own = "";
  /** The desktop's text when the user was last elsewhere. */
  let desktops: string | null = null;

  return {
    /** Call this when the user goes to another app. */
    async leave(): Promise<void> {
      desktops = await shell.clipboard.readText();
    },
    /** The browser that draws the app's windows has a clipboard of its own. */
    async copyFromPage(): Promise<void> {
      const selected = await host.focused?.page.evaluate("String(getSelection())");
      if (typeof selected === "string" && selected) await shell.clipboard.writeText(selected);
    },
    /** Returns false if a desktop app has the focus. Its own command then pastes. */
    async paste(text: string): Promise<boolean> {
      const copied = await shell.clipboard.readText();
      const isNew = text !== "" && text !== own && copied === (desktops ??= copied);
      own = text;
      if (isNew) await shell.clipboard.writeText((desktops = text));
      const page = host.focused?.page;
      await page?.evaluate(pasteInPage(isNew ? text : copied));
      return page !== undefined;
    },
  };
}
