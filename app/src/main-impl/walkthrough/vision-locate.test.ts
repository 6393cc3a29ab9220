/*
 * Runs the locator against a served fake desktop and gateway, then with a stubbed ask. The first
 * test follows a label through screenshot and model request to a box in the display's pixels, with
 * two callers sharing that work. The second looks only at the size that reaches the prompt.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { createDesktopPort } from "#dev/desktop/port.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { serveDesktop } from "#dev/desktop/serve.ts";
import { arrangeGateway } from "#dev/gateway/arrange.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { signedIn } from "#dev/gateway/signed-in.ts";
import { testModelSettings } from "#dev/fixtures/model-settings.ts";
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import { createProviders } from "#main/providers/index.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createMoxelAsk } from "./ask.ts";
import { createVisionLocate } from "./vision-locate.ts";

const PIXEL =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("locates an element in its display's pixels, and shares one request between two callers", async () => {
  const desktop = createDesktop(scenes.morning);
  const served = await serveDesktop(desktop);
  const gateway = await startGateway({ paceMs: 0 });
  onTestFinished(async () => {
    await gateway.close();
    await served.close();
  });
  const told = await arrangeGateway(gateway.origin, "desktop", { address: served.address });
  expect(told.ok).toBe(true);
  const { client } = await signedIn(gateway);
  const account = { status: () => ({ signedIn: true }), gateway: () => client };
  const captureScreenshot = vi.fn(async () => PIXEL);
  const locate = createVisionLocate({
    mayCapture: () => true,
    captureScreenshot,
    ask: createMoxelAsk({
      settings: () => testModelSettings(),
      createProvider: createProviders({ account, fetch, env: {} }),
      talkTurnId: () => "6f1c2f4e-1111-4222-8333-444455556666",
      clock: systemClock,
    }),
    // The locator catches errors, logs them and returns null, so failing here reports the cause
    // instead of a mismatched null.
    log: (line) => expect.fail(line),
  });

  const [laptop, desk] = createDesktopPort(desktop, createPainter(desktop)).displays();
  const bold = desktop.find("Bold")?.at;
  if (!laptop || !desk || !bold) throw new Error("the letter is not in sight");
  // Both calls are made before either is awaited. The second finds the first's pending promise
  // under the same display id and label; once that promise settles its entry is deleted, and a new
  // call would ask again.
  const looks = [locate("Bold", null, laptop), locate("Bold", null, laptop)];
  const { x, y, width, height } = bold;
  // The expected box is Bold's place on the desktop times 2, the laptop's pixels per unit.
  const bbox = { x: 2 * x, y: 2 * y, w: 2 * width, h: 2 * height };
  expect(await Promise.all(looks)).toEqual(Array(2).fill({ bbox, confidence: 0.9, displayId: 1 }));
  expect(captureScreenshot).toHaveBeenCalledExactlyOnceWith({ displayId: 1 });
  // The display id is part of the sharing key, so this call makes its own request. The capture
  // count is checked before it because it takes another screenshot.
  expect(await locate("Bold", null, desk)).toMatchObject({
    bbox: null,
    reason: "it is on another display",
  });
});

test("gives the model the display's size in its own pixels", async () => {
  const ask = vi.fn<Ask>(async () => "");
  const locate = createVisionLocate({
    mayCapture: () => true,
    captureScreenshot: async () => PIXEL,
    ask,
    log() {},
  });
  // At a scale of 1.5, the size 1000 by 800 becomes 1500 by 1200; the display's offset origin must
  // not affect it.
  const bounds = { x: 1440, y: -300, width: 1000, height: 800 };
  await locate("Bold", null, {
    id: 2,
    label: "",
    bounds,
    workArea: bounds,
    size: bounds,
    scaleFactor: 1.5,
  });
  expect(JSON.stringify(ask.mock.calls[0]?.[0].gatewayPrompt)).toMatch(/1500\D+1200/);
});
