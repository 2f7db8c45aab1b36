/**
 * Documents become text, at once or as jobs. Only text files can be converted here; any other fails as a document does that
 * the cloud can't read. A job takes a second of the cloud's own clock.
 */
import { randomUUID } from 'node:crypto';
import { fieldsOf, nonEmptyTextOr } from '../../../apps/desktop/src/domain/unknown-value';
import { memory, refuse, type RestFamily, withOwn } from './family';
import { charge } from './usage';

/**
 * No work goes on behind a job. Its outcome is known when it is made, and recordOf derives the
 * status from the clock and the cancel flag.
 */
interface Job {
  readonly id: string;
  readonly ownerId: string;
  /**
   * Whatever stood in the form, null included; it is compared only by identity.
   */
  readonly requestId: unknown;
  readonly outcome: Outcome;
  startedAt: number;
  isCancelled: boolean;
}

/** What the file says, or why it can't be read. */
type Outcome = { readonly result: object } | { readonly error: { status: number; code: string; detail: string } };

const WORK_MS = 1_000;

const jobsOf = memory(() => new Map<string, Job>());

export const documents: RestFamily = {
  'POST /v1/documents/convert': async ({ request }) => {
    const outcome = await convert(await request.formData());
    if ('result' in outcome) return Response.json(outcome.result);
    const { status, code, detail } = outcome.error;
    return refuse(status, code, detail);
  },
  /** Finds no names and no sections: the words stay, and the first ones become the title. */
  'POST /v1/documents/provider/editorial-pass': async (call) => {
    const { text, title_hint } = fieldsOf(await call.request.json());
    if (typeof text !== 'string' || !text) return refuse(422, 'NO_TEXT', 'There is no text.');
    charge(call, { module: 'editorial_pass', inputText: text });
    // The title ends at the first full stop or line break: "Costs rose. Sales fell." gives "Costs
    // rose", but "3.5 million" gives "3". A text that begins with either has an empty title unless
    // a hint came.
    const title = nonEmptyTextOr(title_hint, text.split(/[.\n]/)[0] ?? '');
    return Response.json({ title, markdown: `## ${title}\n\n${text}` });
  },
  'POST /v1/documents/jobs': async ({ request, account, cloud }) => {
    const form = await request.formData();
    // The fields are filled in order, so startedAt is read after the file was converted and the
    // second of work begins only then.
    const job: Job = {
      id: randomUUID(),
      ownerId: account.id,
      requestId: form.get('request_id'),
      outcome: await convert(form),
      startedAt: cloud.now(),
      isCancelled: false,
    };
    jobsOf(cloud).set(job.id, job);
    return Response.json(recordOf(job, cloud.now()));
  },
  'POST /v1/documents/jobs/cancel-request': async ({ request, account, cloud }) => {
    const { request_id } = fieldsOf(await request.json());
    // Several jobs may carry the same request id, and all of them that belong to the caller are
    // cancelled. If none matches, the answer is the same.
    for (const job of jobsOf(cloud).values()) {
      if (job.ownerId === account.id && job.requestId === request_id) job.isCancelled = true;
    }
    return Response.json({});
  },
  'GET /v1/documents/jobs/:id': withOwn(jobsOf, (job, { cloud }) => Response.json(recordOf(job, cloud.now()))),
  'GET /v1/documents/jobs/:id/result': withOwn(jobsOf, (job, { cloud }) =>
    recordOf(job, cloud.now()).status === 'done' && 'result' in job.outcome
      ? Response.json(job.outcome.result)
      : refuse(409, 'DOCUMENT_JOB_NOT_READY', 'There is no result yet.'),
  ),
  'POST /v1/documents/jobs/:id/cancel': withOwn(jobsOf, (job) => {
    // This works on a finished job as well: it then reads as 'canceled' and its result is no
    // longer given out.
    job.isCancelled = true;
    return Response.json({});
  }),
  'POST /v1/documents/jobs/:id/retry': withOwn(jobsOf, (job, { cloud }) => {
    // Only the clock starts again. The outcome is kept, so a job that failed runs for a second and
    // fails in the same way.
    job.startedAt = cloud.now();
    return Response.json(recordOf(job, cloud.now()));
  }),
};

/**
 * The order of the checks matters: a cancelled job stays so whatever the clock says, and an error
 * shows only after the work time. A job started at 5,000 is 'running' at 5,999 and 'done' or
 * 'failed' from 6,000 on.
 */
function recordOf({ id, outcome, startedAt, isCancelled }: Job, now: number) {
  if (isCancelled) return { id, status: 'canceled' };
  if (now < startedAt + WORK_MS) return { id, status: 'running' };
  return 'result' in outcome
    ? { id, status: 'done' }
    : { id, status: 'failed', error: outcome.error, retryable: false };
}

/**
 * Never throws for a bad file: a missing field, plain text in its place and unreadable bytes all
 * become the same error outcome, which the direct route answers at once and a job keeps for later.
 */
async function convert(form: FormData): Promise<Outcome> {
  const file = form.get('file');
  const text = file instanceof File ? readText(await file.arrayBuffer()) : undefined;
  // The first test repeats the one above so that the compiler knows below that file is a File.
  if (!(file instanceof File) || text === undefined) {
    return { error: { status: 422, code: 'UNREADABLE_DOCUMENT', detail: 'Only text files can be converted here.' } };
  }
  // Only the last ending goes: "report.v2.txt" becomes "report.v2".
  const title = file.name.replace(/\.[^.]*$/, '');
  const mode = nonEmptyTextOr(form.get('mode'), 'commit');
  return { result: { mode, kind: 'text', text, rich_html: null, pages: 1, needs_ocr: false, ocr_pages: 0, title } };
}

function readText(bytes: ArrayBuffer): string | undefined {
  try {
    // With fatal, bytes that aren't UTF-8 throw; otherwise they would turn into replacement
    // characters and pass as text.
    const text = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    // A zero byte is valid UTF-8 but hardly stands in a text, so it marks a binary file. An empty
    // file passes as an empty text.
    return text.includes('\0') ? undefined : text;
  } catch {
    return undefined;
  }
}
