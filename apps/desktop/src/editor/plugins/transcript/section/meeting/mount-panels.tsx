/** Draws the panels of a meeting inside the element that its section has for them. Loaded with the first section that needs one. */
import { createRoot } from 'react-dom/client';
import '@/recordings/translate';
import { MeetingInterruptedNotice, type MeetingInterruptedNoticeProps } from './MeetingInterruptedNotice';
import { MeetingSpeakersAction, type MeetingSpeakersActionProps } from './MeetingSpeakersAction';
import type { ShownSection } from '../shown-section';
import './meeting-panels.css';
import { retryMissingText } from './retry-missing-text';

export interface PanelsProps {
  readonly notice: Omit<MeetingInterruptedNoticeProps, 'retryMissing'> | null;
  readonly speakers: MeetingSpeakersActionProps | null;
}

export interface MountedPanels {
  readonly show: (panels: PanelsProps) => void;
  readonly unmount: () => void;
}

export function mountPanels(host: HTMLElement, section: ShownSection): MountedPanels {
  // The editor keeps the caret while somebody presses a button.
  host.addEventListener('mousedown', (event) => event.preventDefault());
  const root = createRoot(host);
  const retryMissing = () => retryMissingText(section);
  return {
    show({ notice, speakers }) {
      host.hidden = !notice && !speakers;
      root.render(
        <>
          {notice && <MeetingInterruptedNotice {...notice} retryMissing={retryMissing} />}
          {speakers && <MeetingSpeakersAction {...speakers} />}
        </>,
      );
    },
    // Not at once: the press that ends it may still be on its way.
    unmount: () => void setTimeout(() => root.unmount()),
  };
}
