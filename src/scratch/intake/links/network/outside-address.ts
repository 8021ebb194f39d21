/** Decides which addresses a link may lead to. Addresses of this computer and of its local network are refused. */
import { lookup as systemLookup } from 'node:dns/promises';
import { isIP, isIPv4, isIPv6 } from 'node:net';
import { unlessAborted } from '#kit/time-limit.ts';

const LINK_PORTS = ['80', '443', '8080', '8443'];

const REFUSED_IPV4 = [
  '0.0.0.0/8', // this network
  '10.0.0.0/8', // private
  '100.64.0.0/10', // carrier-grade NAT
  '127.0.0.0/8', // loopback
  '169.254.0.0/16', // link-local
  '172.16.0.0/12', // private
  '192.0.0.0/24', // protocol assignments
  '192.0.2.0/24', // documentation
  '192.88.99.0/24', // 6to4 relays
  '192.168.0.0/16', // private
  '198.18.0.0/15', // benchmarks
  '198.51.100.0/24', // documentation
  '203.0.113.0/24', // documentation
  '224.0.0.0/3', // multicast, reserved, broadcast
];

const REFUSED_IPV6 = [
  '64:ff9b:1::/48', // local NAT64
  '100::/64', // discarded
  '2001::/32', // Teredo
  '2001:db8::/32', // documentation
  'fc00::/7', // unique local
  'fe80::/10', // link-local
  'fec0::/10', // site-local
  'ff00::/8', // multicast
];

/**
 * These prefixes contain an IPv4 address, which is checked instead. "::" and "::1" are refused as 0.0.0.0 and 0.0.0.1.
 */
const IPV4_CARRIERS = ['::ffff:0:0/96', '::ffff:0:0:0/96', '::/96', '64:ff9b::/96', '2002::/16'];

export interface ResolvedAddress {
  address: string;
  family: 4 | 6;
}

/** Returns every address of a host. */
export type Lookup = (host: string) => Promise<readonly { address?: string }[]>;

export const defaultLookup: Lookup = (host) => systemLookup(host, { all: true, verbatim: true });

/** Converts a valid address to a string of 32 or 128 binary digits. */
function bitsOf(address: string): string {
  const binary = (value: number, digits: number) => value.toString(2).padStart(digits, '0');
  if (isIPv4(address)) return address.split('.').reduce((bits, byte) => bits + binary(Number(byte), 8), '');
  // The URL parser rewrites an IPv4 ending in dotted form as two groups.
  const [head = '', tail = ''] = unbracketed(new URL(`http://[${address}]`).hostname)
    .split('::')
    .map((half) => (half.match(/\w+/g) ?? []).map((group) => binary(Number(`0x${group}`), 16)).join(''));
  return head + tail.padStart(128 - head.length, '0');
}

const unbracketed = (host: string) => host.replace(/^\[|\]$/g, '');

const prefixesOf = (ranges: readonly string[]) =>
  ranges.map((range) => range.split('/')).map(([first, length]) => bitsOf(first!).slice(0, Number(length)));

const PREFIXES = {
  ipv4: prefixesOf(REFUSED_IPV4),
  ipv6: prefixesOf(REFUSED_IPV6),
  carriers: prefixesOf(IPV4_CARRIERS),
};

/** Returns true for a text that is no address. */
export function isPrivateAddress(text: string): boolean {
  const written = unbracketed(text.trim());
  const address = written.includes(':') ? written.split('%')[0]! : written;
  if (!isIP(address)) return true;
  const bits = bitsOf(address);
  const prefixIn = (prefixes: string[], from = 0) => prefixes.find((prefix) => bits.startsWith(prefix, from));
  if (isIPv4(address)) return prefixIn(PREFIXES.ipv4) !== undefined;
  const carrier = prefixIn(PREFIXES.carriers);
  return (carrier ? prefixIn(PREFIXES.ipv4, carrier.length) : prefixIn(PREFIXES.ipv6)) !== undefined;
}

/**
 * Checks every address before it is loaded, and returns null when it is refused. Hosts given as numbers are accepted
 * here and checked when they are resolved.
 */
export function outsideUrl(text: string, base?: string): URL | null {
  if (!URL.canParse(text, base)) return null;
  const url = new URL(text, base);
  const host = url.hostname.replace(/\.$/, '');
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return null;
  if (url.username || url.password || (url.port && !LINK_PORTS.includes(url.port))) return null;
  if (!host || host === 'localhost' || host.endsWith('.localhost')) return null;
  url.hash = '';
  return url;
}

/** A single local address is enough to refuse the whole host. */
export async function resolveOutside(
  host: string,
  lookup: Lookup,
  signal: AbortSignal,
): Promise<ResolvedAddress[] | 'blocked' | 'failed'> {
  const name = unbracketed(host);
  try {
    const found = isIP(name) ? [{ address: name }] : await unlessAborted(lookup(name), signal);
    const addresses = found.flatMap(({ address }) => address || []);
    if (addresses.length === 0) return 'failed';
    if (addresses.some(isPrivateAddress)) return 'blocked';
    return addresses.map((address) => ({ address, family: isIPv6(address) ? 6 : 4 }));
  } catch {
    return 'failed';
  }
}
