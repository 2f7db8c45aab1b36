/** Takes in the sound of transcription jobs, piece by piece. Nothing listens to it here: jobs stay as they were made. */
import { randomUUID } from 'node:crypto';
import { fieldsOf, numberFrom } from '../../../apps/desktop/src/domain/unknown-value';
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
    return Response.json(recordOf(job));
  },
  'GET /v1/transcribe/jobs/:id': withOwn(jobsOf, (job) => Response.json(recordOf(job))),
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
      audio_url: audioUrl(job),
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
    return Response.json({ ok: true, storage_path: job.id, bytes: audio.size, audio_url: audioUrl(job) });
  }),
  'GET /v1/transcribe/jobs/:id/audio': withOwn(jobsOf, (job) =>
    isWhole(job) ? new Response(new Blob(job.parts)) : refuse(404, 'NO_AUDIO', 'The original has not come yet.'),
  ),
};

function recordOf(job: Job) {
  const { id, totalChunks } = job;
  return { id, status: 'pending', total_chunks: totalChunks, processed_chunks: 0, audio_url: audioUrl(job) };
}

function isWhole({ parts, totalParts }: Job): boolean {
  return parts.length === totalParts;
}

/** Wants the person's token, as everything here. */
function audioUrl(job: Job): string | null {
  return isWhole(job) ? `/v1/transcribe/jobs/${job.id}/audio` : null;
}
