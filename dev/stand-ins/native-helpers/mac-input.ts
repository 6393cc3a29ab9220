/**
 * NAME     mac-input: stands in for ottervale-input on macOS
 * PURPOSE  Prints held chords, bound shortcuts, every click, and the keys typed in compose mode.
 * SCOPE    Reads shortcuts from standard input as action:keycode:flags. SIGUSR1 and SIGUSR2 switch
 *          the run-stop watch.
 */
import type { RemoteEvent } from "#dev/desktop/connect.ts";
import { isModifier, macKeyCodes, typedBy } from "#dev/desktop/keys.ts";
import { readLines } from "#dev/desktop/protocol.ts";
import { createChords } from "./chords.ts";
import { begin, suffer } from "./helper.ts";

const flagKeys = [
  [1_048_576, "cmd"],
  [131_072, "shift"],
  [262_144, "ctrl"],
  [524_288, "alt"],
] as const;
const chords = [
  { name: "talk", keys: ["fn", "ctrl"] },
  { name: "dictation", keys: ["fn", "alt"] },
  { name: "mark", keys: ["fn", "shift"] },
];

export async function macInput(): Promise<void> {
  const { desk, facts, refusal } = await begin("ottervale-input");
  if (refusal || !facts.granted) {
    console.error(`event tap: ${refusal ?? "not permitted, Accessibility is off"}`);
    process.exit(1);
  }
  const say = (line: string) => void process.stdout.write(`${line}\n`);
  const shortcuts: { action: string; keys: string[] }[] = [];
  const down = new Set<string>();
  let watching = false;
  let composing = false;

  const onChord = createChords(
    () => chords,
    (report) =>
      say(`${report.chord}:${report.phase}${report.phase === "release" ? `:${report.ms}` : ""}`),
  );
  const hold = () => desk.hold({ shortcuts: shortcuts.map(({ keys }) => keys), typing: composing });
  const compose = (on: boolean, why: string) => {
    composing = on;
    say(`compose:${why}`);
    if (!on) void desk.call("setFacts", { composing: false });
    return hold();
  };

  desk.on((event: RemoteEvent) => {
    if (event.is === "fault" && event.helper === "ottervale-input") void suffer(event.fault);
    if (event.is === "facts")
      void desk.call("facts").then(({ composing: on }) => {
        if (on !== composing) void compose(on, on ? "start" : "end");
      });
    if (!("by" in event) || event.by !== "person") return;
    const isHand = event.is !== "key" || (event.down && !isModifier(event.key));
    if (watching && isHand) say("user:input");
    if (event.is === "press" && event.button === "left")
      say(`click:${Math.round(event.at.x)},${Math.round(event.at.y)}`);
    if (event.is !== "key") return;
    onChord(event.key, event.down);
    if (event.down) down.add(event.key);
    else down.delete(event.key);
    if (!event.down || isModifier(event.key)) return;
    const bound = shortcuts.find(
      ({ keys }) => keys.length === down.size && keys.every((key) => down.has(key)),
    );
    if (bound) return say(bound.action);
    if (composing) typeCompose(event.key);
  });

  function typeCompose(key: string): void {
    if (key === "return") void compose(false, "submit");
    else if (key === "escape") void compose(false, "cancel");
    else if (key === "backspace") say("compose:backspace");
    else {
      const char = typedBy(key, down.has("shift"));
      if (char) say(`compose:char:${char.replace("\\", "\\\\").replace("\n", "\\n")}`);
    }
  }

  readLines(process.stdin, (line) => {
    const [action = "", code, flags] = line.split(":");
    const key = [...macKeyCodes].find(([, one]) => one === Number(code))?.[0];
    if (!key) return;
    const modifiers = flagKeys.filter(([bit]) => Number(flags) & bit).map(([, name]) => name);
    shortcuts.push({ action, keys: [...modifiers, key] });
    void hold();
  });
  process.on("SIGUSR1", () => {
    watching = true;
    say("hold:on");
  });
  process.on("SIGUSR2", () => {
    watching = false;
    say("hold:off");
  });
  say("caps:hold");
  console.error("READY");
  await desk.gone;
  process.exit(0);
}
