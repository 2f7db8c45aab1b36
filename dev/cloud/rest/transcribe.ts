/**
 * Transcribes what it is sent: it takes in the sound of a job part by part, and writes down the number words that it hears. It keeps
 * each recording for who made it.
 */
import { createHmac, randomUUID } from 'node:crypto';
import { fieldsOf, numberFrom, textOrNull } from '../../../apps/desktop/src/domain/unknown-value';
import { type HeardRecording, listen, speakerOf, wordsIn } from '../../sound/listen';
import type { Cloud } from '../cloud';
import { memory, refuse, type RestFamily, withOwn } from './family';

/**
 * The routes must be called in order: upload all parts, split, run until done equals pieces, then
 * ask for the result. Each step refuses with 409 while the one before it is missing.
 */
export interface TranscriptionJob {
  readonly id: string;
  readonly ownerId: string;
  readonly hasSpeakers: boolean;
  readonly parts: Blob[];
  /** Of the original, once its first part has come. */
  totalParts: number | undefined;
  /** Once the recording was cut into pieces. */
  heard?: Promise<HeardRecording>;
  /**
   * Zero means not split yet. The pieces are only counted; the recording itself is never cut.
   */
  pieces: number;
  done: number;
}

/** In seconds. */
const PIECE = 60;

/**
 * Open to other modules, because the job made from a link is put in here too.
 */
export const jobsOf = memory(() => new Map<string, TranscriptionJob>());
/** By the account and the key that the client gave. */
const jobsByKey = memory(() => new Map<string, string>());

/**
 * Binds a route to a job of the caller. A job of somebody else gets the same 404 as one that
 * doesn't exist.
 */
export const withJob = (
  answer: (job: TranscriptionJob, request: Request, cloud: Cloud) => Response | Promise<Response>,
) => withOwn(jobsOf, (job, { request, cloud }) => answer(job, request, cloud), 'TRANSCRIBE_JOB_NOT_FOUND');

export const transcribe: RestFamily = {
  'POST /v1/transcribe/jobs': async ({ request, account, cloud }) => {
    const { client_job_key: clientKey, enable_diarization: hasSpeakers } = fieldsOf(await request.json());
    const id = randomUUID();
    const key = `${account.id} ${textOrNull(clientKey) ?? id}`;
    // The same key from the same account leads back to the job already there, with its parts and
    // progress, and the speaker setting sent this time is then ignored. After a deletion the key
    // still points to the old id, which finds nothing, so a new job takes the key over.
    const known = jobsOf(cloud).get(jobsByKey(cloud).get(key) ?? '');
    const job: TranscriptionJob = known ?? {
      id,
      ownerId: account.id,
      hasSpeakers: hasSpeakers === true,
      parts: [],
      totalParts: undefined,
      pieces: 0,
      done: 0,
    };
    jobsOf(cloud).set(job.id, job);
    jobsByKey(cloud).set(key, job.id);
    return Response.json(recordOf(job, request));
  },
  'GET /v1/transcribe/jobs/:id': withJob((job, request) => Response.json(recordOf(job, request))),
  'DELETE /v1/transcribe/jobs/:id': withJob((job, _, cloud) => {
    jobsOf(cloud).delete(job.id);
    return new Response(null, { status: 204 });
  }),
  'GET /v1/transcribe/jobs/:id/uploads': withJob((job, request) =>
    Response.json({
      total_chunks: job.pieces,
      next_start: job.pieces,
      missing_chunks: [],
      original_ready: isWhole(job),
      original_parts: job.parts.length,
      audio_url: audioUrl(job, request),
    }),
  ),
  'POST /v1/transcribe/jobs/:id/audio/original': withJob(async (job, request) => {
    const form = await request.formData();
    const index = numberFrom(form.get('part_index')) ?? 0;
    const audio = form.get('audio');
    if (!(audio instanceof File)) return refuse(422, 'NO_AUDIO', 'The part holds no audio.');
    // With two parts there, index 0 or 1 replaces a part sent again, 2 adds one, and 3 would leave
    // a hole and is refused. Nothing is awaited between this check and the write, so parts that
    // arrive together can't slip past it.
    if (index > job.parts.length) return refuse(409, 'PART_MISSING', 'previous original audio part is missing');
    job.parts[index] = audio;
    // Without a total the job doesn't count as whole, however many parts have come.
    job.totalParts = numberFrom(form.get('total_parts'));
    return Response.json({ ok: true, storage_path: job.id, bytes: audio.size, audio_url: audioUrl(job, request) });
  }),
  'POST /v1/transcribe/jobs/:id/split-original': withJob(async (job) => {
    if (!isWhole(job)) return refuse(409, 'AUDIO_MISSING', 'The recording has not arrived yet.');
    try {
      // Here the listening is really done. 125 seconds give three pieces, as a started minute
      // counts in full.
      job.pieces = Math.ceil((await hearJob(job)).seconds / PIECE);
    } catch (failure) {
      return refuse(422, 'AUDIO_UNREADABLE', String(failure));
    }
    return Response.json({ total_chunks: job.pieces });
  }),
  'POST /v1/transcribe/jobs/:id/run': withJob(async (job, request) => {
    if (job.pieces === 0) return refuse(409, 'AUDIO_MISSING', 'The recording has no pieces yet.');
    const most = numberFrom(fieldsOf(await request.json())['max_chunks']) ?? 1;
    // Running only moves the counter, by one piece unless the client asks for more. With three
    // pieces, two done and five asked for, it stops at three.
    job.done = Math.min(job.pieces, job.done + most);
    return Response.json(recordOf(job, request));
  }),
  'GET /v1/transcribe/jobs/:id/result': withJob(async (job) => {
    if (statusOf(job) !== 'completed') return refuse(409, 'NOT_COMPLETED', 'There is no text yet.');
    // The recording was heard when it was split, so this takes the kept result.
    const words = wordsIn(await hearJob(job));
    const segments = words.map(({ word, start }) => ({
      text: word,
      start,
      end: start + 0.5,
      ...(job.hasSpeakers && { speaker: String(speakerOf(word)) }),
    }));
    return Response.json({ text: words.map(({ word }) => word).join(' '), segments });
  }),
  'GET /v1/transcribe/audio-url': ({ request, account, cloud }) => {
    const path = new URL(request.url).searchParams.get('path') ?? '';
    // The slash belongs to the comparison: without it account "a1" would also match a path of
    // "a12". keptAudio then makes sure that the whole recording is there.
    const isOwn = path.startsWith(`${account.id}/`) && keptAudio(cloud, path);
    if (!isOwn) return refuse(404, 'TRANSCRIBE_AUDIO_NOT_FOUND', 'This recording no longer exists');
    // In milliseconds like the cloud's clock, whereas expires_in below is in seconds.
    const exp = String(cloud.now() + SIGNED_SECONDS * 1_000);
    const signed = new URL(AUDIO_PATH + path, request.url);
    signed.search = String(new URLSearchParams({ exp, sig: signatureOf(cloud, path, exp) }));
    return Response.json({ url: signed.href, expires_in: SIGNED_SECONDS });
  },
};

/** Once, for all who ask. */
export function hearJob(job: TranscriptionJob): Promise<HeardRecording> {
  // The promise is stored before anything is awaited, so calls at the same time share one
  // listening. It is kept even if it fails, and parts that come later aren't heard, so call this
  // only once isWhole holds.
  job.heard ??= new Blob(job.parts).arrayBuffer().then((bytes) => listen(new Uint8Array(bytes)));
  return job.heard;
}

export const AUDIO_PATH = '/v1/transcribe/audio/';
const SIGNED_SECONDS = 600;
/**
 * Made on first use for each cloud and kept in memory only, so signed addresses don't outlive the
 * cloud that gave them.
 */
const secretOf = memory(() => randomUUID());

/** Gives the sound, or the part that a player asks for, to whoever has a signed address that still holds. */
export function answerRecording(cloud: Cloud, request: Request): Response {
  const { pathname, searchParams } = new URL(request.url);
  // The signature was made over the plain path, so the encoding of the address must be undone
  // before comparing.
  const path = decodeURIComponent(pathname.slice(AUDIO_PATH.length));
  const exp = searchParams.get('exp') ?? '';
  // A missing exp becomes an empty text, which counts as 0 and has thus run out.
  const isValid = searchParams.get('sig') === signatureOf(cloud, path, exp) && Number(exp) > cloud.now();
  if (!isValid) return refuse(403, 'SIGNATURE_EXPIRED', 'The address has run out.');
  const audio = keptAudio(cloud, path);
  return audio ? partOf(audio, request) : refuse(404, 'NOT_FOUND', 'There is no such recording.');
}

/**
 * Covers the path and the time together, so a signature fits neither another recording nor a later
 * end.
 */
function signatureOf(cloud: Cloud, path: string, exp: string): string {
  return createHmac('sha256', secretOf(cloud)).update(`${path} ${exp}`).digest('hex');
}

function keptAudio(cloud: Cloud, path: string): Blob | undefined {
  // The path is the owner's id, a slash and the job's id. The owner must match the job, or the
  // recording counts as missing.
  const [ownerId, id = ''] = path.split('/');
  const job = jobsOf(cloud).get(id);
  if (!job || job.ownerId !== ownerId || !isWhole(job)) return undefined;
  return new Blob(job.parts, { type: job.parts[0]?.type });
}

const MOST_PART_BYTES = 256 * 1024;

/** Without parts a browser plays every recording from its start. It comes again for the rest, as with any long one. */
function partOf(audio: Blob, request: Request): Response {
  const headers = { 'accept-ranges': 'bytes' };
  // Only "bytes=0-" and "bytes=0-99" are understood. Any other form, such as "bytes=-500", gets
  // the whole recording with status 200.
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.get('range') ?? '') ?? [];
  if (from === undefined) return new Response(audio, { headers });
  // The last byte in a range header is included, but the end of slice isn't, hence the +1 here and
  // the -1 below. For "bytes=0-" on 1,000,000 bytes the end is 262,144 and the header says "bytes
  // 0-262143/1000000".
  const end = Math.min(to ? Number(to) + 1 : Infinity, Number(from) + MOST_PART_BYTES, audio.size);
  const range = `bytes ${from}-${end - 1}/${audio.size}`;
  const part = audio.slice(Number(from), end, audio.type);
  return new Response(part, { status: 206, headers: { ...headers, 'content-range': range } });
}

export function recordOf(job: TranscriptionJob, request: Request) {
  const { id, pieces, done } = job;
  const audio_url = audioUrl(job, request);
  return { id, status: statusOf(job), total_chunks: pieces, processed_chunks: done, audio_url };
}

function statusOf({ pieces, done }: TranscriptionJob): 'pending' | 'processing' | 'completed' {
  // This must come first: with 0 done of 0 pieces the line below would say 'completed'.
  if (pieces === 0) return 'pending';
  return done < pieces ? 'processing' : 'completed';
}

export function isWhole({ parts, totalParts }: TranscriptionJob): boolean {
  // Before the first part the total is undefined, which no length equals, so an empty job isn't
  // whole.
  return parts.length === totalParts;
}

/** As it stands in notes. To hear it, the person asks for a signed one. */
function audioUrl(job: TranscriptionJob, { url }: Request): string | null {
  return isWhole(job) ? new URL(`${AUDIO_PATH}${job.ownerId}/${job.id}`, url).href : null;
}
