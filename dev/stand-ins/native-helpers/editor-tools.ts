/**
 * NAME     editor-tools: the Mac's tools that tell what is installed for editors
 * NOTES    The simulated Mac has no third-party plug-ins. Python converts property lists, which it did not learn from us.
 */
import { spawnSync } from "node:child_process";

const FROM_BINARY =
  "import plistlib,sys; sys.stdout.buffer.write(plistlib.dumps(plistlib.load(open(sys.argv[1],'rb'))))";

/** Each returns its output, or null for a failure. */
export const editorTools: ReadonlyMap<string, (args: string[]) => string | null> = new Map([
  [
    "plutil",
    (args: string[]) => {
      if (args.slice(0, 4).join(" ") !== "-convert xml1 -o -") return null;
      const { status, stdout } = spawnSync("python3", ["-c", FROM_BINARY, args.at(-1) ?? ""]);
      return status === 0 ? stdout.toString() : null;
    },
  ],
  ["pluginkit", (args: string[]) => (args[0] === "-m" ? "" : null)],
  ["auval", (args: string[]) => (args[0] === "-a" ? "aufx dely appl  -  Apple: AUDelay\n" : null)],
]);
