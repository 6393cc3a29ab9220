/**
 * NAME     loopback-server: a real web server for one test
 * PURPOSE  Clients are tested over real connections, on a port that the system chooses.
 * SCOPE    Exports listenOnLoopback. The test must close the server.
 */
import { createServer, type RequestListener, type Server } from "node:http";

export interface LoopbackServer {
  /** "http://127.0.0.1:PORT" */
  readonly origin: string;
  readonly on: Server["on"];
  close(): Promise<void>;
}

/** `host` may be another loopback address, such as 127.0.0.2. */
export async function listenOnLoopback(
  answer: RequestListener,
  host = "127.0.0.1",
): Promise<LoopbackServer> {
  const server = createServer(answer);
  await new Promise<void>((done, fail) => server.once("error", fail).listen(0, host, done));
  const address = server.address();
  if (!address || typeof address === "string") throw new Error("the server has no port");
  return {
    origin: `http://${host}:${address.port}`,
    on: server.on.bind(server),
    close() {
      server.closeAllConnections();
      return new Promise((done) => server.close(() => done()));
    },
  };
}
