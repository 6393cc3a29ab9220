/**
 * NAME     reads: answers the helpers' reads of the screen in the desktop's own process
 * PURPOSE  The app reads dozens of times in one task, and starting Node costs far more than a read.
 * SCOPE    answerRead and isRead, for the desktop's server; askDesktop, for the launchers that install.ts writes;
 *          VOLUME_SCRIPT and volumeSettings, for the other way in which osascript is started
 */
import type { RemoteDesktop } from "#dev/desktop/connect.ts";
import { DESKTOP_ADDRESS_ENV } from "#dev/desktop/protocol.ts";
import type { SystemFacts } from "#dev/desktop/contract.ts";
import { readScreen } from "./ax-reader.ts";
import { look, readArgs } from "./cua-look.ts";

/** What the first argument of a read can be. */
const READS: ReadonlyMap<string, readonly string[]> = new Map([
  ["ax-reader", ["*"]],
  ["cua-click", ["--pointer", "--windows", "--pasteboard-count", "--secure-input", "--probe"]],
]);

export const VOLUME_SCRIPT = "get volume settings";

export function volumeSettings({ volume, muted }: SystemFacts): string {
  return `output volume:${volume}, input volume:50, alert volume:100, output muted:${muted}\n`;
}

export function isRead(helper: string, args: readonly string[]): boolean {
  const [first = ""] = args;
  if (helper === "osascript") return args.join(" ") === `-e ${VOLUME_SCRIPT}`;
  return READS.get(helper)?.some((one) => one === "*" || one === first) === true;
}

/**
 * Returns the exit code on a line, then what the helper prints. Returns an empty text for what needs the helper itself,
 * such as a fault.
 */
export async function answerRead(
  desk: Pick<RemoteDesktop, "call">,
  [helper, words]: unknown[],
): Promise<string> {
  if (helper === "osascript") return `0\n${volumeSettings(await desk.call("facts"))}`;
  if ((helper !== "ax-reader" && helper !== "cua-click") || typeof words !== "string") return "";
  if ((await desk.call("greet", helper)).fault) return "";
  const args = words.split(" ").filter(Boolean);
  const { answer, code } =
    helper === "ax-reader"
      ? await readScreen(desk, args)
      : { answer: await look(desk, readArgs(args)), code: 0 };
  return answer ? `${code}\n${JSON.stringify(answer)}\n` : "";
}

/**
 * Returns bash code that prints the desktop's answer and exits, or does nothing if there is none. Events of the desktop can
 * precede the answer. A read's arguments are numbers and flags, and need no escapes.
 */
export function askDesktop(program: string): string {
  const helper = program.replace(/\.exe$/, "");
  const reads = READS.get(helper);
  if (!reads) return "";
  return `case $1 in ${reads.join("|")})
  if { exec 3<>"/dev/tcp/\${${DESKTOP_ADDRESS_ENV}/://}"; } 2>/dev/null; then
    echo '{"id":1,"name":"print","args":["${helper}","'"$*"'"]}' >&3
    while read -r code <&3 && [[ $code == {* ]]; do :; done
    case $code in
      0) exec /bin/cat <&3 ;;
      [1-9]*) /bin/cat <&3; exit "$code" ;;
    esac
    exec 3>&-
  fi
esac
`;
}
