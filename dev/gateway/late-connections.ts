/**
 * NAME     late-connections: a slow network between the app and the gateway
 * PURPOSE  Over a phone's hotspot a connection takes a second, and the server's name also has an IPv6 address that this
 *          network can't reach.
 * SCOPE    Exports delayConnections, for tests in the app's own process.
 * NOTES    Linux drops the request for a connection while the server's queue is full. The client repeats it after a second.
 */
import { spawn } from "node:child_process";
import dns from "node:dns";
import { once } from "node:events";
import { connect } from "node:net";

const QUEUE = 1;
/** Passes connections on to the gateway, but takes none before it has read its first line of input. */
const DOOR = `
  const { connect, createServer } = require("node:net");
  const { readSync, writeSync } = require("node:fs");
  const server = createServer((socket) => {
    const gateway = connect(Number(process.argv[1]), "127.0.0.1");
    for (const end of [socket, gateway]) end.on("error", () => {});
    socket.pipe(gateway).pipe(socket);
  });
  server.listen({ port: 0, host: "127.0.0.1", backlog: ${QUEUE} }, () => {
    writeSync(1, String(server.address().port));
    readSync(0, Buffer.alloc(1));
  });`;

export interface SlowNetwork {
  /** An origin whose first connection is taken a second late. */
  readonly origin: string;
  close(): void;
}

export async function delayConnections(gateway: { origin: string }): Promise<SlowNetwork> {
  const door = spawn(process.execPath, ["-e", DOOR, new URL(gateway.origin).port], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const port = Number(String(await once(door.stdout, "data")));
  const queued = Array.from({ length: QUEUE + 1 }, () => connect(port, "127.0.0.1"));
  await Promise.all(queued.map((socket) => once(socket, "connect")));
  for (const socket of queued) socket.on("error", () => {}); // the door closes before them

  const { lookup } = dns;
  const addresses = [
    { address: "127.0.0.1", family: 4 },
    { address: "::1", family: 6 },
  ];
  dns.lookup = ((_host: string, _options: unknown, found: (...result: unknown[]) => void) => {
    found(null, addresses);
    setImmediate(() => door.stdin.write("\n")); // the first request has been dropped by now
  }) as typeof dns.lookup;
  return {
    origin: `http://localhost:${port}`,
    close() {
      dns.lookup = lookup;
      for (const socket of queued) socket.destroy();
      door.kill();
    },
  };
}
