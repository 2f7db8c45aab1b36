/** Tells the speakers of a recording apart. That takes a while, so whoever asks hears twice that it isn't done. */
import { randomUUID } from 'node:crypto';
import { fieldsOf, numberFrom } from '../../../apps/desktop/src/domain/unknown-value';
import type { HeardNumber } from '../../sound/numbers';
import { speakerOf, wordsIn } from '../../sound/listen';
import type { Cloud } from '../cloud';
import { memory, refuse, type RestFamily } from './family';
import { answerRecording, AUDIO_PATH, hearJob, isWhole, jobsOf, recordOf, withJob } from './transcribe';

/** How often each job was asked for its speakers. */
const askedOf = memory(() => new Map<string, number>());

/**
 * A heard word brings only its start, so each one is given this length.
 */
const WORD_SECONDS = 0.5;

export const speakers: RestFamily = {
  'POST /v1/transcribe/jobs/:id/speakers': withJob(async (job, _, cloud) => {
    if (!isWhole(job)) return refuse(409, 'SPEAKERS_AUDIO_NOT_READY', 'The recording has not arrived yet.');
    // Asks before the recording is whole were refused above and don't count. The first two counted
    // ones hear 'processing', and the third gets the speakers.
    const asked = askedOf(cloud).get(job.id) ?? 0;
    askedOf(cloud).set(job.id, asked + 1);
    if (asked < 2) return Response.json({ status: 'processing', segments: [] });
    const heard = await hearJob(job).catch(() => undefined);
    if (!heard) return refuse(422, 'AUDIO_UNREADABLE', 'This is no recording that can be read.');
    return Response.json({ status: 'completed', segments: speechesOf(wordsIn(heard)) });
  }),
  'POST /v1/transcribe/jobs/:id/speakers/delivery': withJob(async (job, request, cloud) => {
    const { placed_words: placed, total_words: total } = fieldsOf(await request.json());
    // Zero of zero words passes, five of four doesn't. A missing placed count becomes -1 and a
    // missing total NaN, and both fail the comparison.
    const isCount = (numberFrom(placed) ?? -1) >= 0 && Number(placed) <= Number(total);
    if (!isCount) return refuse(422, 'INVALID_COUNT', 'These are no counts of words.');
    // The third ask is the first that gets beyond 'processing', so fewer than three means that no
    // speakers were given out.
    if ((askedOf(cloud).get(job.id) ?? 0) < 3) return refuse(409, 'NOT_COMPLETED', 'There are no speakers yet.');
    return Response.json({ status: 'completed' });
  }),
  'POST /v1/transcribe/from-url-job': async ({ request, account, cloud }) => {
    const { url, enable_diarization: hasSpeakers } = fieldsOf(await request.json());
    if (typeof url !== 'string' || !URL.canParse(url)) return refuse(422, 'NO_URL', 'This is no address.');
    const answer = await fetchRecording(cloud, url);
    if (!answer?.ok) return refuse(422, 'LINK_UNREADABLE', 'There is nothing at this address.');
    // One part of one makes the recording whole at once. With no pieces yet the job reads as
    // 'pending', and it must still be split and run like an uploaded one.
    const job = {
      id: randomUUID(),
      ownerId: account.id,
      hasSpeakers: hasSpeakers === true,
      parts: [await answer.blob()],
      totalParts: 1,
      pieces: 0,
      done: 0,
    };
    // This is the same store that the transcription routes use, so they all find the job.
    jobsOf(cloud).set(job.id, job);
    return Response.json(recordOf(job, request));
  },
};

/** What this server keeps itself it needn't ask for over the line. */
async function fetchRecording(cloud: Cloud, url: string): Promise<Response | undefined> {
  // An own recording still goes through the check of its signature, so an address that has run out
  // ends as LINK_UNREADABLE.
  const isOwn = new URL(url).pathname.startsWith(AUDIO_PATH);
  return isOwn ? answerRecording(cloud, new Request(url)) : fetch(url).catch(() => undefined);
}

/** One segment for all that somebody says before the other one goes on. */
function speechesOf(words: readonly HeardNumber[]) {
  // Words must come in the order of time, since only the last speech is compared. Speakers A, A,
  // B, A give three speeches, not two. With words at 0, 1 and 2 seconds from A, A and B, the first
  // speech lasts from 0 to 1.5.
  const speeches: { speaker: string; words: { text: string; start: number; end: number }[] }[] = [];
  for (const { word, start } of words) {
    const speaker = String(speakerOf(word));
    const own = { text: word, start, end: start + WORD_SECONDS };
    const last = speeches.at(-1);
    if (last?.speaker === speaker) last.words.push(own);
    else speeches.push({ speaker, words: [own] });
  }
  // Every speech was begun with a word, so start and end are there in spite of the question marks.
  return speeches.map((speech) => ({
    ...speech,
    text: speech.words.map(({ text }) => text).join(' '),
    start: speech.words[0]?.start,
    end: speech.words.at(-1)?.end,
  }));
}
