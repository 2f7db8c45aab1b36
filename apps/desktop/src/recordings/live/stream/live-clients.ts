/** Opens the line over which a live recording is written down, to the one service or the other, and ends it with its last text. */
import { apiClientIdentifier } from '@/foundation/cloud/api/app-version';
import { forceSessionRefresh } from '@/foundation/cloud/api/session-renewal';
import { languageOrUiDefault } from '@/foundation/i18n/codes';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import type { CaptureLeaseHandle } from '@/recordings/capture/capture-lease';
import { keepCurrentBackupSession } from '../backup/live-audio-backup';
import { currentOutputMode } from '../live-segments';
import type { CaptureMode, LiveSource } from '../live-state';
import type { OnAudioGap } from './audio-gaps';
import { liveAddress } from './live-address';
import type { LiveStreamEvent } from './live-protocol';
import { LiveStreamClient } from './live-stream-client';
import { RealtimeStreamClient, type RealtimeStreamEvent } from './realtime-stream-client';
import type { SoundRoute } from './sound-routes';

export type LiveClient = LiveStreamClient | RealtimeStreamClient;

export type LiveEvent = LiveStreamEvent | RealtimeStreamEvent;

/** What is sent; each line asks anew. */
interface SentSound {
  readonly source: LiveSource;
  readonly route: SoundRoute;
  readonly mode: CaptureMode | null;
  readonly lease?: CaptureLeaseHandle | undefined;
}

interface ClientHooks {
  readonly sessionId: string;
  /** Of a meeting that the server translates. */
  readonly translateTo: () => string | undefined;
  readonly onEvent: (event: LiveEvent) => void;
  readonly onAudioGap: OnAudioGap;
}

export function openLiveClient(sound: SentSound, isRealtime: boolean, hooks: ClientHooks): LiveClient {
  const { route } = sound;
  const { sessionId, translateTo, onEvent, onAudioGap } = hooks;
  const common = () => ({
    session_id: sessionId,
    capture_lease_id: sound.lease?.id,
    client: apiClientIdentifier(),
  });
  const shared = { onEvent, onAudioGap, onTransmissionPause: keepCurrentBackupSession };
  if (isRealtime) {
    const address = () => liveAddress('realtime', { ...realtimeFields(sound), ...common() });
    return new RealtimeStreamClient({ ...shared, url: address, refreshToken: forceSessionRefresh, safeguards: true });
  }
  return new LiveStreamClient({
    ...shared,
    channels: route.channels,
    url: () =>
      liveAddress('stream', {
        speakers: 'after',
        language: useSettingsStore.getState().uiLanguage,
        ...(route.channels() === 2 ? { channels: '2', inputs: 'split' } : { source: SOURCES.get(sound.mode) }),
        translate_to: translateTo(),
        ...common(),
      }),
  });
}

/** A microphone in a room is what the service expects. */
const SOURCES: ReadonlyMap<CaptureMode | null, string> = new Map([
  ['system', 'system'],
  ['mic-only', 'mic'],
]);

function realtimeFields({ source }: SentSound) {
  const { translateTo, uiLanguage } = useSettingsStore.getState();
  const outputMode = currentOutputMode();
  return {
    mode: outputMode === 'original' ? 'transcribe' : 'translate',
    output_mode: outputMode,
    target_language: languageOrUiDefault(translateTo, uiLanguage),
    source,
    capture_kind: 'meeting',
  };
}

/** The microphone is needed no longer. Gives whether the last text has come. */
export async function endLiveClient(client: LiveClient, mode: 'stop' | 'pause'): Promise<boolean> {
  if (client instanceof RealtimeStreamClient) {
    const result = await client.finish();
    return result === 'complete' || result === 'drained';
  }
  try {
    await client.requestStop(mode);
    return true;
  } catch {
    return false;
  } finally {
    // It lets go of the sound that it could have sent again.
    client.stop();
  }
}
