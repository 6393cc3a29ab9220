/*
 * Drives the edit player in a real browser and judges it by pixels, element geometry and media
 * state. The recording's brightness tells which of its seconds is on screen, so a test can compare
 * the picture with the clip that the edit names there. A test shows a made state, presses the
 * player's buttons and polls, because seeking, loading and playing finish in their own time. The
 * later tests cover a separate voice, the change between versions, zoom, the logo and a recording
 * that fails.
 */
import { expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import {
  byKey,
  madeState,
  main,
  recording,
  said,
  show,
  span,
  useEditStudio,
} from "#dev/test-kit/page/edit-studio.chromium.ts";

useEditStudio();

/** The recording's second that the picture shows. */
function secondShown(): number {
  // Gives -1 while no element is shown, it has no current frame, or a seek is under way. No
  // expected second is negative, so a poll goes on until the new frame has arrived.
  const video = document.querySelector<HTMLVideoElement>("video.is-shown");
  return video && video.readyState >= 2 && !video.seeking ? secondIn(video) : -1;
}

/**
 * Shrinks the picture to one pixel and reads its red value. A step of 25 in luma counts as one
 * second: red 58 gives 58 * 219 / 255 = 49.8, and 49.8 / 25 rounds to 2.
 */
function secondIn(picture: CanvasImageSource): number {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return -1;
  context.drawImage(picture, 0, 0, 1, 1);
  const luma = (context.getImageData(0, 0, 1, 1).data[0] ?? 0) * (219 / 255);
  return Math.round(luma / 25);
}

/** A title or a caption stands over the picture. */
function hasText(): boolean {
  // An empty canvas reads as zeros throughout, so one byte above zero means that something is
  // drawn.
  const canvas = document.querySelector<HTMLCanvasElement>(".ws-movie-text");
  if (!canvas) return false;
  const pixels = canvas.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data;
  return pixels?.some((value) => value > 0) === true;
}

test("a made edit plays cut to cut, and shows the frame that it names", async () => {
  show(madeState());
  await expect.poll(secondShown).toBe(1);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(2);
  await expect.poll(hasText).toBe(true);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(6);
  expect(hasText()).toBe(false);
  expect(document.querySelector(".ws-time b")?.textContent).toBe("00:00:02:00");
  // Going back looks for a cut more than one frame earlier, so two presses lead from frame 50 over
  // 25 to 0.
  byKey("preview.prev").click();
  byKey("preview.prev").click();
  await expect.poll(secondShown).toBe(1);

  byKey("preview.play").click();
  main.changed(); // a redraw doesn't interrupt it
  // The edit has 75 frames at 25 a second, so 02:24 is frame 74, the last. The player stops there
  // and keeps its picture.
  await expect.poll(() => document.querySelector(".ws-time b")?.textContent).toBe("00:00:02:24");
  await expect.poll(secondShown).toBe(6);
  await expect.poll(() => byKey("preview.play").ariaLabel).toBe("Play your edit");
});

test("a separate recording that is the voice is heard in place of the camera", async () => {
  const sound = await commands.makeMedia("-f lavfi -i sine=duration=12 -f wav");
  const recorder = URL.createObjectURL(await (await fetch(sound)).blob());
  // The voice element is never put into the document, so no selector finds it. The spy still
  // plays, and its contexts hold the elements that play was called on.
  const play = vi.spyOn(HTMLMediaElement.prototype, "play");
  show(
    madeState(2, {
      media: [
        { id: "camera", kind: "video", url: recording },
        { id: "recorder", kind: "audio", url: recorder },
      ],
      audio: [{ media: "recorder", seq: span(0, 75), src: span(200, 275) }],
    }),
  );
  await expect.poll(secondShown).toBe(1);
  byKey("preview.play").click();
  const heard = () =>
    play.mock.contexts
      .filter((it) => it instanceof HTMLAudioElement)
      .find(({ src }) => src === recorder);
  // The voice starts at frame 200 of its file, and 200 / 25 is 8 seconds. A time above 8 shows
  // that it began at that place and moves on.
  await expect.poll(() => heard()?.currentTime).toBeGreaterThan(8);
  expect(document.querySelector<HTMLVideoElement>("video.is-shown")?.muted).toBe(true);
  byKey("preview.play").click();
  await expect.poll(() => heard()?.paused).toBe(true);
  play.mockRestore();
});

test("the last version's picture stays until the next version has its own", async () => {
  show(madeState(3));
  await expect.poll(secondShown).toBe(1);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(2);
  const kept = () => document.querySelector<HTMLCanvasElement>("canvas.ws-picture:not([hidden])");
  // Called after the redraw, before any event of the new version's recording.
  const whileLoading = new Promise<number>((resolve) => {
    // An observer's callback is a microtask, so it runs before the new recording can send an
    // event. It has to be observing before the next version is shown.
    const observer = new MutationObserver(() => {
      const picture = kept();
      if (!picture) return;
      observer.disconnect();
      resolve(secondIn(picture));
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  show(madeState(4));
  expect(await whileLoading).toBe(2);
  await expect.poll(kept).toBeNull();
  await expect.poll(secondShown).toBe(1);
});

test("the picture is pushed in towards its anchor, as in the movie", async () => {
  // Centred on the anchor, the left edge would stand at 0.5 - 0.2 * 1.5 = 0.2 of the frame and
  // bare a strip, so it is held at 0. The top is 0.5 - 0.5 * 1.5 = -0.25.
  const zoom = { constant: 1.5, anchor: { x: 0.2, y: 0.5 } };
  const video = [{ media: "camera", seq: span(0, 75), src: span(25, 100), zoom }];
  show(madeState(2, { video }));
  const place = () => {
    const [frame, picture] = [".ws-frame", "video.is-shown"].map((it) =>
      document.querySelector(it)?.getBoundingClientRect(),
    );
    if (!frame || !picture) return null;
    const shares = [picture.x - frame.x, picture.y - frame.y, picture.width, picture.height];
    // Even places hold x and width, shares of the frame's width. Odd ones hold y and height,
    // shares of its height.
    return shares.map((length, at) => (length / (at % 2 ? frame.height : frame.width)).toFixed(2));
  };
  // The anchor would stand in the middle, but the picture's left edge stops at the frame's.
  await expect.poll(place).toEqual(["0.00", "-0.25", "1.50", "1.50"]);
});

test("the logo stands over the still of an edit whose recording is out of reach", async () => {
  const made = madeState(2, {
    media: [
      { id: "camera", kind: "video" },
      { id: "mark", kind: "image" },
    ],
    logo: { media: "mark", corner: "top-left", width_pct: 10, opacity: 0.9 },
  });
  show(made);
  // NaN while a node is missing matches no number, so the poll waits for both.
  const width = (it: string) => document.querySelector(it)?.getBoundingClientRect().width ?? NaN;
  await expect.poll(() => width(".ws-logo") / width(".ws-frame")).toBeCloseTo(108 / 1920, 2);
  show({ ...made, spec: { ...made.spec, shape: { aspect: "9:16" } } });
  await expect.poll(() => document.querySelector(".ws-logo")).toBeNull();
});

test("a recording that can't be played is told of, and tried again", async () => {
  const url = URL.createObjectURL(new Blob(["no movie"]));
  show(madeState(2, { media: [{ id: "camera", kind: "video", url }] }));
  const video = () => document.querySelector<HTMLVideoElement>("video.is-shown");
  await expect.poll(() => video()?.error).toBeTruthy();
  let tries = 0;
  // Setting the address again starts a new load, so each loadstart is one more try.
  video()?.addEventListener("loadstart", () => void (tries += 1));
  for (const count of [1, 2]) {
    byKey("preview.play").click();
    await expect.poll(() => tries).toBe(count);
    await expect.poll(said).toBe("Your recording can’t be played just now");
    // The button has to offer Play again before the next round, since a press during playing would
    // stop instead of trying again.
    await expect.poll(() => byKey("preview.play").ariaLabel).toBe("Play your edit");
  }
});
