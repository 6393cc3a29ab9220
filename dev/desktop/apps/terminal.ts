/**
 * NAME     terminal: a simulated terminal: Terminal on a Mac, Windows Terminal on Windows
 * PURPOSE  Commands can be typed into it, and some of them fail as a developer's would.
 * SCOPE    terminal and misspeltProgram, used by the scenes. terminal-shell.ts has the commands.
 */
import { gatesProgram } from "./code.ts";
import { column, field, type AppData, type Rect } from "../scene.ts";

/** Its build fails: a property is misspelt. */
export const misspeltProgram = gatesProgram.replace("ship.draught", "ship.draugt");

const types = `export interface Harbour {
  sill: number;
  place: string;
}

export interface Ship {
  name: string;
  draught: number;
}
`;

const files = {
  Documents: null,
  Downloads: null,
  "Letters/garden.txt": "Dear neighbours,\nThe garden opens again on Saturday at ten.\n",
  "Letters/tickets.txt": "Two tickets for the Harbour Museum, Friday at two.\n",
  "harbour/README.md": "# Harbour\n\nTells when the gates may open.\n",
  "harbour/package.json": `{
  "name": "harbour",
  "version": "1.4.0",
  "scripts": { "build": "tsc", "spelling": "words --fix" }
}
`,
  "harbour/src/gates.ts": misspeltProgram,
  "harbour/src/types.ts": types,
};

/** A dark window with a command line, in which the commands in `ran` have been run. */
export function terminal(at: Rect, ran: readonly string[] = []): AppData {
  return {
    name: "Terminal",
    ids: {
      mac: "com.apple.Terminal",
      windows: "Microsoft.WindowsTerminal_8wekyb3d8bbwe!App",
    },
    pid: 5_000_845,
    menus: [
      {
        name: "Shell",
        items: [
          { name: "New Window", keys: "cmd+n" },
          { name: "-" },
          { name: "Close Window", keys: "cmd+w", does: [{ run: "close-window" }] },
        ],
      },
      {
        name: "Edit",
        items: [
          { name: "Undo", keys: "cmd+z", disabled: true },
          { name: "-" },
          { name: "Cut", keys: "cmd+x", disabled: true },
          { name: "Copy", keys: "cmd+c", does: [{ run: "copy" }] },
          { name: "Paste", keys: "cmd+v", does: [{ run: "paste" }] },
          { name: "Select All", keys: "cmd+a", does: [{ run: "select-all" }] },
        ],
      },
      {
        name: "View",
        items: [
          { name: "Bigger", keys: "cmd+equal" },
          { name: "Smaller", keys: "cmd+minus" },
        ],
      },
    ],
    windows: [
      {
        id: "terminal",
        title: "",
        at,
        dark: true,
        content: column(
          { scroll: true, pad: [10, 14] },
          field("shell", "", {
            id: "shell",
            long: true,
            look: "bare",
            type: "terminal",
            grow: 1,
            focused: true,
            shell: { files, ran },
          }),
        ),
      },
    ],
  };
}
