/*
 * Checks the question about transcription options in a browser, from the asking to the settled
 * answer. A small component mounts the prompt's hook and passes its asking function out to the
 * tests, which call it, work the dialog by keyboard, pointer or abort signal, and compare what the
 * promise gives. A new screen with the focus in a text field comes before each test, so a test can
 * see whether the focus returns there.
 */
import { useEffect } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { seriousFaults } from '@dev/testing/accessibility';
import { show, type Shown } from '@dev/testing/show';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useT } from '@/foundation/i18n/use-t';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { rememberedTranscribeAdvanced } from './remembered-choice';
import { type TranscriptionOptionsRequest, useTranscriptionOptionsPrompt } from './use-transcription-options-prompt';

type Ask = ReturnType<typeof useTranscriptionOptionsPrompt>['askTranscriptionOptions'];
let ask: Ask;

/**
 * With `isHosting` false the hook lives on while its element is unmounted, so `ask` can still be
 * called without a screen.
 */
function Screen({ isHosting }: { readonly isHosting: boolean }) {
  const { askTranscriptionOptions, element } = useTranscriptionOptionsPrompt(useT());
  useEffect(() => {
    ask = askTranscriptionOptions;
  }, [askTranscriptionOptions]);
  return (
    <>
      <input aria-label="Note" />
      {isHosting && element}
    </>
  );
}

const REQUEST: TranscriptionOptionsRequest = {
  advanced: { language: 'auto', diarization: false },
  description: 'Talk.wav',
  anchor: { left: 40, top: 60, bottom: 80 },
};
const question = page.getByRole('dialog', { name: 'Before transcribing' });
const confirm = () => question.getByRole('button', { name: 'Transcribe', exact: true });
const CANCELLED = { kind: 'cancel' };

let screen: Shown;
beforeEach(async () => {
  await page.viewport(800, 700);
  screen = show(<Screen isHosting />);
  await page.getByRole('textbox', { name: 'Note' }).click();
});

test('the keyboard alone chooses a language and a number of speakers, and the choice is remembered', async () => {
  const answer = ask(REQUEST);
  await expect.element(question.getByRole('button', { name: 'Spoken language' })).toHaveFocus();
  // Enter opens the list, `espa` finds the language with the code `es`, and the second Enter takes
  // it; Tab leads on to the switch, and the space turns it on. Keys go to whatever has the focus,
  // so the line above has to wait for it.
  await userEvent.keyboard('{Enter}espa{Enter}{Tab} ');
  await expect.element(question.getByRole('switch', { name: 'Tell speakers apart' })).toBeChecked();
  const count = question.getByRole('spinbutton', { name: 'How many speak?' });
  await userEvent.keyboard('{Tab}{ArrowDown}');
  await expect.element(count).toHaveValue('1');
  // 25 is above the limit of 20, and 2,5 isn't whole. Enter must not answer either: a promise
  // settled here could not hold the 3 that is typed later.
  for (const wrong of ['25', '2,5']) {
    await userEvent.fill(count, wrong);
    await expect.element(confirm()).toBeDisabled();
    await userEvent.keyboard('{Enter}');
    await expect.element(count).toHaveAccessibleDescription('A whole number from 1 to 20, or nothing.');
  }
  expect(await seriousFaults(question.element())).toEqual([]);
  await userEvent.clear(count);
  await expect.element(confirm()).toBeEnabled();
  await userEvent.keyboard('3{Enter}');
  expect(await answer).toEqual({ kind: 'full', advanced: { language: 'es', diarization: true, expectedSpeakers: 3 } });
  await expect.element(page.getByRole('textbox', { name: 'Note' })).toHaveFocus();
  // The 3 isn't remembered, since confirming stores the language and the switch alone.
  expect(rememberedTranscribeAdvanced(REQUEST.advanced)).toEqual({ language: 'es', diarization: true });
  // `nl` isn't among the offered languages, so the remembered one falls back to `auto`.
  useSettingsStore.getState().setTranscribeChoice({ language: 'nl', diarization: false });
  expect(rememberedTranscribeAdvanced(REQUEST.advanced).language).toBe('auto');
});

test('a question ends when another one comes, when the asker gives up, with Escape, and without a screen', async () => {
  const [older, newer] = [new AbortController(), new AbortController()];
  const first = ask(REQUEST, older.signal);
  const second = ask({ ...REQUEST, description: 'Other.wav' }, newer.signal);
  expect(await first).toEqual(CANCELLED);
  // The first question is settled and has taken its listener off this signal, so this abort must
  // leave the second one open.
  older.abort();
  await expect.element(question.getByText('Other.wav')).toBeVisible();
  newer.abort();
  expect(await second).toEqual(CANCELLED);
  expect(await ask(REQUEST, newer.signal)).toEqual(CANCELLED);

  const third = ask(REQUEST);
  await expect.element(confirm()).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(await third).toEqual(CANCELLED);
  await expect.element(page.getByRole('textbox', { name: 'Note' })).toHaveFocus();

  const last = ask(REQUEST);
  // Unmounting the element cancels the open question. Its answer is awaited first, so no host is
  // left when the next question is asked; that one is cancelled at once and reported.
  screen.update(<Screen isHosting={false} />);
  expect([await last, await ask(REQUEST)]).toEqual([CANCELLED, CANCELLED]);
  expect(useNotificationsStore.getState().items[0]?.context).toBe('transcription.options.unhosted');
});

test('of eight files five were transcribed before: three are named, and all five can be left out', async () => {
  const place = { entityType: 'note', entityId: 'n', title: 'Garden', path: 'Garden', module: 'notes' } as const;
  const previous = { name: 'Old.wav', size: 1, at: Date.now(), times: 2, place, speakers: false };
  const files = Array.from({ length: 5 }, (_, index) => ({ name: `${index + 1}.wav`, previous }));
  const answer = ask({ ...REQUEST, repeats: { files, of: 8 } });
  const notice = question.getByRole('alert');
  // Three of the five are listed by name, which leaves 5 − 3 = 2 for the remainder.
  await expect
    .element(notice)
    .toHaveTextContent(/Transcribed before: 5.*3\.wav · Just now, in “Garden” \(2 times so far\).*2 more/);
  expect(notice.getByRole('button', { name: 'Open “Garden”' }).elements()).toHaveLength(3);
  await notice.getByRole('button', { name: 'Skip' }).click();
  await expect.element(notice.getByRole('button', { name: 'Transcribe them again' })).toBeVisible();
  await confirm().click();
  expect(await answer).toMatchObject({ advanced: { skipRepeats: true } });

  // One file of one leaves nothing to skip by itself, so the only button in the notice is the one
  // that opens the note.
  const alone = ask({ ...REQUEST, repeats: { files: files.slice(0, 1), of: 1 } });
  await expect.element(notice).toHaveTextContent('You have transcribed this file before');
  expect(notice.getByRole('button').elements()).toHaveLength(1);
  await question.getByRole('button', { name: 'Transcribe again' }).click();
  expect(await alone).toMatchObject({ kind: 'full' });
});

test('near the lower edge it opens above, and stays there while it grows', async () => {
  void ask({ ...REQUEST, anchor: { left: 40, top: 420, bottom: 440 } });
  const edges = () => question.element().getBoundingClientRect();
  // The lower edge rests 6 pixels above the anchor's top: 420 − 6 = 414. It must still be there
  // once the field for the speakers has made the panel taller.
  await expect.poll(() => Math.round(edges().bottom)).toBe(414);
  await question.getByRole('switch').click();
  await expect.element(question.getByRole('spinbutton')).toBeVisible();
  await expect.poll(() => Math.round(edges().bottom)).toBe(414);
  // A resized window has the place found anew. The panel's usual 372 pixels don't fit into 300,
  // and its right edge keeps 8 free: 300 − 8 = 292.
  await page.viewport(300, 300);
  await expect.poll(() => edges().right).toBeLessThanOrEqual(292);
  await expect.element(confirm()).toBeInViewport();
});
