/** What the workspace knows of the quality of its transcriptions. The phone's page has no workspace, and doesn't load this. */
import { clearTranscriptionQualityNotice, useTranscriptionQualityStore } from '@/workspace/processes/quality-notices';
import { translateNow } from '@/workspace/translate';
import { registerQualityNotices } from './section/quality-warning';

registerQualityNotices({
  find(blockId) {
    const code = useTranscriptionQualityStore.getState().byBlock.get(blockId);
    if (!code) return undefined;
    const icon = code === 'speech_window_unrecovered' ? 'warning' : 'info';
    return { icon, text: translateNow(`transcribe.quality.inNote.${code}`) };
  },
  close: clearTranscriptionQualityNotice,
  subscribe: (listener) => useTranscriptionQualityStore.subscribe(listener),
});
