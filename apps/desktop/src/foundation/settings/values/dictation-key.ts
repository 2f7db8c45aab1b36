/** The dictation key that the desktop host proposes on the first run; a key that the person chose comes before it. */
import { fieldsOf } from '@/domain/unknown-value';

export interface DictationKeyDefault {
  readonly binding: string;
  readonly mode: 'hold' | 'toggle';
}

export function normalizeDictationKeyDefault(value: unknown): DictationKeyDefault | null {
  const { binding, mode } = fieldsOf(value);
  if (typeof binding !== 'string' || binding === '') return null;
  return mode === 'hold' || mode === 'toggle' ? { binding, mode } : null;
}

/** The bindings to store: the host's proposal is no choice of the person, so it is left out. */
export function withoutDefaultDictateBinding(
  hotkeys: Readonly<Record<string, string>>,
  proposed: DictationKeyDefault | null,
): Readonly<Record<string, string>> {
  if (!proposed || hotkeys['dictate'] !== proposed.binding) return hotkeys;
  const { dictate: _, ...chosen } = hotkeys;
  return chosen;
}
