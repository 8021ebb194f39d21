/**
 * The hidden window's only connection to the network. It is a SOCKS 5 proxy, so the browser passes a name and a port
 * for every connection and never learns an address. Addresses are checked by the same rules as for direct downloads.
 */
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import type { LinkNetwork } from './link-network.ts';
import { outsideUrl, resolveOutside } from './outside-address.ts';

type Network = Pick<LinkNetwork, 'lookup' | 'connect'>;

const VERSION = 5;
const NO_LOGIN = 0;
const CONNECT = 1;
/** Address type for a name. The browser uses it for numeric addresses as well. */
const BY_NAME = 3;
const GRANTED = 0;
const REFUSED = 2;

const reply = (code: number) => Buffer.from([VERSION, code, 0, 1, 0, 0, 0, 0, 0, 0]);

async function take(client: Socket, count: number, signal: AbortSignal): Promise<Buffer> {
  for (;;) {
    const bytes: Buffer | null = client.read(count);
    if (bytes?.length === count) return bytes;
    if (bytes) throw new Error('cut off');
    await once(client, 'readable', { signal });
  }
}

/** Returns null for anything but a request to connect to a name. */
async function readWish(client: Socket, signal: AbortSignal) {
  const [version, methods] = await take(client, 2, signal);
  if (version !== VERSION || !methods) return null;
  await take(client, methods, signal);
  client.write(Buffer.from([VERSION, NO_LOGIN]));
  const [, command, , form, length] = await take(client, 5, signal);
  if (command !== CONNECT || form !== BY_NAME || !length) return null;
  const target = await take(client, length + 2, signal);
  return { host: target.toString('latin1', 0, length), port: target.readUInt16BE(length) };
}

async function serve(client: Socket, network: Network): Promise<void> {
  const gone = new AbortController();
  const { signal } = gone;
  client.once('close', () => gone.abort());
  const refuse = () => void client.end(reply(REFUSED), () => client.destroy());

  const wish = await readWish(client, signal);
  if (!wish) return refuse();
  const url = outsideUrl(`http://${/^[^[]*:/.test(wish.host) ? `[${wish.host}]` : wish.host}:${wish.port}`);
  if (!url) return refuse();
  const addresses = await resolveOutside(url.hostname, network.lookup, signal);
  if (typeof addresses === 'string' || signal.aborted) return refuse();

  // Uses the port from the checked address, whatever the requested name contained.
  const site = network.connect(addresses, Number(url.port || 80));
  site.on('error', () => client.destroy());
  client.once('close', () => site.destroy());
  await once(site, 'connect', { signal });
  client.write(reply(GRANTED));
  client.pipe(site).pipe(client);
}

/** Returns the proxy's port on 127.0.0.1. The proxy doesn't keep the process running. */
export async function startGuardProxy(network: Network): Promise<number> {
  const server = createServer((client) => {
    client.on('error', () => {});
    serve(client, network).catch(() => client.destroy());
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  return (server.address() as AddressInfo).port;
}
