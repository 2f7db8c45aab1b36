/** What somebody probably came for, by the page of the web site on which they signed up. */
import type { GuideIntent } from './progress-record';

const PAGES: Readonly<Record<GuideIntent, readonly string[]>> = {
  dictate: ['dictation', 'dictado', 'voice-typing', 'dictar'],
  transcribe: ['transcription', 'transcripcion', 'transcribe', 'transcribir', 'audio-to-text', 'audio-a-texto'],
  meetings: ['meetings', 'reuniones', 'meeting-notes', 'notas-de-reuniones'],
  notes: ['notes', 'notas', 'assistant', 'asistente'],
};

/** The language before a page's name doesn't matter. */
export function landingIntentOf(path: string): GuideIntent | null {
  const [page = ''] = path.split(/[?#]/, 1);
  const parts = page.toLowerCase().split('/').filter(Boolean);
  const names = [parts.join('/'), parts.slice(1).join('/')];
  const intents = Object.entries(PAGES) as [GuideIntent, readonly string[]][];
  return intents.find(([, pages]) => pages.some((known) => names.includes(known)))?.[0] ?? null;
}
