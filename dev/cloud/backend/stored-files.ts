/** The addresses under which the bytes of files go up to the reactive backend and come back. */
import { randomUUID } from 'node:crypto';
import type { Cloud } from '../cloud';

export const UPLOAD_PATH = '/api/storage/upload';
export const FILES_PATH = '/api/storage/';

export async function answerStoredFile({ files }: Cloud, request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  if (request.method === 'POST' && pathname === UPLOAD_PATH) {
    const storageId = randomUUID();
    files.set(storageId, await request.blob());
    return Response.json({ storageId });
  }
  const file = files.get(pathname.slice(FILES_PATH.length));
  return file ? new Response(file) : new Response(null, { status: 404 });
}
