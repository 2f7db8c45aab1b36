/**
 * Speaks: a short tone for each word, as real MP3. Every third text comes inside its answer, the others lie at an address. The same
 * request that comes again gets the same sound, and is charged once.
 */
import { createHash, randomUUID } from 'node:crypto';
import { Mp3Encoder } from '@breezystack/lamejs';
import { fieldsOf, textOrNull } from '../../../apps/desktop/src/domain/unknown-value';
import { FILES_PATH } from '../backend/stored-files';
import { memory, refuse, type RestFamily } from './family';
import { charge } from './usage';

const RATE = 16_000;
const KBITS = 32;
/**
 * Each word fills this time: 0.18 seconds of tone, then 0.12 of silence.
 */
const WORD_SECONDS = 0.3;
const LONGEST_TEXT = 5_000;
const VOICES = ['alba', 'iris', 'marco'];

/** What was made, by account and key. */
const spoken = memory(() => new Map<string, { readonly request: string; readonly audio_url: string }>());

export const speech: RestFamily = {
  'GET /v1/tts/voices': () => Response.json({ voices: VOICES.map((id) => ({ id, name: id })) }),

  'POST /v1/tts': async (call) => {
    const { request, account, cloud } = call;
    // The raw text is kept for comparing repeats. The same fields in another order or with other
    // spacing count as another request.
    const body = await request.text();
    const fields = fieldsOf(JSON.parse(body));
    const text = textOrNull(fields['text'])?.trim() ?? '';
    if (text === '' || text.length > LONGEST_TEXT) return refuse(422, 'INVALID_TEXT', 'There is no text to speak.');
    // Only a missing or null voice falls back to the first; an empty text is refused as unknown.
    const voice = fields['voice'] ?? VOICES[0];
    if (!VOICES.some((known) => known === voice)) return refuse(422, 'UNKNOWN_VOICE', 'There is no such voice.');

    const requestId = textOrNull(fields['request_id']) ?? request.headers.get('idempotency-key');
    // The account in front keeps equal keys of two accounts apart. A request without any key gets
    // a random one, so it is made and charged anew each time.
    const key = `${account.id} ${requestId ?? randomUUID()}`;
    const known = spoken(cloud).get(key);
    if (known && known.request !== body) {
      return refuse(409, 'IDEMPOTENCY_CONFLICT', 'This key belongs to another request.');
    }
    const answer = known ?? { request: body, audio_url: addressOf(text) };
    if (!known) charge(call, { module: 'tts', inputText: text });
    spoken(cloud).set(key, answer);
    return Response.json({ audio_url: answer.audio_url });

    function addressOf(said: string): string {
      const sound = soundOfWords(said.split(/\s+/).length);
      // The choice hangs on the text alone, so the same text comes the same way each time. Of the
      // 256 values of the first byte, 86 can be divided by three.
      const isInside = (createHash('sha256').update(said).digest()[0] ?? 0) % 3 === 0;
      if (isInside) return `data:audio/mpeg;base64,${Buffer.from(sound).toString('base64')}`;
      const id = randomUUID();
      cloud.files.set(id, new Blob([sound], { type: 'audio/mpeg' }));
      return `${cloud.url}${FILES_PATH}${id}`;
    }
  },
};

/**
 * Shared by all clouds, unlike the answers above, because a sound depends on nothing but the
 * number of words.
 */
const sounds = new Map<number, Uint8Array<ArrayBuffer>>();

function soundOfWords(count: number): Uint8Array<ArrayBuffer> {
  const known = sounds.get(count);
  if (known) return known;
  // Three words need 3 * 0.3 * 16,000 = 14,400 samples.
  const samples = new Int16Array(Math.round(count * WORD_SECONDS * RATE));
  for (const at of samples.keys()) {
    // The time since the current word began, so the tone starts from zero with each word.
    const second = (at / RATE) % WORD_SECONDS;
    const isHeard = second < WORD_SECONDS * 0.6;
    samples[at] = isHeard ? 8_000 * Math.sin(2 * Math.PI * 440 * second) : 0;
  }
  const encoder = new Mp3Encoder(1, RATE, KBITS);
  // The encoder holds back samples until a frame is full; without the flush the end of the sound
  // would be missing.
  const sound = new Uint8Array([...encoder.encodeBuffer(samples), ...encoder.flush()]);
  sounds.set(count, sound);
  return sound;
}
