/**
 * Stands in for the menu of the notes screen that asks what to transcribe, a file or a link, and then how. `openTranscriptionSourceMenu`
 * opens it, as the "/" menu of a note does.
 */
import { Z_INDEX } from '@quenvarlis/design-tokens';
import { type FormEvent, useLayoutEffect, useRef, useState } from 'react';
import { LINKS_TO_TRY } from '@dev/host/media/links';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { checkTranscriptionLink, linkLabel } from '@/recordings/transcription/links/check-link';
import { fileOptionSubtitle, repeatedFiles } from '@/recordings/transcription/options/chosen-files';
import { rememberedTranscribeAdvanced } from '@/recordings/transcription/options/remembered-choice';
import { MENU_WIDTH, useMenuPlace } from '@/recordings/transcription/options/use-menu-place';
import {
  type ConfirmedOptions,
  type TranscriptionOptionsRequest,
  useTranscriptionOptionsPrompt,
} from '@/recordings/transcription/options/use-transcription-options-prompt';
import {
  type TranscriptionSourceAnchor,
  transcriptionSourceAnchor,
  useTranscriptionSourceMenu,
} from '@/recordings/transcription/source-menu';
import { Button } from '@/ui/Button';
import { MotionPopover } from '@/ui/floating/MotionPopover';
import { focusedElement, returnFocus } from '@/ui/focus';
import { useEscapeKey } from '@/ui/modal-stack';
import type { TranscriptionSource } from '@/window/note/into-editor';
import './transcribe-menu.css';

/**
 * Nothing calls onStart unless the options were confirmed in full. It gets the sources without the
 * repeats that the person chose to skip. Its result is awaited, so a promise that rejects is
 * reported like any other failure of the start.
 */
interface TranscribeMenuProps {
  /** Without an anchor it was asked for outside of a note. */
  readonly onStart: (
    sources: readonly TranscriptionSource[],
    options: ConfirmedOptions,
    anchor: TranscriptionSourceAnchor | null,
  ) => unknown;
}

/**
 * A choice goes from SourceChoice to start and on to take, which closes this menu, asks for the
 * options and only then calls onStart. Whether the menu is open, and where, is kept in a store, so
 * it can be opened from outside without props. The options prompt stands beside the popover and
 * not in it, because it is asked after the menu has closed.
 */
export function TranscribeMenu({ onStart }: TranscribeMenuProps) {
  const t = useT();
  const { open, coords } = useTranscriptionSourceMenu();
  const { askTranscriptionOptions, element } = useTranscriptionOptionsPrompt(t);
  const surface = useRef<HTMLDivElement>(null);
  const place = useMenuPlace(open, surface, coords);
  useEscapeKey(open, surface, close);
  useLayoutEffect(() => {
    const layer = surface.current;
    if (!open || !layer) return undefined;
    // What had the focus has to be noted before the link's field takes it. The cleanup gives it
    // back when the menu closes or is unmounted.
    const before = focusedElement();
    layer.querySelector('input')?.focus({ preventScroll: true });
    return () => returnFocus(layer, before);
  }, [open]);

  const take = async (sources: readonly TranscriptionSource[]) => {
    // Read before the menu closes and before the first await, so it belongs to this opening,
    // whatever is opened while the options are asked.
    const anchor = transcriptionSourceAnchor();
    close();
    const { language, diarization } = useTranscriptionStore.getState();
    // The prompt appears only once describe has measured the files and looked for repeats. Without
    // an anchor the coordinates are left out, too.
    const answer = await askTranscriptionOptions({
      ...(await describe(sources, t)),
      advanced: rememberedTranscribeAdvanced({ language, diarization }),
      anchor: anchor && coords,
    });
    // Any other kind of answer ends here, and nothing is started.
    if (answer.kind === 'full') await onStart(await withoutSkipped(sources, answer.advanced), answer.advanced, anchor);
  };
  // Returns at once. Whatever fails later, from reading the files to onStart, is caught here,
  // since no caller waits for the promise.
  const start = (sources: readonly TranscriptionSource[]) =>
    void take(sources).catch((failure: unknown) => reportError('workbench.transcribe', failure));
  return (
    <>
      <MotionPopover
        open={open}
        onClose={close}
        closeOn="mouseDown"
        role="dialog"
        ariaLabel="What is to be transcribed?"
        backdropStyle={{ zIndex: Z_INDEX.popover }}
        surfaceRef={surface}
        surfaceClassName="qv-floating transcribe-menu"
        surfaceStyle={{ ...place, width: Math.min(MENU_WIDTH, place?.maxWidth ?? MENU_WIDTH), zIndex: Z_INDEX.popover }}
      >
        <SourceChoice onChoose={start} />
      </MotionPopover>
      {element}
    </>
  );
}

/**
 * Links and files leave by the same callback, always as a list. A link is checked first and may be
 * refused, while files are handed on as they are.
 */
function SourceChoice({ onChoose }: { readonly onChoose: (sources: readonly TranscriptionSource[]) => void }) {
  const [url, setUrl] = useState('');
  const [refusal, setRefusal] = useState('');
  const input = useRef<HTMLInputElement>(null);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    try {
      // Only the check of the link is expected to throw here. What fails after the choice is
      // asynchronous and doesn't reach this catch.
      onChoose([checkTranscriptionLink(url)]);
    } catch (failure) {
      setRefusal(personFacingMessage(failure));
    }
  };
  return (
    <form noValidate onSubmit={submit}>
      <label>
        A link to a talk or a recording
        <input
          type="url"
          list="pretended-links"
          placeholder="https://"
          value={url}
          onChange={({ target }) => {
            setUrl(target.value);
            // The refusal was about the former text, so it goes with the first change.
            setRefusal('');
          }}
        />
      </label>
      <datalist id="pretended-links">
        {LINKS_TO_TRY.map((link) => (
          <option key={link} value={link} />
        ))}
      </datalist>
      {refusal !== '' && <p role="alert">{refusal}</p>}
      <div className="buttons">
        <Button type="submit" size="sm" leftIcon="link">
          Transcribe the link
        </Button>
        <Button size="sm" variant="outline" leftIcon="upload_file" onClick={() => input.current?.click()}>
          Upload a file
        </Button>
        <input
          ref={input}
          type="file"
          multiple
          hidden
          aria-label="File"
          onChange={({ target }) => {
            // The list of files is copied into an array. It is empty if nothing was chosen, and
            // then nothing starts.
            const files = [...(target.files ?? [])];
            if (files.length > 0) onChoose(files);
          }}
        />
      </div>
    </form>
  );
}

function close(): void {
  useTranscriptionSourceMenu.setState({ open: false });
}

/** 0 where the browser can't tell. */
async function secondsOf(file: File): Promise<number> {
  // The address keeps the file's data reachable for the audio element until it is revoked below.
  const audio = new Audio(URL.createObjectURL(file));
  // Either event settles the promise. Without the one for errors, a file that the browser can't
  // play would keep the options from ever being asked.
  const isKnown = await new Promise<boolean>((resolve) => {
    audio.addEventListener('loadedmetadata', () => resolve(true));
    audio.addEventListener('error', () => resolve(false));
  });
  // Not earlier, because the element loads from this address until one of the events has come.
  URL.revokeObjectURL(audio.src);
  // The duration can be Infinity for recordings that don't state their length, and that would
  // spoil the sum in describe.
  return isKnown && Number.isFinite(audio.duration) ? audio.duration : 0;
}

const isFile = (source: TranscriptionSource): source is File => source instanceof File;

/**
 * Links alone give a request without length or repeats. As soon as one file is among the sources,
 * the summary is that of files: the title names all sources, but only files count for the length.
 * Files of 90 and 30 seconds and one of unknown length give 90 + 30 + 0 = 120.
 */
async function describe(
  sources: readonly TranscriptionSource[],
  t: Translate,
): Promise<Pick<TranscriptionOptionsRequest, 'summary' | 'description' | 'repeats' | 'isLink'>> {
  const title = sources.map((source) => (isFile(source) ? source.name : linkLabel(source))).join(', ');
  const files = sources.filter(isFile);
  if (files.length === 0) return { description: title, summary: { icon: 'link', title, sub: '' }, isLink: true };
  const lengths = await Promise.all(files.map(secondsOf));
  const seconds = lengths.reduce((sum, each) => sum + each, 0);
  return {
    description: title,
    summary: { icon: 'audio_file', title, sub: fileOptionSubtitle(t, seconds) },
    repeats: { files: await repeatedFiles(files), of: files.length },
  };
}

async function withoutSkipped(
  sources: readonly TranscriptionSource[],
  { skipRepeats }: ConfirmedOptions,
): Promise<readonly TranscriptionSource[]> {
  if (!skipRepeats) return sources;
  // A filter can't wait, so the flags are collected first, in the order of the sources. Each file
  // is asked about alone to learn which one is the repeat; a link never counts as one. For a new
  // file, a repeated one and a link the flags are false, true, false, and the first and the last
  // stay.
  const isRepeat = await Promise.all(
    sources.map(async (source) => isFile(source) && (await repeatedFiles([source])).length > 0),
  );
  return sources.filter((_, index) => !isRepeat[index]);
}
