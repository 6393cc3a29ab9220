import { once } from "node:events";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { WebSocketServer } from "ws";
import { type ConnectProxy, nameProxy, startProxy } from "#dev/test-kit/connect-proxy.ts";
import { openGuardedSocket } from "./guarded-socket.ts";

const VENDOR = "wss://api.cartesia.ai/tts/websocket";
/** Made for this test. No computer trusts it. */
const CERTIFICATE = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgwfhjcV52NsG/79Ah
ZjYS3muMbXV0AkghNNaM+0gohjyhRANCAAT459SS34Lbr35Z6aBgUZC0k88PzBLR
kY26ulwJEatQzrt68cs/2qgBdV621xGq9oaFg6Wy+6eS1r8PLn0be64O
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBpzCCAU2gAwIBAgIUeuotHibdt82D/MjP2qK7JIIyvqUwCgYIKoZIzj0EAwIw
GjEYMBYGA1UEAwwPYXBpLmNhcnRlc2lhLmFpMCAXDTI3MDEwMTEzMzA0MVoYDzIx
MjYxMjA4MTMzMDQxWjAaMRgwFgYDVQQDDA9hcGkuY2FydGVzaWEuYWkwWTATBgcq
hkjOPQIBBggqhkjOPQMBBwNCAAT459SS34Lbr35Z6aBgUZC0k88PzBLRkY26ulwJ
EatQzrt68cs/2qgBdV621xGq9oaFg6Wy+6eS1r8PLn0be64Oo28wbTAdBgNVHQ4E
FgQUjZRMttJ8zYEAmVPpjjT8IvrA/IQwHwYDVR0jBBgwFoAUjZRMttJ8zYEAmVPp
jjT8IvrA/IQwDwYDVR0TAQH/BAUwAwEB/zAaBgNVHREEEzARgg9hcGkuY2FydGVz
aWEuYWkwCgYIKoZIzj0EAwIDSAAwRQIgQ7Dk0HGXpSHGvxJX2otFGIUZhED4EeC8
q2xJtMrbwCsCIQDXhDBSRXGNmZ4hZNqN4Vn6SjFH4eCC/RddQ5sISuwnRA==
-----END CERTIFICATE-----`,
};

afterEach(() => void vi.unstubAllEnvs());

/** A vendor that repeats the key it was given, and a proxy to it. */
async function startVendor(): Promise<ConnectProxy & { port: number }> {
  const vendor = createServer(CERTIFICATE);
  const sockets = new WebSocketServer({ server: vendor });
  sockets.on("connection", (socket, { headers }) => socket.send(String(headers["x-api-key"])));
  await once(vendor.listen(0, "127.0.0.1"), "listening");
  const { port } = vendor.address() as AddressInfo;
  const proxy = await startProxy(port);
  onTestFinished(async () => {
    await proxy.close();
    vendor.close();
  });
  return { ...proxy, port };
}

async function firstWords(url: string): Promise<string> {
  const socket = openGuardedSocket(url, { "X-API-Key": "own" });
  const [words] = await once(socket, "message").finally(() => socket.terminate());
  return String(words);
}

test("a speech socket leaves through the first proxy of the system that works", async () => {
  const { host, asked } = await startVendor();
  nameProxy(`PROXY 127.0.0.1:1; PROXY ${host}; DIRECT`);
  await expect(firstWords(VENDOR)).rejects.toThrow("self-signed certificate");
  vi.stubEnv("NODE_TLS_REJECT_UNAUTHORIZED", "0");
  expect(await firstWords(VENDOR)).toBe("own");
  expect(asked).toEqual(["api.cartesia.ai:443", "api.cartesia.ai:443"]);
  nameProxy("PROXY 127.0.0.1:1");
  await expect(firstWords(VENDOR)).rejects.toThrow("no proxy"); // never directly, past the rule
});

test("a service on this computer is reached without the proxy", async () => {
  const { host, asked, port } = await startVendor();
  nameProxy(`PROXY ${host}`);
  vi.stubEnv("NODE_TLS_REJECT_UNAUTHORIZED", "0");
  expect(await firstWords(`wss://127.0.0.1:${port}/`)).toBe("own");
  expect(asked).toEqual([]);
});
