/** Asks whether the speakers are to be told apart, and warns where there can only be one. */
import type { ReactNode } from 'react';
import type { Translate } from '@/foundation/i18n/use-t';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { Switch } from '@/ui/Switch';

interface SpeakersChoiceProps {
  /** Of the title, which names the switch. */
  readonly titleId: string;
  readonly title: string;
  readonly checked: boolean;
  readonly onChange: (checked: boolean) => void;
  readonly disabled?: boolean;
  /** What it means. */
  readonly children: ReactNode;
  readonly footer?: ReactNode;
}

export function SpeakersChoice({ titleId, title, children, footer, ...control }: SpeakersChoiceProps) {
  return (
    <div className="qv-speakers">
      <div className="qv-speakers-row">
        <Icon name="groups" />
        <div>
          <strong id={titleId}>{title}</strong>
          {children}
        </div>
        <Switch {...control} aria-labelledby={titleId} />
      </div>
      {footer && <div className="qv-speakers-footer">{footer}</div>}
    </div>
  );
}

interface SingleVoiceNoticeProps {
  readonly t: Translate;
  /** "heard" when an earlier transcript shows it; anything else means a voice message. */
  readonly reason: string;
  readonly onTurnOff: () => void;
}

export function SingleVoiceNotice({ t, reason, onTurnOff }: SingleVoiceNoticeProps) {
  const isHeard = reason === 'heard';
  return (
    <div role="status" className="qv-transcription-notice">
      <Icon name="record_voice_over" />
      <div>
        <strong>{t(isHeard ? 'speakers.heardTitle' : 'speakers.voiceMessageTitle')}</strong>
        <p>{t(isHeard ? 'speakers.heardBody' : 'speakers.voiceMessageBody')}</p>
        <Button size="xs" variant="outline" onClick={onTurnOff}>
          {t('speakers.turnOff')}
        </Button>
      </div>
    </div>
  );
}
