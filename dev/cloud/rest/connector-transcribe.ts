/**
 * Transcriptions that chat programs start: of a link, or of a file that the person sends up later. Each ends in a note. It is
 * really listened to, which takes a second.
 */
import { randomUUID } from 'node:crypto';
import { fieldsOf, nonEmptyTextOr, numberFrom } from '../../../apps/desktop/src/domain/unknown-value';
import type { Account } from '../accounts';
import { addNote } from '../backend/notes/stored-notes';
import type { Cloud } from '../cloud';
import { hear } from './dictation';
import { memory, refuse, type RestFamily, withOwn } from './family';

/**
 * A job from a link goes from 'downloading' over 'transcribing' to 'completed' or 'failed'; one
 * for a file begins at 'waiting' and goes on only when finish is called.
 */
interface Job {
  readonly id: string;
  readonly ownerId: string;
  /**
   * The pieces of an upload in the order of their bytes. It stays empty for a job from a link,
   * whose sound goes straight to transcribe.
   */
  readonly parts: Blob[];
  /** Until when a file may come; only of a job that waits for one. */
  readonly linkUntil?: number;
  status: 'waiting' | 'downloading' | 'transcribing' | 'completed' | 'failed';
  fileName: string;
  noteId?: string;
  text?: string;
  error?: string;
}

const BASE = '/v1/transcribe/connector';
const LINK_SECONDS = 3_600;

const jobsOf = memory(() => new Map<string, Job>());

export const connectorTranscribe: RestFamily = {
  [`POST ${BASE}/start`]: async ({ request, account, cloud }) => {
    const { url, file_name } = fieldsOf(await request.json());
    if (typeof url !== 'string' || !URL.canParse(url)) return refuse(422, 'NO_URL', 'This is no address.');
    // Without a given name the last piece of the path serves, so "/talks/monday.mp3" gives
    // "monday.mp3", and a path that ends in a slash gives an empty name.
    const fileName = nonEmptyTextOr(file_name, new URL(url).pathname.split('/').at(-1) ?? '');
    const job = addJob(cloud, account, { status: 'downloading', fileName });
    // The answer doesn't wait for the download, so nobody awaits this chain. The catch at its end
    // is what turns a failed fetch, a bad status or an error in transcribe into a 'failed' job
    // that the client can see.
    void fetch(url)
      .then((answer) => (answer.ok ? answer.blob() : Promise.reject(new Error(`The link answered ${answer.status}`))))
      .then((audio) => transcribe(cloud, account, job, audio))
      .catch((failure: unknown) => Object.assign(job, { status: 'failed', error: String(failure) }));
    return Response.json(recordOf(job));
  },
  [`POST ${BASE}/upload-links`]: ({ request, account, cloud }) => {
    // The cloud's clock counts in milliseconds, the answer below in seconds.
    const linkUntil = cloud.now() + LINK_SECONDS * 1_000;
    const { id, status } = addJob(cloud, account, { status: 'waiting', fileName: '', linkUntil });
    const upload_url = new URL(`${BASE}/uploads/${id}`, request.url).href;
    return Response.json({ id, status, upload_url, expires_in_seconds: LINK_SECONDS });
  },
  [`GET ${BASE}/uploads/:id`]: withOwn(jobsOf, (job) => Response.json(recordOf(job))),
  [`PUT ${BASE}/uploads/:id/parts`]: withOwn(jobsOf, async (job, { request, cloud }) => {
    const { searchParams } = new URL(request.url);
    const received = new Blob(job.parts).size;
    // A job without linkUntil counts as run out, so a job from a link takes no parts.
    if (job.status !== 'waiting' || cloud.now() > (job.linkUntil ?? 0)) {
      return refuse(410, 'UPLOAD_LINK_EXPIRED', 'This link works once and for one hour.');
    }
    // Parts must follow each other without gap or overlap. After parts of 100 and 50 bytes only
    // offset 150 is taken; the refusal names that number, so a client can go on from there.
    if (numberFrom(searchParams.get('offset')) !== received) {
      return refuse(409, 'PART_MISSING', `The next part begins at ${received}.`);
    }
    job.parts.push(await request.blob());
    // Each part sets the name anew, so the name sent with the last one becomes the title of the
    // note.
    job.fileName = searchParams.get('file_name') ?? '';
    return Response.json({ received: new Blob(job.parts).size });
  }),
  [`POST ${BASE}/uploads/:id/finish`]: withOwn(jobsOf, (job, { account, cloud }) => {
    // transcribe sets the status before it first waits, so the record below already says
    // 'transcribing' and a second finish starts nothing.
    if (job.status === 'waiting') void transcribe(cloud, account, job, new Blob(job.parts));
    return Response.json(recordOf(job));
  }),
  [`GET ${BASE}/:id`]: withOwn(jobsOf, (job) => Response.json(recordOf(job))),
  [`GET ${BASE}/:id/result`]: withOwn(jobsOf, ({ text }) =>
    text === undefined ? refuse(409, 'TRANSCRIPT_NOT_READY', 'There is no text yet.') : Response.json({ text }),
  ),
};

function addJob(cloud: Cloud, { id: ownerId }: Account, fields: Pick<Job, 'status' | 'fileName' | 'linkUntil'>): Job {
  const job: Job = { id: `ct_${randomUUID()}`, ownerId, parts: [], ...fields };
  jobsOf(cloud).set(job.id, job);
  return job;
}

async function transcribe(cloud: Cloud, account: Account, job: Job, audio: Blob): Promise<void> {
  job.status = 'transcribing';
  const text = await hear(audio);
  // Only undefined means failure. An empty text, from sound without number words, still completes
  // and makes a note.
  if (text === undefined) {
    Object.assign(job, { status: 'failed', error: 'This is no recording that can be read.' });
    return;
  }
  const note = addNote(cloud, account, { title: job.fileName, content: text, source: 'transcription' });
  // The status changes together with the note id and the text, so whoever sees 'completed' finds
  // both.
  Object.assign(job, { status: 'completed', noteId: note._id, text });
}

function recordOf({ id, status, fileName, noteId, error }: Job): object {
  // JSON leaves out fields that are undefined, so the note fields and the error appear only once
  // they are set.
  return { id, status, file_name: fileName, note_id: noteId, note_ids: noteId && [noteId], error };
}
