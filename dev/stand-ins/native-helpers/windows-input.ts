/**
 * NAME     windows-input: stands in for ottervale-input.exe
 * PURPOSE  Reports chord holds, the run-stop watch, the frontmost app, window order and sound, over
 *          helper protocol 1.
 * SCOPE    Exports windowsInput.
 */
import type { RemoteEvent } from "#dev/desktop/connect.ts";
import { isModifier } from "#dev/desktop/keys.ts";
import {
  MIC_USERS_EVENT,
  MIC_USERS_VERB,
  MIC_WATCH_VERB,
  UNMUTE_VERB,
  VOLUME_VERB,
} from "#main/platform/windows/helpers/helper-verbs.ts";
import { createChords, type Chord } from "./chords.ts";
import { begin } from "./helper.ts";
import { Refusal, serveVerbs } from "./protocol.ts";

export async function windowsInput(): Promise<void> {
  const begun = await begin("ottervale-input");
  const { desk } = begun;
  // `chords.set` replaces the whole list. `createChords` is given a function that returns it, so a
  // new list takes effect without a new recogniser.
  let chords: Chord[] = [];
  let exempt: string[] = [];
  // The microphone users as last noted, kept as JSON so that two readings can be compared as text.
  let micSeen = "";
  const watches = { run: false, front: false, mic: false };
  const micUsers = async () => ({ users: (await desk.call("facts")).micUsers });

  const speaker = serveVerbs(
    begun,
    { helper: "ottervale-input", hello: "ottervale-input" },
    {
      "chords.set": ({ chords: wanted }) => void (chords = readChords(wanted)),
      "run.watch": ({ on, exempt: names }) => {
        watches.run = on === true;
        exempt = Array.isArray(names) ? names.map(String) : [];
        return { on: watches.run };
      },
      "fg.watch": ({ on }) => void (watches.front = on === true),
      "window.nonRude": ({ hwnd }) => readHandle(hwnd),
      "window.raise": async ({ app, prefer }) => {
        // Anything but a list leaves no wanted ids, so no owner is found and the answer is
        // `no-window`.
        const wanted = Array.isArray(app) ? app.map((one) => String(one).toLowerCase()) : [];
        const owner = (await desk.call("apps")).find((one) =>
          wanted.includes(one.id.toLowerCase()),
        );
        const windows = (await desk.call("windows")).filter((one) => one.pid === owner?.pid);
        // `Number` reads a hexadecimal handle, so `0x1a` finds window 26. A missing `prefer`
        // becomes NaN, which equals no window, and the owner's first window is taken.
        const preferred = windows.find((one) => one.number === Number(prefer)) ?? windows[0];
        if (!owner || !preferred) return { result: "no-window" };
        await desk.call("raiseWindow", preferred.number);
        return { result: "raised" };
      },
      // the shell manages the app's own windows, and has already raised this one
      "window.front": ({ hwnd }) => {
        // Called for its check alone: a malformed handle is refused with `bad-args`.
        readHandle(hwnd);
        return { result: "fronted" };
      },
      [VOLUME_VERB]: async () => {
        const { volume, muted } = await desk.call("facts");
        return { level: volume, muted };
      },
      [UNMUTE_VERB]: () => desk.call("setFacts", { muted: false }),
      [MIC_USERS_VERB]: micUsers,
      // The users at this moment become the baseline, so a later event reports a change and not
      // the state at the start.
      [MIC_WATCH_VERB]: async ({ on }) => {
        watches.mic = on === true;
        micSeen = JSON.stringify(await micUsers());
      },
    },
  );

  const onChord = createChords(
    () => chords,
    (report) => speaker.tell("chord", report),
    true,
  );

  desk.on((event: RemoteEvent) => {
    if (event.is === "front" && watches.front) void tellFront();
    if (event.is === "facts" && watches.mic) void tellMicUsers();
    if (event.is === "power" && event.what.endsWith("lock-screen"))
      speaker.tell("unavailable", { on: event.what === "lock-screen" });
    // The watches above react to the desktop whoever caused the change. From here on, just a
    // person's own input counts, so keys that the app presses set off neither a chord nor
    // `user.input`.
    if (!("by" in event) || event.by !== "person") return;
    if (event.is === "key") onChord(event.key, event.down);
    if (!watches.run) return;
    // A key's release is exempt, and so is pressing a modifier that belongs to an exempt chord.
    // The chord's other keys still report `user.input`, as do a person's events that are not keys.
    const isExempt =
      event.is === "key" &&
      (!event.down ||
        (isModifier(event.key) &&
          chords.some(({ name, keys }) => exempt.includes(name) && keys.includes(event.key))));
    if (!isExempt) speaker.tell("user.input", {});
  });

  async function tellFront(): Promise<void> {
    const app = await desk.call("readApp");
    if (app)
      speaker.tell("fg", { pid: app.pid, app: app.id, name: app.name, elevated: app.elevated });
  }
  async function tellMicUsers(): Promise<void> {
    // A change of the volume is also a `facts` event, so the users are compared with the last ones
    // and an unchanged list is not told again.
    const now = await micUsers();
    if (JSON.stringify(now) === micSeen) return;
    micSeen = JSON.stringify(now);
    speaker.tell(MIC_USERS_EVENT, now);
  }

  await speaker.ended;
  process.exit(0);
}

/**
 * The list is read in full before `chords` is assigned, so a refused request leaves the earlier
 * chords in place.
 */
function readChords(wanted: unknown): Chord[] {
  if (!Array.isArray(wanted)) throw new Refusal("bad-args");
  return wanted.map(({ name, keys }) => ({ name: String(name), keys: keys.map(String) }));
}

/**
 * Accepts `0x` and one to twelve lowercase hexadecimal digits: `0x1f` passes, while `0x1F`, `1f`
 * and the number 31 are refused.
 */
function readHandle(hwnd: unknown): void {
  if (typeof hwnd !== "string" || !/^0x[0-9a-f]{1,12}$/.test(hwnd)) throw new Refusal("bad-args");
}
