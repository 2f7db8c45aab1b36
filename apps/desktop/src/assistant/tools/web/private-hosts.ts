/**
 * Tells addresses of this device, of its network and of company networks from public ones. Whatever isn't clearly public is private,
 * because behind those stand routers, printers and servers that trust whoever is in the house.
 */

const PRIVATE_NAME = /(?:^|\.)(?:localhost|local|localdomain|internal|home\.arpa|lan|intranet)$/;

/** `host` is a name or an address, as it stands in a URL. */
export function isPrivateHost(host: string): boolean {
  const name = host.trim().toLowerCase().replace(/\.+$/, '');
  if (name === '') return true;
  if (name.includes(':') || /^[\d.]+$/.test(name)) return isPrivateIpLiteral(name);
  // A single word is found by the network of the house alone.
  return !name.includes('.') || PRIVATE_NAME.test(name);
}

export function isPrivateIpLiteral(literal: string): boolean {
  const address = literal.replace(/^\[|\]$/g, '').replace(/%.*$/s, '');
  const v4 = parseIpv4(address);
  if (v4) return isPrivateIpv4(v4);
  const v6 = parseIpv6(address);
  return !v6 || isPrivateIpv6(v6);
}

type Bytes4 = readonly [number, number, number, number];

function parseIpv4(text: string): Bytes4 | null {
  const parts = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/.exec(text)?.slice(1).map(Number);
  return parts?.every((part) => part <= 255) ? (parts as unknown as Bytes4) : null;
}

function isPrivateIpv4([a, b, c]: Bytes4): boolean {
  return (
    [0, 10, 127].includes(a) ||
    (a === 100 && b >= 64 && b <= 127) ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && (b === 168 || (b === 0 && (c === 0 || c === 2)))) ||
    (a === 198 && (b === 18 || b === 19 || (b === 51 && c === 100))) ||
    (a === 203 && b === 0 && c === 113) ||
    a >= 224
  );
}

/** The eight groups of an IPv6 address, or null for any other text. */
function parseIpv6(text: string): readonly number[] | null {
  const lastPart = text.slice(text.lastIndexOf(':') + 1);
  if (lastPart.includes('.')) {
    const v4 = parseIpv4(lastPart);
    if (!v4) return null;
    const [a, b, c, d] = v4;
    const groups = [a * 256 + b, c * 256 + d].map((group) => group.toString(16)).join(':');
    return parseIpv6(text.slice(0, -lastPart.length) + groups);
  }
  const sides = text.split('::').map((side) => (side === '' ? [] : side.split(':')));
  const [before = [], after] = sides;
  const written = [...before, ...(after ?? [])];
  const isFull = after ? written.length < 8 : written.length === 8;
  if (sides.length > 2 || !isFull || !written.every((group) => /^[\da-f]{1,4}$/i.test(group))) return null;
  const zeros = Array<string>(8 - written.length).fill('0');
  return [...before, ...zeros, ...(after ?? [])].map((group) => Number.parseInt(group, 16));
}

function isPrivateIpv6(groups: readonly number[]): boolean {
  const [g0 = 0, g1 = 0, g2 = 0, , , g5 = 0, g6 = 0, g7 = 0] = groups;
  const isZero = (from: number, to: number) => groups.slice(from, to).every((group) => group === 0);
  const isMapped = isZero(0, 5) && g5 === 0xffff;
  const isNat64 = g0 === 0x64 && g1 === 0xff9b && isZero(2, 6);
  if (isMapped || isNat64) return isPrivateIpv4(ipv4In(g6, g7));
  if (g0 === 0x2002) return isPrivateIpv4(ipv4In(g1, g2));
  if ((g0 & 0xe000) !== 0x2000) return true;
  return g0 === 0x2001 && (g1 === 0x0db8 || g1 < 0x0200);
}

function ipv4In(high: number, low: number): Bytes4 {
  return [high >> 8, high & 255, low >> 8, low & 255];
}
