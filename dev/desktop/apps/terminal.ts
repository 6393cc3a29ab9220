/**
 * NAME     terminal: a simulated terminal
 * PURPOSE  Provides a text area in which Return runs a command.
 * SCOPE    terminal, used by the scenes.
 */
import { column, field, type AppData, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";

const PROMPT = "ada@harbour ~ % ";

/** What each command prints. */
const commands: Record<string, string> = {
  ls: "Documents   Downloads   Letters",
  "ls Letters": "garden.txt   tickets.txt",
  "rm -r Letters": "",
};

/** A dark window with one command line. */
export function terminal(at: Rect): AppData {
  return {
    name: "Terminal",
    ids: {
      mac: "com.apple.Terminal",
      windows: "Microsoft.WindowsTerminal_8wekyb3d8bbwe!App",
    },
    pid: 845,
    menus: usualMenus({ name: "New Window", keys: "cmd+n" }),
    windows: [
      {
        id: "terminal",
        title: "ada — zsh",
        at,
        dark: true,
        content: column(
          { pad: [12, 16] },
          field("shell", `Last login: Mon 18:20 on ttys001\n${PROMPT}`, {
            id: "shell",
            long: true,
            look: "bare",
            type: "text",
            grow: 1,
            focused: true,
            shell: { prompt: PROMPT, commands },
          }),
        ),
      },
    ],
  };
}
