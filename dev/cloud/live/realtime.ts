/** The service that writes down sound as it comes, and forgets all of it with the line. */
import { fieldsOf, nonEmptyTextOr, parseRecord, textOrNull } from '../../../apps/desktop/src/domain/unknown-value';
import { channelsOf } from '../../sound/decode';
import type { LiveLine } from './live-line';
import { createScribe, type HeardText } from './scribe';

const RATE = 24_000;

/**
 * Each message is JSON with its sound as base64. The scribe lives in this call, so a new line
 * starts with nothing.
 */
export function serveRealtime({ socket, query, send, confirmsFinish, mayBeHeard }: LiveLine): void {
  const scribe = createScribe(RATE);
  const language = nonEmptyTextOr(query.get('target_language'), 'en');
  const tell = (texts: readonly HeardText[]) => {
    for (const { text, isFinal, endsUtterance } of texts) {
      // There is no real translation: "two five" for "de" becomes "[de] two five", and bilingual
      // output puts the original on a line above it.
      const translated = `[${language}] ${text}`;
      const shown = query.get('output_mode') === 'bilingual' ? `${text}\n${translated}` : translated;
      const translation = { text: shown, source_text: text, translated_text: translated };
      const isTranslated = query.get('mode') === 'translate';
      send({ type: 'transcript', text, is_final: isFinal, speech_final: isFinal, ...(isTranslated && translation) });
      if (endsUtterance) send({ type: 'utterance_end' });
    }
  };
  // Announces the finalization up front, so the client knows whether to expect "finalized" after
  // its stop.
  send({ type: 'ready', ...(confirmsFinish && { finalization: 'translation-close-v1' }) });
  socket.on('message', (data) => {
    const { type, audio } = fieldsOf(parseRecord((data as Buffer).toString()));
    if (type === 'stop') {
      // What is left goes out before "finalized", which tells the client that no text is missing.
      // The line itself stays open.
      tell(scribe.finish());
      if (confirmsFinish) send({ type: 'finalized' });
      return;
    }
    const [samples] = channelsOf(Buffer.from(textOrNull(audio) ?? '', 'base64'), 1);
    if (samples && mayBeHeard()) tell(scribe.hear(samples));
  });
}
