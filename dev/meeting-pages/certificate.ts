/**
 * A key and a certificate for one run, signed by itself and written nowhere. The browser of the stand-ins is told to
 * take any certificate; this one only has to be readable.
 */
import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';

export interface Identity {
  readonly key: string;
  readonly cert: string;
  /** The public key alone, in DER. */
  readonly publicKey: Buffer;
}

const TAG = { integer: 0x02, bits: 0x03, oid: 0x06, text: 0x0c, time: 0x17, sequence: 0x30, set: 0x31 } as const;
/** ecdsa-with-SHA256 and commonName. */
const SIGNATURE = Buffer.from('2a8648ce3d040302', 'hex');
const COMMON_NAME = Buffer.from('550403', 'hex');

export function makeIdentity(): Identity {
  const { privateKey, publicKey: pair } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const publicKey = pair.export({ type: 'spki', format: 'der' });
  const algorithm = der('sequence', der('oid', SIGNATURE));
  const name = der(
    'sequence',
    der('set', der('sequence', der('oid', COMMON_NAME), der('text', Buffer.from('Meeting stand-ins')))),
  );
  const facts = der(
    'sequence',
    der('integer', Buffer.from([1]), randomBytes(8)),
    algorithm,
    name,
    der('sequence', time(-1), time(1)),
    name,
    publicKey,
  );
  const noSpareBits = Buffer.from([0]);
  const cert = der('sequence', facts, algorithm, der('bits', noSpareBits, sign('sha256', facts, privateKey)));
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${cert.toString('base64')}\n-----END CERTIFICATE-----\n`,
    publicKey,
  };
}

function der(tag: keyof typeof TAG, ...parts: readonly Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const { length } = content;
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.concat([Buffer.from([TAG[tag], ...size]), content]);
}

/** So many days from now, as YYMMDDhhmmssZ. */
function time(days: number): Buffer {
  const digits = new Date(Date.now() + days * 86_400_000).toISOString().replace(/\D/g, '').slice(2, 14);
  return der('time', Buffer.from(`${digits}Z`));
}
