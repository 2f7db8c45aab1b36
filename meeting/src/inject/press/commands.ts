/**
 * What the app can ask of the page. The page's own code can send the same records, so every field is read as if a
 * stranger had written it, and a name that isn't in the table asks for nothing.
 */
import { isTopFrame, post } from '../../frame';
import type { NameRefusal } from '../../records';
import { retap } from '../media/audio-taps';
import { heatCamera } from '../media/camera-cap';
import { GUEST_BUTTON } from '../page/control-maps';
import { chatField, nameField, setValue, valueOf } from '../page/fields';
import { find } from '../page/find-control';
import { cancelMicRequest } from '../page/mic-request';
import { bar } from '../page/page-bar';
import { setStyle } from '../page/page-style';
import { isDisabled, join, type MediaChoice } from './join';
import { click, tap } from './press';
import { react } from './reactions';
import { closePanels, openPanel, unstretchPanel } from './side-panel';
import { unmute } from './unmute';

type Fields = Readonly<Record<string, unknown>>;

/** What the chat's field held of our last draft, without blanks. */
let lastDraft = '';

const page: ReadonlyMap<unknown, (fields: Fields) => void | Promise<void>> = new Map([
  ['tap', ({ b }: Fields) => tapFor(textFrom(b))],
  ['unmute', unmute],
  ['react', ({ v }: Fields) => react(textFrom(v))],
  ['bar', ({ v }: Fields) => bar(v === true)],
  ['raiseHand', () => tap('RAISE_HAND')],
  ['panel', ({ b }: Fields) => (b ? openPanel(textFrom(b)) : closePanels())],
  ['draft', ({ v }: Fields) => draft(textFrom(v))],
  ['name', ({ v }: Fields) => writeName(textFrom(v))],
  ['join', (fields: Fields) => join(choiceFrom(fields))],
  ['heat', ({ fps }: Fields) => heatCamera(fps)],
  ['gone', appGone],
]);

export function command(record: unknown): void {
  if (typeof record !== 'object' || record === null) return;
  const fields: Fields = { ...record };
  if (fields['c'] === 'retap') retap();
  if (!isTopFrame) return;
  if (fields['c'] === 'css' && textFrom(fields['v'])) setStyle('__qv_css', textFrom(fields['v']));
  void run(fields);
}

async function run(fields: Fields): Promise<void> {
  try {
    await page.get(fields['c'])?.(fields);
  } catch {
    // The page's own error handlers must not hear of a fault of ours.
  }
}

/** The app presses the microphone for the person, who has then decided. */
function tapFor(control: string): Promise<void> {
  if (control === 'MUTE') cancelMicRequest();
  return tap(control);
}

/** Written and not sent: sending is left to the person. What they have written or changed there stays. */
function draft(text: string): void {
  const field = chatField();
  const isFree = field !== undefined && ['', lastDraft].includes(lettersOf(field));
  if (isFree) {
    setValue(field, text);
    lastDraft = lettersOf(field);
  }
  post({ k: 'draft', ok: isFree });
}

/** The page's editor may break the lines of a draft in its own way. */
const lettersOf = (field: Element) => valueOf(field).replace(/\s+/g, '');

/** Told by the relay: the person is left with the page's own buttons, and nothing may lie over them. */
function appGone(): void {
  bar(true);
  unstretchPanel();
}

function writeName(text: string): void {
  const field = nameField();
  const guestWay = find(GUEST_BUTTON);
  const why = nameRefusal(field, guestWay, text);
  if (field && !why) setValue(field, text);
  // So that the field is there when the app tries again.
  if (guestWay && !isDisabled(guestWay)) click(guestWay);
  post({ k: 'name', ok: !why, why: why ?? '' });
}

function nameRefusal(
  field: HTMLInputElement | undefined,
  guestWay: Element | undefined,
  text: string,
): NameRefusal | undefined {
  if (!field) return guestWay ? 'guest' : 'field';
  if (field.value) return 'filled';
  return text ? undefined : 'empty';
}

/** A choice only when it names both. */
function choiceFrom({ mu, cam }: Fields): MediaChoice | undefined {
  const isFlag = (value: unknown) => value === 0 || value === 1;
  return isFlag(mu) && isFlag(cam) ? { mu: mu ? 1 : 0, cam: cam ? 1 : 0 } : undefined;
}

const textFrom = (value: unknown): string => (typeof value === 'string' ? value : '');
