import type { ServerResponse } from 'node:http';
import { readBytes } from './folder';

/** For pictures in notes: an image element tells no origin. The first of the places that has a file gives it. */
export async function sendVaultFile(
  response: ServerResponse,
  root = '',
  [relPath = '', ...others]: readonly string[],
): Promise<void> {
  const bytes = root === '' ? null : await readBytes(root, relPath).catch(() => null);
  if (!bytes && others.length > 0) return sendVaultFile(response, root, others);
  // A drawing in a vault may hold scripts, which then run nowhere.
  response.setHeader('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'; sandbox");
  if (relPath.toLowerCase().endsWith('.svg')) response.setHeader('content-type', 'image/svg+xml');
  response.writeHead(bytes ? 200 : 404).end(bytes ?? undefined);
}
