/**
 * Takes in the sound of transcription jobs, piece by piece, and keeps it for those who made them. Nothing listens to it
 * here: jobs stay as they were made.
 */
import { createHmac, randomUUID } from 'node:crypto';
import { fieldsOf, numberFrom } from '../../../apps/desktop/src/domain/unknown-value';
import type { Cloud } from '../cloud';
import { memory, refuse, type RestFamily, withOwn } from './family';

interface Job {
  readonly id: string;
  readonly ownerId: string;
  readonly totalChunks: number;
  readonly chunks: Set<number>;
  readonly parts: Blob[];
  /** Of the original, once its first part has come. */
  totalParts: number | undefined;
}

const jobsOf = memory(() => new Map<string, Job>());

export const transcribe: RestFamily = {
  'POST /v1/transcribe/jobs': async ({ request, account, cloud }) => {
    const totalChunks = numberFrom(fieldsOf(await request.json())['total_chunks']) ?? 0;
    const chunks = new Set<number>();
    const job: Job = { id: randomUUID(), ownerId: account.id, totalChunks, chunks, parts: [], totalParts: undefined };
    jobsOf(cloud).set(job.id, job);
    return Response.json(recordOf(job, request));
  },
  'GET /v1/transcribe/jobs/:id': withOwn(jobsOf, (job, { request }) => Response.json(recordOf(job, request))),
  'DELETE /v1/transcribe/jobs/:id': withOwn(jobsOf, (job, { cloud }) => {
    jobsOf(cloud).delete(job.id);
    return new Response(null, { status: 204 });
  }),
  'POST /v1/transcribe/jobs/:id/chunks/upload': withOwn(jobsOf, async (job, { request }) => {
    const index = numberFrom((await request.formData()).get('index'));
    if (index === undefined || index >= job.totalChunks)
      return refuse(422, 'UNKNOWN_CHUNK', 'The job has no such chunk.');
    job.chunks.add(index);
    return Response.json({ ok: true });
  }),
  'GET /v1/transcribe/jobs/:id/uploads': withOwn(jobsOf, (job, { request }) => {
    const start = numberFrom(new URL(request.url).searchParams.get('start')) ?? 0;
    const indexes = Array.from({ length: job.totalChunks }, (_, index) => index);
    return Response.json({
      total_chunks: job.totalChunks,
      next_start: job.totalChunks,
      missing_chunks: indexes.filter((index) => index >= start && !job.chunks.has(index)),
      original_ready: isWhole(job),
      original_parts: job.parts.length,
      audio_url: audioUrl(job, request),
    });
  }),
  'POST /v1/transcribe/jobs/:id/audio/original': withOwn(jobsOf, async (job, { request }) => {
    const form = await request.formData();
    const index = numberFrom(form.get('part_index')) ?? 0;
    const audio = form.get('audio');
    if (!(audio instanceof File)) return refuse(422, 'NO_AUDIO', 'The part holds no audio.');
    if (index > job.parts.length) return refuse(409, 'PART_MISSING', 'previous original audio part is missing');
    job.parts[index] = audio;
    job.totalParts = numberFrom(form.get('total_parts'));
    return Response.json({ ok: true, storage_path: job.id, bytes: audio.size, audio_url: audioUrl(job, request) });
  }),
  'GET /v1/transcribe/audio-url': ({ request, account, cloud }) => {
    const path = new URL(request.url).searchParams.get('path') ?? '';
    const isOwn = path.startsWith(`${account.id}/`) && keptAudio(cloud, path);
    if (!isOwn) return refuse(404, 'TRANSCRIBE_AUDIO_NOT_FOUND', 'This recording no longer exists');
    const exp = String(cloud.now() + SIGNED_SECONDS * 1_000);
    const signed = new URL(AUDIO_PATH + path, request.url);
    signed.search = String(new URLSearchParams({ exp, sig: signatureOf(cloud, path, exp) }));
    return Response.json({ url: signed.href, expires_in: SIGNED_SECONDS });
  },
};

export const AUDIO_PATH = '/v1/transcribe/audio/';
const SIGNED_SECONDS = 600;
const secretOf = memory(() => randomUUID());

/** Gives the sound, or the part that a player asks for, to whoever has a signed address that still holds. */
export function answerRecording(cloud: Cloud, request: Request): Response {
  const { pathname, searchParams } = new URL(request.url);
  const path = decodeURIComponent(pathname.slice(AUDIO_PATH.length));
  const exp = searchParams.get('exp') ?? '';
  const isValid = searchParams.get('sig') === signatureOf(cloud, path, exp) && Number(exp) > cloud.now();
  if (!isValid) return refuse(403, 'SIGNATURE_EXPIRED', 'The address has run out.');
  const audio = keptAudio(cloud, path);
  return audio ? partOf(audio, request) : refuse(404, 'NOT_FOUND', 'There is no such recording.');
}

function signatureOf(cloud: Cloud, path: string, exp: string): string {
  return createHmac('sha256', secretOf(cloud)).update(`${path} ${exp}`).digest('hex');
}

function keptAudio(cloud: Cloud, path: string): Blob | undefined {
  const [ownerId, id = ''] = path.split('/');
  const job = jobsOf(cloud).get(id);
  if (!job || job.ownerId !== ownerId || !isWhole(job)) return undefined;
  return new Blob(job.parts, { type: job.parts[0]?.type });
}

const MOST_PART_BYTES = 256 * 1024;

/** Without parts a browser plays every recording from its start. It comes again for the rest, as with any long one. */
function partOf(audio: Blob, request: Request): Response {
  const headers = { 'accept-ranges': 'bytes' };
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '') ?? [];
  if (from === undefined) return new Response(audio, { headers });
  const end = Math.min(to ? Number(to) + 1 : Infinity, Number(from) + MOST_PART_BYTES, audio.size);
  const range = `bytes ${from}-${end - 1}/${audio.size}`;
  const part = audio.slice(Number(from), end, audio.type);
  return new Response(part, { status: 206, headers: { ...headers, 'content-range': range } });
}

function recordOf(job: Job, request: Request) {
  const { id, totalChunks } = job;
  const audio_url = audioUrl(job, request);
  return { id, status: 'pending', total_chunks: totalChunks, processed_chunks: 0, audio_url };
}

function isWhole({ parts, totalParts }: Job): boolean {
  return parts.length === totalParts;
}

/** As it stands in notes. To hear it, the person asks for a signed one. */
function audioUrl(job: Job, { url }: Request): string | null {
  return isWhole(job) ? new URL(`${AUDIO_PATH}${job.ownerId}/${job.id}`, url).href : null;
}
