/**
 * Writes down what is said. English numbers are all that anybody here understands. A dictation is refused when it is too large, or when
 * it names a right to record that its device no longer has.
 */
import { createHash, randomUUID } from 'node:crypto';
import { fieldsOf, numberFrom, textOrNull } from '../../../apps/desktop/src/domain/unknown-value';
import { soundIn } from '../../sound/decode';
import { createEar } from '../../sound/numbers';
import { leaseOf } from '../backend/functions/capture-leases';
import { historyOf } from '../backend/functions/history';
import { pause } from '../web-http';
import { refuse, type RestCall, type RestFamily } from './family';
import { withoutHesitation } from './language';
import { answerOnce, charge } from './usage';

/**
 * A recording of exactly this size is still taken.
 */
const MOST_BYTES = 25_000_000;

export const dictation: RestFamily = {
  'POST /v1/dictate': async (call) => {
    const form = await call.request.formData();
    const audio = form.get('audio');
    const leaseId = form.get('capture_lease_id');
    if (!(audio instanceof File)) return unreadable();
    // The lease is checked only if the form names one. A named one must be the lease that the
    // account holds now; if it holds none, the named one is refused too.
    if (leaseId !== null && leaseOf(call.cloud, call.account)?._id !== leaseId) {
      return refuse(423, 'CAPTURE_REVOKED', 'This device no longer records.');
    }
    if (audio.size > MOST_BYTES) return refuse(413, 'DICTATION_AUDIO_TOO_LARGE', 'The recording is too large.');
    // Without an id from the client a random one is made, so two such calls have no id in common.
    const id = textOrNull(form.get('request_id')) ?? randomUUID();
    // The hash covers the bytes of the sound alone. Another file name with the same sound gives
    // the same value.
    const sound = createHash('sha256')
      .update(new Uint8Array(await audio.arrayBuffer()))
      .digest('hex');
    return answerOnce(call, id, sound, () => writeDown(call, audio, 'dictation'));
  },
  'POST /v1/dictate/clean': async (call) => {
    const body = await call.request.text();
    // The body is read as text and parsed here, because the raw text also goes to answerOnce,
    // where the other route passes its hash.
    const { text, request_id: id } = fieldsOf(JSON.parse(body));
    if (typeof text !== 'string' || !text) return refuse(422, 'NO_TEXT', 'There is no text.');
    return answerOnce(call, textOrNull(id) ?? randomUUID(), body, async () => ({ text: withoutHesitation(text) }));
  },
  'POST /v1/history/dictation-cancel': async ({ request, account, cloud }) => {
    const { source, has_audio: hasAudio, audio_bytes: bytes } = fieldsOf(await request.json());
    // The flag and the size must agree: true with 1,200 bytes passes and so does false with no
    // size, but true with 0 bytes or false with 1,200 is refused.
    const isSound = typeof hasAudio === 'boolean' && hasAudio === (numberFrom(bytes) ?? 0) > 0;
    if (!textOrNull(source) || !isSound) return refuse(422, 'INVALID_ENTRY', 'This tells of no dictation.');
    historyOf(cloud.databaseOf(account)).insert({ module: 'dictation_cancelled', createdAt: cloud.now() });
    return Response.json({ ok: true });
  },
  'POST /v1/live/chunk': async (call) => {
    const audio = (await call.request.formData()).get('audio');
    if (!(audio instanceof File)) return unreadable();
    const written = await writeDown(call, audio, 'live');
    return written instanceof Response ? written : Response.json(written);
  },
};

const unreadable = () => refuse(422, 'UNREADABLE_AUDIO', 'This is no recording that can be read.');

/**
 * Hears first and charges afterwards, so a recording that can't be read costs nothing. Callers get
 * either a finished refusal or the bare text, and have to tell them apart.
 */
async function writeDown(call: RestCall, audio: File, module: string): Promise<Response | { readonly text: string }> {
  const text = await hear(audio);
  if (text === undefined) return unreadable();
  charge(call, { module, outputText: text });
  return { text };
}

/** Undefined for what is no sound. */
export async function hear(audio: Blob): Promise<string | undefined> {
  const words: string[] = [];
  // Made when the first block of sound comes, since the rate is known only then, and kept for all
  // later blocks.
  let ear: ReturnType<typeof createEar> | undefined;
  try {
    for await (const { channels, rate } of soundIn(new Uint8Array(await audio.arrayBuffer()))) {
      ear ??= createEar(rate);
      // Only the first channel is listened to; a stereo recording loses what is on the second one
      // alone.
      if (channels[0]) words.push(...ear(channels[0]).map(({ word }) => word));
      // Others are answered in between.
      await pause(0);
    }
  } catch {
    // An error halfway drops the words heard so far, so a damaged file gives no partial text.
    return undefined;
  }
  // Sound without any number word gives an empty text. Callers must compare with undefined and not
  // test for truth.
  return words.join(' ');
}
