/** What the host keeps, and how its disk does. */
import { useEffect, useState } from 'react';
import { RECORDING_TROUBLES, type RecordingTrouble } from '../../../host/recording-trouble';
import { fieldsOf, listOf } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { runDocumentsFlushHooks, tellDocumentsSaveSettled } from '@/foundation/storage/documents-flush';
import { Button } from '@/ui/Button';
import { Radio } from '@/ui/Choice';
import { NUMBER_WORDS, createEar } from '../../../sound/numbers';
import { files } from '../../host';

/**
 * A recording as the list shows it. path is what the host is asked with, and it serves as the key
 * of the row.
 */
interface KeptRecording {
  readonly path: string;
  readonly name: string;
  readonly bytes: number;
}

export function KeptRecordings() {
  const [kept, setKept] = useState<readonly KeptRecording[]>([]);
  useEffect(() => {
    // The answer comes from another process with no type to rely on, so it is taken as a list of
    // unknown fields and each one is converted. Without a bridge, or with one that lacks this
    // call, the answer is undefined.
    const read = async () => {
      const answer = await getDesktopBridge()?.listRecoveryRecordings?.(null);
      setKept(
        listOf(answer)
          .map(fieldsOf)
          .map(({ path, name, bytes }) => ({ path: String(path), name: String(name), bytes: Number(bytes) })),
      );
    };
    // Asked once a second, because recordings appear and grow while the page is open. The first
    // rows come a second after mounting.
    const timer = setInterval(() => void read(), 1000);
    return () => clearInterval(timer);
  }, []);
  return (
    <>
      <h3>On the disk</h3>
      {files ? (
        <>
          <Trouble />
          <Quit />
        </>
      ) : (
        <p>Nothing is kept without the desktop host and its process: `npm run dev` starts both.</p>
      )}
      <table>
        <tbody>
          {kept.map((recording) => (
            <Row key={recording.path} {...recording} />
          ))}
        </tbody>
      </table>
    </>
  );
}

function Trouble() {
  const [trouble, setTrouble] = useState<RecordingTrouble>('none');
  // The radio button changes at once, without waiting for the host to have taken the trouble on.
  const choose = (next: RecordingTrouble) => {
    setTrouble(next);
    void files?.call('setRecordingTrouble', [next]);
  };
  return (
    <fieldset className="buttons">
      <legend>Trouble</legend>
      {RECORDING_TROUBLES.map((name) => (
        <Radio key={name} name="trouble" label={name} checked={name === trouble} onChange={() => choose(name)} />
      ))}
    </fieldset>
  );
}

/** What isn't on the disk by then goes into a copy, or the person hears why the app can't quit. */
function Quit() {
  // Runs the hooks that save before quitting, but ends nothing itself. A failure is caught and
  // reported, so the press doesn't leave a rejected promise behind. The second button stands for
  // the person's staying after all.
  const quit = () =>
    runDocumentsFlushHooks({ exporting: true }).catch((failure: unknown) => reportError('app.quit', failure));
  return (
    <div className="buttons">
      <Button variant="outline" size="sm" onClick={() => void quit()}>
        The app quits
      </Button>
      <Button variant="outline" size="sm" onClick={tellDocumentsSaveSettled}>
        It stays open after all
      </Button>
    </div>
  );
}

/**
 * The name arrives percent-encoded and is decoded for reading. Sizes count 1000 bytes to the kB.
 * The player appears as soon as the file is read; the words follow when they have been recognised.
 */
function Row({ path, name, bytes }: KeptRecording) {
  const [url, setUrl] = useState('');
  const [heard, setHeard] = useState('');
  const open = async () => {
    const { bytes: sound } = fieldsOf(await getDesktopBridge()?.readRecoveryRecording?.(path));
    // Without a bridge or without bytes the row stays as it was.
    if (!(sound instanceof Uint8Array)) return;
    // A copy with a buffer of exactly its own size. The array received could be a view into a
    // larger buffer, and copy.buffer would then hold more than the file.
    const copy = Uint8Array.from(sound);
    // The blob has to be made first: decodeAudioData detaches the buffer it is given, and the copy
    // is empty afterwards.
    setUrl(URL.createObjectURL(new Blob([copy])));
    setHeard(await numbersIn(copy.buffer));
  };
  return (
    <tr>
      <td>{decodeURIComponent(name)}</td>
      <td>{Math.round(bytes / 1000)} kB</td>
      <td>
        <Button variant="outline" size="sm" onClick={() => void open()}>
          Open
        </Button>
      </td>
      <td>
        {url && <audio src={url} controls />}
        <output>{heard}</output>
      </td>
    </tr>
  );
}

/** The pretended microphones count aloud, so a gap can be told. */
async function numbersIn(file: ArrayBuffer): Promise<string> {
  // This context never renders, so one channel and one frame are enough. It is here to decode, and
  // decoding resamples to its rate of 16,000, the rate that the ear is made for.
  const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(file);
  const words = createEar(16_000)(sound.getChannelData(0)).map(({ word }) => word);
  // The words go round in sixteen, so the one after index 15 is index 0. The first word has none
  // before it and is skipped. Heard as indexes 14, 15, 0, 1, 3, the last breaks the order, as 2
  // should follow 1: at is 4, and the result reads "5 words, with a gap before the 5th". A
  // repeated word counts as a gap too, and the search ends at the first one.
  const gap = words.findIndex((word, at) => at > 0 && word !== NUMBER_WORDS[(indexOf(words[at - 1]) + 1) % 16]);
  return `${words.length} words, ${gap < 0 ? 'without a gap' : `with a gap before the ${gap + 1}th`}`;
}

/**
 * The default is there for the type, since an index into words may give undefined. A word that
 * isn't in the list gives -1.
 */
const indexOf = (word = '') => NUMBER_WORDS.indexOf(word);
