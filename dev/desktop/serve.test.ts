import { connect as dial } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { pressKeys } from "#dev/test-kit/at-desktop.ts";
import { connectDesktop, type RemoteEvent } from "./connect.ts";
import { createDesktop } from "./desktop.ts";
import { scenes } from "./scenes.ts";
import { serveDesktop } from "./serve.ts";

async function serveCharts() {
  const desktop = createDesktop(scenes.charts);
  const server = await serveDesktop(desktop);
  onTestFinished(() => server.close());
  return { desktop, address: server.address };
}

test("a change made by one process is visible and reported to the others", async () => {
  const { desktop, address } = await serveCharts();
  const [one, other] = await Promise.all([connectDesktop(address), connectDesktop(address)]);
  const heard: RemoteEvent[] = [];
  other.on((event) => heard.push(event));
  const share = await one.call("find", "Share");
  const at = { x: (share?.at.x ?? 0) + 9, y: (share?.at.y ?? 0) + 9 };
  await one.call("press", at, {});
  await one.call("release", at, {});
  expect((await other.call("readApp"))?.windows[0]?.title).toBe("Share “Visitors”");
  expect(heard).toContainEqual({ is: "press", at, button: "left", by: "helper" });
  expect(desktop.state.order[0]).toBe("charts-share");
  await expect(one.call("raiseWindow", 1)).resolves.toBe(false);
});

test("keys that a helper intercepts reach no app until it disconnects", async () => {
  const { desktop, address } = await serveCharts();
  const tap = await connectDesktop(address);
  await tap.hold({ shortcuts: [["cmd", "shift", "s"]] });
  const chord = () => {
    pressKeys(desktop, "cmd", "shift", "s");
    return desktop.state.order.includes("charts-share");
  };
  expect(chord()).toBe(false);
  tap.close();
  await expect.poll(chord).toBe(true);
});

test("a call to a desktop that has gone fails at once", async () => {
  const server = await serveDesktop(createDesktop(scenes.charts));
  const desk = await connectDesktop(server.address);
  await server.close();
  await desk.gone;
  await expect(desk.call("displays")).rejects.toThrow("has gone");
});

test("an HTTP request to the port gets no response", async () => {
  const { address } = await serveCharts();
  const socket = dial(Number(address.split(":")[1]), "127.0.0.1");
  let heard = "";
  socket.on("data", (chunk) => (heard += chunk.toString()));
  socket.write("POST / HTTP/1.1\r\nHost: x\r\n\r\n");
  await new Promise((done) => socket.once("close", done));
  expect(heard).toBe("");
});
