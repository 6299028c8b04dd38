/** Binds the server that serves the app to its own windows. */
import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';
import { DESKTOP_PORT } from '../../app/core/settings';

/** Stored data and sign-ins belong to the address with this port, so the shell waits for it before it takes another. */
export const DEFAULT_PORT = DESKTOP_PORT;
const TRIES = 8;
const OTHER_PORTS = 19;

const isTaken = (failure: unknown): boolean =>
  failure instanceof Error && 'code' in failure && failure.code === 'EADDRINUSE';

/** Rejects with the system's error if the port can't be used. */
export async function listen(handler: RequestListener, port: number, host: string): Promise<Server> {
  const server = createServer(handler);
  server.listen(port, host);
  await once(server, 'listening');
  // A later error, such as too many open files, must not end the process.
  server.on('error', failure => console.error('The local server reported an error', failure));
  return server;
}

export interface LocalServer {
  port: number;
  /** The fallback port in use because the usual one was taken, or null. */
  busy: number | null;
  /** Resolves to true if another program has the same port on the IPv6 loopback address. */
  loopbackShared: Promise<boolean>;
  close: () => Promise<void>;
}

interface Options {
  port?: number;
  /** The pause before the second try, in ms. It grows by as much with each try. */
  pause?: number;
}

/** Starts the server on the usual port, which a closing shell may still hold, or else on one of the next. */
export async function startServer(
  handler: RequestListener,
  { port: usual = DEFAULT_PORT, pause = 250 }: Options = {},
): Promise<LocalServer> {
  const taken = async (port: number): Promise<Server | null> => {
    try {
      return await listen(handler, port, '127.0.0.1');
    } catch (failure) {
      if (isTaken(failure)) return null;
      throw failure;
    }
  };
  const started = (asked: number, server: Server): LocalServer => {
    // Tests ask for port 0, which stands for any free one.
    const { port } = server.address() as AddressInfo;
    const second = listen(handler, port, '::1');
    return {
      port,
      busy: asked === usual ? null : port,
      // A system without IPv6 has no such address, and then nobody else answers there.
      loopbackShared: second.then(() => false, isTaken),
      close: async () => {
        for (const open of [server, await second.catch(() => null)]) {
          open?.closeAllConnections();
          if (open) await promisify(open.close.bind(open))();
        }
      },
    };
  };

  for (let attempt = 1; attempt <= TRIES; attempt++) {
    const server = await taken(usual);
    if (server) return started(usual, server);
    await delay(pause * attempt);
  }
  for (let port = usual + 1; port <= usual + OTHER_PORTS; port++) {
    const server = await taken(port);
    if (server) return started(port, server);
  }
  throw new Error('No free local port for Zarn');
}
