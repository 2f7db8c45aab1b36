/** What is said, as text at once: over lines that break, in another language, and on two devices that both want to record. */
import { useEffect, useState } from 'react';
import { formatMsClock } from '@/domain/durations';
import '@/recordings/translate';
import type { LiveSegment } from '@/text/transcript/turns';
import { Button } from '@/ui/Button';
import { Radio } from '@/ui/Choice';
import { Select } from '@/ui/Select';
import { Notices } from '../Notices';
import { resumeText, type Service, startRun, stopRun, translateInto, useRun } from './live-text/run';
import { Trouble } from './live-text/Trouble';
import { PretendedMicrophones } from './microphones/PretendedMicrophones';
import './microphones/microphones.css';

/**
 * Typed by Service, so a new service doesn't compile until it has a label here. The list of radio
 * buttons is written out separately and has to be extended by hand.
 */
const SERVICES: Readonly<Record<Service, string>> = {
  resumable: 'The stream that survives a broken line',
  realtime: 'The one for dictations',
};

/**
 * The chosen service is state of this page and counts only at the moment startRun gets it. A run
 * keeps the client it began with, which is why the radio buttons are locked until the status is
 * idle again. Everything else shown comes from the useRun store.
 */
export default function LiveTextPage() {
  const [service, setService] = useState<Service>('resumable');
  const { status, told, delayMs } = useRun();
  // The run lives in a module and would outlast the page, so leaving the page has to stop it. The
  // effect does nothing on mounting and returns the stop as its cleanup; with no run going,
  // stopRun returns at once.
  useEffect(() => () => void stopRun(), []);
  const isIdle = status === 'idle';
  return (
    <>
      <h2>Live text</h2>
      <p>The cloud hears English numbers alone: take a pretended microphone, which counts aloud.</p>
      <PretendedMicrophones />
      <fieldset className="buttons">
        <legend>Written by</legend>
        {(['resumable', 'realtime'] as const).map((name) => (
          <Radio
            key={name}
            name="service"
            label={SERVICES[name]}
            checked={name === service}
            disabled={!isIdle}
            onChange={() => setService(name)}
          />
        ))}
      </fieldset>
      <div className="buttons">
        <Button size="sm" onClick={() => void (isIdle ? startRun(service) : stopRun())}>
          {isIdle ? 'Record' : 'Stop'}
        </Button>
        <Button variant="outline" size="sm" onClick={() => void resumeText()}>
          Write again
        </Button>
        <Language />
        <output>{status}</output>
        {delayMs !== null && <output>text {delayMs} ms after the word began</output>}
      </div>
      <Text />
      <Gaps />
      <ol aria-label="What the recording was told">
        {told.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ol>
      <Trouble />
      <Notices />
    </>
  );
}

const LANGUAGES = [
  { value: '', label: 'As it is said' },
  { value: 'es', label: 'In Spanish' },
  { value: 'fr', label: 'In French' },
];

function Language() {
  // Takes just the translation from the store, so new text doesn't render this again unless the
  // translation changes with it.
  const { enabled, targetLanguage, status } = useRun(({ translation }) => translation);
  return (
    <>
      <Select
        aria-label="Language"
        options={LANGUAGES}
        value={enabled ? targetLanguage : ''}
        onChange={translateInto}
      />
      {enabled && <output>{status}</output>}
    </>
  );
}

/**
 * Finished segments get a row each, keyed by id, so a later translation changes its row in place.
 * The last row joins the unfinished text of all channels.
 */
function Text() {
  const { segments, interim } = useRun();
  return (
    <table aria-label="Text">
      <tbody>
        {segments.map((segment) => (
          <Row key={segment.id} {...segment} />
        ))}
        <tr>
          <td />
          <td />
          <td>
            <em>{Object.values(interim).join(' ')}</em>
          </td>
        </tr>
      </tbody>
    </table>
  );
}

/**
 * Compares the start loosely with null, so a missing one leaves the cell blank while 0 still gives
 * a time. The original appears only where it differs from the text, as after a translation; a
 * false renders nothing.
 */
function Row({ start_ms: start, speaker, text, source_text: source, translation_status: status }: LiveSegment) {
  return (
    <tr>
      <td>{start == null ? '' : formatMsClock(start)}</td>
      <td>{speaker}</td>
      <td>{text}</td>
      <td>{source !== text && source}</td>
      <td>{status !== 'not_requested' && status}</td>
    </tr>
  );
}

/**
 * A gap whose end is null is still going on and reads “on”; once it ends, the same entry shows
 * both times.
 */
function Gaps() {
  const gaps = useRun(({ gaps: all }) => all);
  return (
    <ul aria-label="Without text">
      {gaps.map(({ from, to }) => (
        <li key={from}>
          No text from {formatMsClock(from)} {to === null ? 'on' : `to ${formatMsClock(to)}`}
        </li>
      ))}
    </ul>
  );
}
