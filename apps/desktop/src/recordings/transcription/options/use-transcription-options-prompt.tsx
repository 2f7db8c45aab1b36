/**
 * Asks the person how something is to be transcribed. Whoever has a screen mounts the `element`; code without one, such as the
 * assistant, asks with the function alone.
 *
 *   nobody asks ──► asked ──► answered, and the answer is remembered
 *       another question, Escape, the asker gives up, the screen goes away ──► cancelled
 */
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import {
  expectedSpeakersInvalid,
  expectedSpeakersOption,
  type TranscriptionOptions,
} from '@/domain/sound/expected-speakers';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import type { Translate } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { openEntityOrigin, originReasonKey } from '@/workspace/processes/entity-origin';
import { translateNow } from '../../translate';
import type { TranscribedFileRecord } from '../media/transcribed-files';
import { type RepeatedFileEntry, RepeatedFilesNotice } from './RepeatedFilesNotice';
import { TranscriptionOptionsMenu, type TranscriptionSourceCard } from './TranscriptionOptionsMenu';
import type { MenuAnchor } from './use-menu-place';

export interface TranscriptionOptionsRequest {
  /** What is chosen at first. */
  readonly advanced: TranscriptionOptions;
  readonly summary?: TranscriptionSourceCard;
  /** Stands in for a missing summary. */
  readonly description: string;
  /** Null for the middle of the window. */
  readonly anchor: MenuAnchor | null;
  /** Of so many files, those that were transcribed before. */
  readonly repeats?: { readonly files: readonly RepeatedFileEntry[]; readonly of: number };
  /** Why there can only be one speaker. */
  readonly singleVoice?: string;
  /** It is about links alone. */
  readonly isLink?: boolean;
  /**
   * Gives way to the label for repeating when the request is about a single file that was
   * transcribed before.
   */
  readonly confirmLabel?: string;
}

export type TranscriptionOptionsAnswer =
  | { readonly kind: 'full'; readonly advanced: ConfirmedOptions }
  | { readonly kind: 'cancel' };

/** The number of speakers is one that can be right. */
export interface ConfirmedOptions extends TranscriptionOptions {
  readonly expectedSpeakers?: number;
}

/**
 * Questions are told apart by object identity, both when one is answered and when the next one is
 * shown, so the stored object must not be copied.
 */
interface Question {
  readonly request: TranscriptionOptionsRequest;
  readonly answer: (answer: TranscriptionOptionsAnswer) => void;
}

const CANCEL = { kind: 'cancel' } as const;

export function useTranscriptionOptionsPrompt(t: Translate) {
  // React calls `optionsPrompt` for the first render only, so `ask` stays the same function and
  // the store and host count last as long as the component that uses the hook.
  const [prompt] = useState(optionsPrompt);
  return { askTranscriptionOptions: prompt.ask, element: <OptionsPrompt t={t} prompt={prompt} /> };
}

function optionsPrompt() {
  const useQuestion = create<{ readonly question: Question | null }>()(() => ({ question: null }));
  const cancel = () => useQuestion.getState().question?.answer(CANCEL);
  let hosts = 0;

  return {
    useQuestion,
    /** For the element, while it is mounted. */
    host(): () => void {
      hosts += 1;
      return () => {
        hosts -= 1;
        cancel();
      };
    },
    // Cancelling is an ordinary answer here, not a rejection, so callers look at `kind`. At most
    // one question is open at a time.
    ask(request: TranscriptionOptionsRequest, signal?: AbortSignal): Promise<TranscriptionOptionsAnswer> {
      // A signal that is already aborted fires no further event, so a listener would wait forever.
      // Checking before `cancel()` also leaves a question that is open now untouched.
      if (signal?.aborted) return Promise.resolve(CANCEL);
      if (hosts === 0) {
        reportError('transcription.options.unhosted', new Error('No screen shows the transcription options.'));
        return Promise.resolve(CANCEL);
      }
      // Settles the question before this one; otherwise its asker would wait forever once the
      // store holds the new one.
      cancel();
      return new Promise((resolve) => {
        const giveUp = () => question.answer(CANCEL);
        const question: Question = {
          request,
          answer(answer) {
            signal?.removeEventListener('abort', giveUp);
            // A question that was replaced or is fading may be answered again. The comparison
            // keeps that from closing a newer one, and resolving a settled promise again does
            // nothing.
            if (useQuestion.getState().question === question) useQuestion.setState({ question: null });
            resolve(answer);
          },
        };
        signal?.addEventListener('abort', giveUp);
        useQuestion.setState({ question });
      });
    },
  };
}

interface OptionsPromptProps {
  readonly t: Translate;
  readonly prompt: ReturnType<typeof optionsPrompt>;
}

function OptionsPrompt({ t, prompt }: OptionsPromptProps) {
  const question = prompt.useQuestion((state) => state.question);
  // Questions can be asked only after this effect has run. Its cleanup cancels an open one, which
  // nobody could answer any more.
  useEffect(() => prompt.host(), [prompt]);
  // Goes on showing the last one while it fades.
  const [asked, setAsked] = useState({ question, count: 0 });
  // Setting state while rendering makes React render again at once with the new question. The
  // count serves as the key, so each question starts with its own options: the first has 1, keeps
  // it while it fades, and the next gets 2.
  if (question && question !== asked.question) setAsked({ question, count: asked.count + 1 });
  return asked.question && <OptionsQuestion key={asked.count} t={t} open={question !== null} {...asked.question} />;
}

function OptionsQuestion({ t, open, request, answer }: Question & { readonly t: Translate; readonly open: boolean }) {
  const { summary, description, anchor, repeats, singleVoice, isLink, confirmLabel } = request;
  // Read from the request on mounting only; the changing key is what brings in the options of the
  // next request.
  const [options, setOptions] = useState(request.advanced);
  const isRepeat = repeats?.of === 1 && repeats.files.length === 1;
  const isInvalid = expectedSpeakersInvalid(options);
  const confirm = () => {
    // Language and switch are remembered for next time, while the number of speakers and the
    // skipping go into this answer only. Both are left out when unset: `es`, speakers told apart
    // and 3 give `expectedSpeakers: 3` and no `skipRepeats` key.
    const { language, diarization, skipRepeats } = options;
    const expectedSpeakers = expectedSpeakersOption(options);
    useSettingsStore.getState().setTranscribeChoice({ language, diarization });
    answer({
      kind: 'full',
      advanced: {
        language,
        diarization,
        ...(expectedSpeakers && { expectedSpeakers }),
        ...(skipRepeats && { skipRepeats }),
      },
    });
  };
  const skipRepeats = (isOn: boolean) => () => setOptions({ ...options, skipRepeats: isOn });
  // Five of eight files is a mixture, so skipping is offered. Where all of them are repeats,
  // skipping would leave nothing to transcribe, and neither button is passed.
  const isMixed = repeats !== undefined && repeats.files.length < repeats.of;
  return (
    <TranscriptionOptionsMenu
      t={t}
      open={open}
      anchor={anchor}
      onClose={() => answer(CANCEL)}
      source={summary ?? { icon: 'description', title: description, sub: '' }}
      notices={
        repeats && (
          <RepeatedFilesNotice
            t={t}
            repeats={repeats.files}
            of={repeats.of}
            onOpen={(previous) => {
              // Opening an earlier place gives up this question, so the asker gets a cancel and
              // nothing is transcribed.
              answer(CANCEL);
              void openPlace(previous);
            }}
            {...(isMixed && (options.skipRepeats ? { onKeep: skipRepeats(false) } : { onSkip: skipRepeats(true) }))}
          />
        )
      }
      settings={{ value: options, onChange: setOptions, singleVoice, isLink }}
      confirm={{
        label: isRepeat ? t('repeats.keepOne') : (confirmLabel ?? t('editor.transcribe.confirm')),
        disabled: isInvalid,
        onConfirm: confirm,
      }}
    />
  );
}

/**
 * Nobody awaits this, so an outcome other than `ok` is shown to the person as an error
 * notification.
 */
async function openPlace({ place }: TranscribedFileRecord): Promise<void> {
  const outcome = await openEntityOrigin(place);
  if (outcome !== 'ok') useNotificationsStore.getState().push(translateNow(originReasonKey(outcome)), 'error');
}
