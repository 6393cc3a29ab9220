/**
 * NAME     server: serves the viewer page on loopback
 * PURPOSE  Any browser on this computer can show and operate a development run.
 * SCOPE    serveViewer
 * NOTES    Every request must carry the secret in its path and name the loopback host.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { extname, join } from "node:path";
import { text as readText } from "node:stream/consumers";
import { desktopPage } from "#dev/desktop/picture.ts";
import { bundlePage } from "../bridge-scripts.ts";
import { projectRoot } from "../project-root.ts";
import { createActions, type ViewerDeps } from "./actions.ts";
import { OPENED_FILE, shownTypeOf } from "./opened.ts";
import { streamUpdates } from "./stream.ts";

export interface Endpoint {
  port: number;
  secret: string;
}

const PAGE_FOLDER = "dev/shell/viewer/page";
const FILES = new Map([
  ["", `${PAGE_FOLDER}/index.html`],
  ["page.css", `${PAGE_FOLDER}/page.css`],
  ["icon.ico", "app/renderer/lib/panel/tray-icon.ico"],
]);
/** The frame in which the viewer page draws a simulated display. */
const DESKTOP = "desktop.html";
const TYPES = new Map([
  [".html", "text/html; charset=utf-8"],
  [".css", "text/css"],
  [".js", "text/javascript"],
  [".woff2", "font/woff2"],
]);

/** Pass the endpoint of the previous process to let its open page reconnect. */
export async function serveViewer(deps: ViewerDeps, previous?: Endpoint): Promise<Endpoint> {
  const secret = previous?.secret ?? randomBytes(12).toString("hex");
  const actions = createActions(deps);
  const script = await bundlePage(join(projectRoot(), PAGE_FOLDER, "boot.ts"));
  const server = createServer((request, response) => {
    respond(request, response).catch((error: unknown) => {
      deps.dev.host.log(`viewer: ${String(error)}`);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  try {
    await once(server.listen(previous?.port ?? 0, "127.0.0.1").unref(), "listening");
  } catch {
    await once(server.listen(0, "127.0.0.1"), "listening"); // the old port was taken meanwhile
  }
  const address = server.address();
  const port = typeof address === "object" && address ? address.port : 0;
  return { port, secret };

  async function bodyOf(name: string, file?: string): Promise<Buffer | string | undefined> {
    if (name === "page.js") return script;
    if (name === DESKTOP) return desktopPage();
    return file && readFile(join(projectRoot(), file));
  }

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, key, ...rest] = (request.url ?? "").split("/");
    const name = rest.join("/");
    if (key !== secret || request.headers.host !== `127.0.0.1:${port}`)
      return void response.writeHead(404).end();
    if (name === "updates") {
      await streamUpdates(deps, actions, response);
      return actions.perform({ is: "release-keys" });
    }
    if (name === "action") {
      await actions.perform(JSON.parse(await readText(request)));
      return void response.writeHead(204).end();
    }
    if (name === OPENED_FILE) {
      const path = deps.dev.controls.opened.at(-1) ?? "";
      const type = shownTypeOf(path);
      if (!type) return void response.writeHead(404).end();
      return void response.writeHead(200, { "Content-Type": type }).end(await readFile(path));
    }
    const inLook = /^(look|fonts)\/[\w-]+\.\w+$/.test(name) ? `app/renderer/${name}` : undefined;
    const file = FILES.get(name) ?? inLook;
    const body = await bodyOf(name, file);
    if (!body) return void response.writeHead(404).end();
    const type = TYPES.get(extname(file ?? name)) ?? "application/octet-stream";
    response.writeHead(200, { "Content-Type": type }).end(body);
  }
}
