/** Writes down what is said. English numbers are all that anybody here understands. */
import { soundIn } from '../../sound/decode';
import { createEar } from '../../sound/numbers';
import { pause } from '../web-http';
import { refuse, type RestCall, type RestFamily } from './family';
import { charge } from './usage';

export const dictation: RestFamily = {
  'POST /v1/dictate': (call) => writeDown(call, 'dictation'),
  'POST /v1/live/chunk': (call) => writeDown(call, 'live'),
};

async function writeDown(call: RestCall, module: string): Promise<Response> {
  const audio = (await call.request.formData()).get('audio');
  const text = audio instanceof File ? await hear(audio) : undefined;
  if (text === undefined) return refuse(422, 'UNREADABLE_AUDIO', 'This is no recording that can be read.');
  charge(call, { module, outputText: text });
  return Response.json({ text });
}

/** Undefined for what is no sound. */
export async function hear(audio: Blob): Promise<string | undefined> {
  const words: string[] = [];
  let ear: ReturnType<typeof createEar> | undefined;
  try {
    for await (const { channels, rate } of soundIn(new Uint8Array(await audio.arrayBuffer()))) {
      ear ??= createEar(rate);
      if (channels[0]) words.push(...ear(channels[0]).map(({ word }) => word));
      // Others are answered in between.
      await pause(0);
    }
  } catch {
    return undefined;
  }
  return words.join(' ');
}
