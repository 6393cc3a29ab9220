/**
 * NAME     fake-internet: answers at public addresses, without a network
 * PURPOSE  Code that may only connect to public hosts can be tested over real connections.
 * SCOPE    openInternet. Until `close`, this process's connections to a name in `names`, or to any IP address but
 *          127.0.0.1, go to the given server.
 */
import dns, { type LookupAddress } from "node:dns";
import { createServer, type RequestListener } from "node:http";
import { isIP, type LookupFunction, Socket, type TcpSocketConnectOpts } from "node:net";

export interface Internet {
  /** The addresses of the connections so far, in order. */
  readonly reached: string[];
  /** What each name resolves to. Change it between two lookups to move a host. */
  readonly names: Map<string, readonly string[]>;
  close(): Promise<void>;
}

/** Tell the hosts apart by the request's `host` header. */
export async function openInternet(answer: RequestListener): Promise<Internet> {
  const server = createServer(answer);
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const address = server.address();
  const port = typeof address === "object" ? (address?.port ?? 0) : 0;
  const reached: string[] = [];
  const names = new Map<string, readonly string[]>();

  const connect: typeof Socket.prototype.connect = Reflect.get(Socket.prototype, "connect");
  const { lookup } = dns.promises;
  Object.assign(dns.promises, {
    async lookup(host: string): Promise<LookupAddress[]> {
      const known = names.get(host);
      if (!known) throw new Error(`ENOTFOUND ${host}`);
      return known.map((ip) => ({ address: ip, family: isIP(ip) }));
    },
  });
  Socket.prototype.connect = function (this: Socket, ...args: unknown[]): Socket {
    const [first] = args.flat() as [TcpSocketConnectOpts];
    const { host = "", lookup: resolve } = first;
    const isOurs = names.has(host) || (isIP(host) !== 0 && host !== "127.0.0.1");
    if (!isOurs) return Reflect.apply(connect, this, args) as Socket;
    const toServer: LookupFunction = (name, options, callback) => {
      const arrive = (found: string | LookupAddress[]) => {
        const [to = ""] = typeof found === "string" ? [found] : found.map((it) => it.address);
        reached.push(to);
        if (options.all) callback(null, [{ address: "127.0.0.1", family: 4 }]);
        else callback(null, "127.0.0.1", 4);
      };
      if (isIP(host)) return arrive(host);
      if (!resolve) return callback(new Error("no lookup of its own"), "");
      resolve(name, options, (error, found) => (error ? callback(error, "") : arrive(found)));
    };
    return Reflect.apply(connect, this, [
      { ...first, host: "server.test", port, lookup: toServer },
    ]) as Socket;
  } as typeof connect;

  return {
    reached,
    names,
    close() {
      Socket.prototype.connect = connect;
      Object.assign(dns.promises, { lookup });
      server.closeAllConnections();
      return new Promise((done) => server.close(() => done()));
    },
  };
}
