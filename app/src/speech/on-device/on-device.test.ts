/*
 * Runs model selection, decoding, downloads and fine-tuning against real files in a test folder,
 * with small shell scripts acting as the decoder and Python. Child processes, exit codes and
 * leftover files are therefore real, while the network is replaced by a function that answers with
 * a Response. Each group has a builder (`install`, `hub`, `setUp`) that lays out a working case,
 * and the tests change one condition of it. Fine-tuning is driven through the training channels,
 * so those tests cover the handlers and the samples on disk together. The groups that need
 * `/bin/sh` are skipped on Windows.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { tone } from "#dev/test-kit/sound.ts";
import { deferred } from "#main/shared/async.ts";
import { sha256 } from "#main/shared/values.ts";
import { registerTrainingIpc } from "../ipc/training.ts";
import { getSttProvider } from "../provider.ts";
import { FineTuner } from "./fine-tuner.ts";
import { downloadModel, ensureModel, type ModelOptions } from "./model-manager.ts";
import { TrainingCollector } from "./training-collector.ts";
import { findModel, scratchDir, sweepTmp, transcribe } from "./whisper.ts";

const folder = testFolder();
const hasShell = process.platform !== "win32";

/**
 * The mode makes each file executable, which the decoder and Python scripts need and the data
 * files ignore. Node applies it only when it creates the file, so overwriting an existing one
 * keeps the old mode.
 */
function put(name: string, content: string | Buffer): string {
  mkdirSync(dirname(folder(name)), { recursive: true });
  writeFileSync(folder(name), content, { mode: 0o755 });
  return folder(name);
}

/**
 * Builds just the start of a model file, laid out as CONVERT_SCRIPT writes it: the magic number,
 * then little-endian 32-bit integers. The mel bin count is the eleventh integer, at byte 40, and
 * the filter table's two dimensions follow at 48 and 52. With `bins` at 0 the count disagrees with
 * the 80 rows of the table.
 */
function ggml({ filter = 0.5, bins = 80 } = {}): Buffer {
  const file = Buffer.alloc(2048);
  file.writeUInt32LE(0x67676d6c);
  for (const [at, value] of [
    [40, bins],
    [48, 80],
    [52, 201],
  ] as const)
    file.writeInt32LE(value, at);
  // Fourteen integers take 56 bytes, so byte 1000 lies inside the filter table. This is its one
  // non-zero value here, and a `filter` of 0 leaves the table blank.
  file.writeFloatLE(filter, 1000);
  return file;
}

// Moves the home directory into the test folder, so scratch audio lands under its `.appdata/tmp`.
// Paths computed while a module loads, such as DEFAULT_TRAINING_DIR, are already fixed by then,
// which is why `setUp` passes its folders explicitly.
beforeEach(() => void vi.stubEnv("HOME", folder()));

test.each([
  { file: ggml(), chosen: "ggml-finetuned.bin" },
  { file: ggml({ filter: 0 }), chosen: "ggml-base.bin" },
  { file: ggml({ bins: 0 }), chosen: "ggml-base.bin" },
])("a fine-tuned model is preferred only when it is valid (%#)", ({ file, chosen }) => {
  // Both files exist in every case, so a rejected fine-tuned model must lead to the base model and
  // not to no model at all. The base file is empty, and is still expected to be chosen.
  put("ggml-finetuned.bin", file);
  put("ggml-base.bin", "");
  expect(findModel(folder())).toBe(folder(chosen));
});

describe.skipIf(!hasShell)("the decoder", () => {
  // Offers a large and a small model, so a test can tell which one was picked. The script becomes
  // the body of an executable that receives the decoder's arguments.
  function install(script: string) {
    put("ggml-large-v3.bin", "");
    put("ggml-base.en.bin", "");
    return { binaryPath: put("decoder", `#!/bin/sh\n${script}`), modelDir: folder() };
  }

  test("a hold is decoded with a small model and leaves no audio on disk", async () => {
    // The arguments are read by position: `$2` is the model, `$4` the audio file and `$8` the
    // language. `test -s` fails on an absent or empty audio file, and then nothing is echoed. The
    // `[MUSIC]` marker must not reach the transcript.
    const { binaryPath, modelDir } = install(
      'test -s "$4" && echo "[MUSIC] heard with $(basename "$2") in $8"',
    );
    const settings = { whisperBinary: binaryPath, whisperModelDir: modelDir, sttLanguage: "en" };
    const session = await getSttProvider(settings, { packaged: false });
    session.sendAudio(tone(200, 100));
    expect(await session.flushAndClose()).toBe("heard with ggml-base.en.bin in en");
    // The second flush finishes before the folder is read, because array elements are evaluated in
    // order. It must give an empty text rather than decode again.
    expect([await session.flushAndClose(), readdirSync(scratchDir())]).toEqual(["", []]);
    expect((await getSttProvider(settings, { packaged: true })).tier).toBe("inert");
  });

  test("an abort ends the decoder and removes its audio", async () => {
    const abort = new AbortController();
    // `exec` replaces the shell with `sleep`, so the signal reaches the process that holds the
    // output pipes. A `sleep` left behind as a child would keep them open, and the `close` event
    // that runProgram waits for would not come.
    const options = install(`touch "${folder("started")}"; exec sleep 600`);
    const decode = transcribe(tone(200, 100), { ...options, signal: abort.signal });
    // Waits until the script is running, so that the abort has to end a live process and not
    // merely prevent a start.
    await expect.poll(() => existsSync(folder("started"))).toBe(true);
    abort.abort(new Error("cancelled"));
    await expect(decode).rejects.toThrow("cancelled");
    expect(readdirSync(scratchDir())).toEqual([]);
  });

  test("the sweep removes a dead run's audio only", () => {
    // This name carries the test's own process id, so its owner is alive. The other id is far
    // above what the system hands out, so no process can match it.
    const live = `decode-${process.pid}-a.wav`;
    for (const name of [live, "decode-2147483646-a.wav"]) put(`.appdata/tmp/${name}`, "");
    sweepTmp();
    expect(readdirSync(scratchDir())).toEqual([live]);
  });
});

describe("downloads", () => {
  const body = Buffer.alloc(1_000_001, 7);
  const redirect = (location: string) => new Response(null, { status: 302, headers: { location } });

  // The digest is pinned in upper case, so a successful install also shows that the comparison
  // ignores case. Because `get` is supplied, a test decides the answer to each request.
  function hub(answer: NonNullable<ModelOptions["get"]>): ModelOptions {
    vi.stubEnv("OTTERVALE_MODEL_HUB", "hub.example");
    const entry = {
      url: "https://hub.example/m",
      bytes: body.length,
      sha256: sha256(body).toUpperCase(),
    };
    return {
      dir: folder(),
      get: answer,
      registry: new Map([["ggml-m.bin", { ...entry, tier: "", wer: 0, desc: "" }]]),
    };
  }

  test("follows a redirect within the hub and installs the pinned file", async () => {
    const options = hub(async ({ host }) =>
      host === "hub.example" ? redirect("https://cdn.hub.example/m") : new Response(body),
    );
    expect(await ensureModel({ ...options, model: "ggml-m.bin" })).toEqual({
      model: folder("ggml-m.bin"),
      downloaded: true,
    });
    expect(readdirSync(folder())).toEqual(["ggml-m.bin"]);
  });

  // Each case builds its Response on demand, since a body can be read only once and a redirect
  // loop asks repeatedly. `nothub.example` ends with the same letters as the hub but is no
  // subdomain of it, so a plain suffix comparison would let it through. `/again` stays on the hub
  // and never ends. The last body has the pinned length but holds zeros instead of sevens, so only
  // the digest can tell it apart.
  test.each<[string, () => Response]>([
    ["Refusing non-https", () => redirect("http://hub.example/m")],
    ["non-allow-listed host: nothub.example", () => redirect("https://nothub.example/m")],
    ["Too many redirects", () => redirect("/again")],
    ["Download failed: HTTP 404", () => new Response("", { status: 404 })],
    ["exceeded size cap", () => new Response(Buffer.alloc(body.length + 1_000_001))],
    ["SHA-256 mismatch", () => new Response(Buffer.alloc(body.length))],
  ])("fails with %s and leaves no file", async (message, respond) => {
    await expect(
      downloadModel(
        "ggml-m.bin",
        hub(async () => respond()),
      ),
    ).rejects.toThrow(message);
    expect(readdirSync(folder())).toEqual([]);
  });

  test("cuts a stalled body", async () => {
    const clock = createTestClock();
    const firstChunk = deferred<void>();
    // Sends ten bytes and then stays open. It fails only when the download aborts its signal, as a
    // real connection would, and the caller must still see the stall message rather than `closed`.
    const options = hub(async (_url, signal) => {
      const stream = new ReadableStream<Uint8Array>({
        start(controller) {
          controller.enqueue(new Uint8Array(10));
          signal.addEventListener("abort", () => controller.error(new Error("closed")));
        },
      });
      return new Response(stream);
    });
    const download = downloadModel("ggml-m.bin", {
      ...options,
      clock,
      onProgress: () => firstChunk.resolve(),
    });
    // The expectation is attached before the clock moves, so the rejection has a handler when it
    // happens. Waiting for the first chunk makes sure that the body, and not the request, is what
    // stalls.
    const failed = expect(download).rejects.toThrow("Download stalled");
    await firstChunk.promise;
    await clock.advance(30_000);
    await failed;
  });
});

describe.skipIf(!hasShell)("fine-tuning", () => {
  function setUp({ armed = "1", samples = 10, converted = ggml(), lacks = "nothing" } = {}) {
    vi.stubEnv("QRX_ENABLE_TRAINING_COLLECTION", armed);
    vi.stubEnv("PATH", `${folder("bin")}:${process.env["PATH"]}`);
    // Version 3.9 is below the minimum of 3.10, so findPython has to pass over `python3` and
    // settle on `python`, which reports 3.11.
    put("bin/python3", "#!/bin/sh\necho Python 3.9.1");
    // Chooses its act by the first argument. For `-c` it logs the import statement, and the
    // closing test sets the exit code, which is non-zero only for the package named in `lacks`.
    // The training branch writes its result beside the script. The conversion branch takes the
    // output path from the configuration with `sed`, which relies on runPython's indented JSON
    // with one key to a line, and copies the prepared model there.
    put(
      "bin/python",
      `#!/bin/sh
      case "$1" in
        --version) echo Python 3.11.2 ;;
        -c) echo "$2" >> "${folder("bin")}/checks"; [ "$2" != "import ${lacks}" ] ;;
        *fine_tune.py) echo '{"merged_dir":"m"}' > "$(dirname "$1")/result.json" ;;
        *convert_to_ggml.py) cp "${put("converted", converted)}" "$(sed -n 's/.*"output": "\\(.*\\)"/\\1/p' "$2")" ;;
      esac`,
    );
    const collector = new TrainingCollector({ dir: folder("training"), enabled: true });
    // One millisecond under the 500 ms minimum, so it must not count. The samples in the loop sit
    // exactly on the limit and do, which makes the stored number equal to `samples`.
    collector.collect(tone(200, 499), "too short");
    for (let count = 0; count < samples; count++) collector.collect(tone(200, 500), "a sample");
    const page = createTestChannels();
    const fineTuner = new FineTuner({
      trainingDir: folder("training"),
      modelDir: folder("models"),
    });
    registerTrainingIpc({
      channels: page.registry,
      fromTrustedFrame: page.fromTrustedFrame,
      collector: () => collector,
      fineTuner,
    });
    return page;
  }

  test("checks at the same time share one look for the packages", async () => {
    const page = setUp({ lacks: "peft" });
    // Both requests are made before either is awaited. The log of imports then shows whether the
    // second joined the first or ran its own checks.
    const checks = [page.ask("training:prereqs"), page.ask("training:prereqs")];
    const expected = { ok: false, python: "python", missing: ["peft"] };
    expect(await Promise.all(checks)).toMatchObject([expected, expected]);
    expect(readFileSync(folder("bin", "checks"), "utf8").match(/import peft/g)).toHaveLength(1);
  });

  test("one run at a time trains on the samples and installs the model", async () => {
    const page = setUp();
    expect(await Promise.all([page.ask("training:run"), page.ask("training:run")])).toMatchObject([
      { ok: true, samples: 10, model: folder("models", "ggml-finetuned.bin") },
      { ok: false, reason: "Fine-tuning already in progress" },
    ]);
    // The conversion branch of the fake Python copies only the model, so this record has to come
    // from the application, and it must name the installed path.
    const record = readFileSync(folder("models", "ggml-finetuned.bin.result.json"), "utf8");
    expect(JSON.parse(record)).toMatchObject({ output: folder("models", "ggml-finetuned.bin") });
    await page.ask("training:wipe");
    expect(await page.ask("training:status")).toMatchObject({ samples: 0 });
  });

  // The cases stop at different stages. `true` is not the exact value `1`, so nothing is collected
  // and the run is refused as unarmed, not for lack of samples. Nine samples fall one short. The
  // blank filter table passes training and conversion and is refused only when the finished model
  // is checked.
  test.each([
    { given: { armed: "true" }, stored: 0, reason: "not-armed" },
    { given: { samples: 9 }, stored: 9, reason: "Need at least 10 samples, have 9" },
    {
      given: { converted: ggml({ filter: 0 }) },
      stored: 10,
      reason: "failed structural validation",
    },
  ])("a run that ends in $reason keeps the previous model", async ({ given, stored, reason }) => {
    const page = setUp(given);
    const previous = put("models/ggml-finetuned.bin", "previous");
    expect(await page.ask("training:status")).toMatchObject({ samples: stored });
    expect(await page.ask("training:run")).toEqual({
      ok: false,
      reason: expect.stringContaining(reason),
    });
    expect(readFileSync(previous, "utf8")).toBe("previous");
  });
});
