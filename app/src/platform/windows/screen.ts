/**
 * NAME     screen: the accessibility reads and the displays of Windows
 * PURPOSE  A read queries the running helper and returns the same result as a run of the macOS
 *          reader.
 * SCOPE    createScreen
 */
import { deferred } from "#main/shared/async.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { helperDeadline, type PlatformIo } from "../io.ts";
import type { ReaderOutcome, ScreenArea } from "../types.ts";
import { DISPLAY_MAP_ENV, keepInEnvironment, readDisplays } from "./display-map.ts";
import { GRACE_MS, type HelperHello, type HelperReply } from "./helpers/proto-client.ts";
import type { UiaReader } from "./uia/reader.ts";
import { outcomeFor, type ReadRequest, requestFor, timedOut } from "./uia/scene.ts";

/**
 * Also used when a caller passes zero or a negative timeout.
 */
const DEFAULT_TIMEOUT_MS = 5000;
const MAP_DEADLINE_MS = 1000;

export function createScreen(io: PlatformIo, reader: UiaReader): ScreenArea {
  const { client } = reader;
  /** The display map last sent, and the hello that identifies the process that received it. */
  let sent: { map: string; to: HelperHello | null } = { map: "", to: null };
  // Keeps a repeated `keepDisplayMap` from adding a second set of listeners; the map itself is
  // still rewritten at each call.
  let isWatching = false;

  // Sends the map ahead of a read unless the same helper process already received the same text.
  // Another process has another hello, so it gets the map again. Text that does not parse is not
  // sent, and the read goes on without it.
  async function syncMap(boundMs: number, signal: AbortSignal): Promise<void> {
    const text = io.env[DISPLAY_MAP_ENV] ?? "";
    const map = parseRecord(text);
    const hello = client.hello();
    if (!map || (hello && hello === sent.to && text === sent.map)) return;
    // The map may take a second of the read's time at most: a bound of 5000 ms gives 1000 here,
    // one of 400 ms gives 400.
    const deadlineMs = Math.min(MAP_DEADLINE_MS, boundMs);
    const response = await client.request("display.set", { map }, { deadlineMs, signal });
    // The request may itself have started the helper, so the hello is asked for again instead of
    // reusing the one from above. After a failed reply `sent` stays as it was, and the next read
    // tries again.
    if (response.ok) sent = { map: text, to: client.hello() };
  }

  /** The timeout also covers starting the helper and sending the map. */
  function read(
    request: ReadRequest,
    boundMs: number,
    signal?: AbortSignal,
  ): Promise<ReaderOutcome> {
    const answer = deferred<ReaderOutcome>();
    const own = new AbortController();
    let isOver = false;
    const cancelBound = io.clock.after(helperDeadline(boundMs + GRACE_MS), () => {
      isOver = true;
      // A request already sent runs to its own deadline, so that a hanging helper is detected.
      if (!client.hello()) own.abort();
      answer.resolve(timedOut());
    });
    // Unlike the timeout, which resolves with an outcome, a caller's abort rejects, and does so
    // without waiting for the client.
    const stop = () => {
      isOver = true;
      own.abort();
      answer.reject(abortError());
    };
    signal?.addEventListener("abort", stop);

    async function ask(): Promise<ReaderOutcome> {
      await syncMap(boundMs, own.signal);
      // Time may have run out while the map was being sent; without this check a read that nobody
      // waits for would still go out.
      if (isOver) return timedOut();
      const reply = await client.request(request.verb, request.args, {
        deadlineMs: boundMs,
        signal: own.signal,
      });
      if (reply.ok && isRecord(reply.data)) {
        reader.meet(reply.data["app"]);
        reader.noteWindow(reply.data["app"], reply.data["window"]);
      }
      // Only replies that say no reader ran become exceptions; other failures pass to `outcomeFor`
      // and come back as a result.
      const error = neverRan(reply);
      if (error) throw error;
      return outcomeFor(request, reply);
    }
    ask().then(
      (outcome) => answer.resolve(outcome),
      (error: unknown) => answer.reject(error),
    );
    // Otherwise a signal shared by many reads would gather a listener from each.
    return answer.promise.finally(() => {
      cancelBound();
      signal?.removeEventListener("abort", stop);
    });
  }

  // Changes the environment only; a running helper gets the new map with the next read, when
  // `syncMap` compares the texts.
  const keepMap = () => {
    const { screen } = io.shell();
    if (screen) keepInEnvironment(io.env, readDisplays(screen));
  };
  return {
    axBinaryPath: reader.path,
    async axRun(argv, opts) {
      const path = reader.path();
      if (!path) throw new Error(MISSING);
      if (io.verifyHash(path) !== true) throw new Error(REFUSED);
      // Some arguments are answered without the helper, but only after the path and hash checks
      // above.
      const request = requestFor(argv);
      if ("local" in request) return request.local;
      // A signal that has already aborted fires no further event, so the listener added in `read`
      // would miss it.
      if (opts?.signal?.aborted) throw abortError();
      const asked = opts?.timeoutMs ?? 0;
      return read(request, asked > 0 ? asked : DEFAULT_TIMEOUT_MS, opts?.signal);
    },
    hasReader: () => true,
    displayMap() {
      try {
        const { screen } = io.shell();
        return screen ? readDisplays(screen) : [];
      } catch {
        return [];
      }
    },
    async keepDisplayMap() {
      try {
        const { screen } = io.shell();
        if (!screen) return { ok: false, reason: "failed" };
        keepMap();
        if (!isWatching) {
          isWatching = true;
          const change = () => {
            try {
              keepMap();
            } catch {
              // the previous map stays in effect
            }
          };
          screen.on("display-added", change);
          screen.on("display-removed", change);
          screen.on("display-metrics-changed", change);
        }
        return { ok: true, kept: true };
      } catch {
        return { ok: false, reason: "failed" };
      }
    },
  };
}

const MISSING = "uia reader binary not present";
const REFUSED = "uia reader integrity check failed";

/** For a reply that says that no reader ran. */
function neverRan(reply: HelperReply): Error | null {
  if (reply.ok) return null;
  const { code } = reply;
  if (code === "aborted") return abortError();
  if (code === "binary-missing") return new Error(MISSING);
  if (code === "integrity") return new Error(REFUSED);
  const didNotStart = code === "spawn-failed" || code === "helper-proto-mismatch";
  return didNotStart ? new Error(`uia reader did not start: ${code}`) : null;
}

/** Matches Node's own abort error. */
function abortError(): Error {
  return Object.assign(new Error("The operation was aborted"), {
    name: "AbortError",
    code: "ABORT_ERR",
  });
}
