/*
 * Feeds odd stored values to the settings' normalizers and compares what comes out. Most of it is
 * a table: each entry names a rule, gives its function and lists pairs of input and result, and
 * one parameterised test runs through them. Rules that need a second argument or a narrower type
 * are wrapped in an arrow function, so that the loop can call every rule with a single value. The
 * dictation key has a further test of its own, because leaving out the host's proposal depends on
 * two arguments.
 */
import { describe, expect, test } from 'vitest';
import { normalizeEngineAndSelection, normalizeModelSelection } from './assistant-model';
import { normalizeDictationKeyDefault, withoutDefaultDictateBinding } from './dictation-key';
import { DEFAULT_NOTE_READING, normalizeNoteReading } from './note-reading';
import { normalizeReaderDisplay } from './reader-display';
import { normalizeRecoveryRetention } from './recovery-retention';
import { DEFAULT_SCREEN_TRANSLATOR, normalizeScreenTranslator } from './screen-translator';
import {
  normalizeDictationVocabulary,
  normalizeLiveOutputMode,
  normalizeTtsLanguage,
  normalizeTtsVoice,
} from './speech';
import { normalizeTranscribeChoice } from './transcribe-choice';
import { DEFAULT_WAKE_WORD, normalizeWakeWord } from './wake-word';

/**
 * Taken from the rule itself, so the `null` case shows only that `null` reads like an empty
 * record. The literal 22, 0 and "paper" in the case after it pin three of the defaults.
 */
const readerDefaults = normalizeReaderDisplay({});
/**
 * What the own service falls back to: a blank model id becomes its own id, and any effort other
 * than "high", such as "max", becomes "basic".
 */
const ownBasic = { origin: 'quenvarlis', modelId: 'quenvarlis', effortId: 'basic' };
/**
 * A record that is enabled and current, so when a case comes out disabled, its phrases are the
 * reason: "Atención" and "atencion!" sound alike, "Eh" has fewer than four letters, and seven
 * words are one too many. `more` is spread last so that a case can replace a field; with version 1
 * the record is disabled and an old default phrase gives way to the present one.
 */
const wakeWord = (activation: string, finish: string, more = {}): object => ({
  version: 2,
  enabled: true,
  language: 'es',
  activation: { phrase: activation },
  finish: { phrase: finish },
  ...more,
});

/** For each rule: what may stand in storage, and what becomes of it. A record names only the fields that matter. */
const RULES: [name: string, rule: (stored: unknown) => unknown, cases: [stored: unknown, becomes: unknown][]][] = [
  [
    'screen translator',
    (stored) => normalizeScreenTranslator(stored, 'fr'),
    [
      ['junk', { ...DEFAULT_SCREEN_TRANSLATOR, target_lang: 'fr' }],
      [
        { refresh_ms: 249, lens_opacity: 0.48, source_lang: '', mode: 'fast', show_outline: 0 },
        { refresh_ms: 300, lens_opacity: 0.5, source_lang: 'eng+spa', mode: 'static', show_outline: true },
      ],
      [
        { refresh_ms: '1250', lens_opacity: 0.9, target_lang: 'pt-br' },
        { refresh_ms: 1300, lens_opacity: 0.85, target_lang: 'pt-br' },
      ],
      [
        { refresh_ms: null, lens_opacity: '' },
        { refresh_ms: 500, lens_opacity: 0.48 },
      ],
    ],
  ],
  [
    'reader display',
    normalizeReaderDisplay,
    [
      [null, readerDefaults],
      [
        { font_size: '30', line_height: 9, letter_spacing: NaN, theme: 'sepia', highlight_mode: 'none' },
        { font_size: 22, line_height: 2.6, letter_spacing: 0, theme: 'paper', highlight_mode: 'none' },
      ],
    ],
  ],
  [
    'note reading',
    normalizeNoteReading,
    [
      [[1], DEFAULT_NOTE_READING],
      [
        { where: 'widget', signal: 'all', color: 2, follow: 0, rate: '1.5' },
        { where: 'widget', signal: 'both', color: '1', follow: true, rate: 1.5 },
      ],
      [{ rate: 1.6 }, { rate: 1 }],
    ],
  ],
  [
    'read-aloud language',
    normalizeTtsLanguage,
    [
      [' PT-br ', 'pt'],
      ['sv', 'auto'],
      [7, 'auto'],
    ],
  ],
  [
    'read-aloud voice',
    normalizeTtsVoice,
    [
      [' AUTO ', 'auto'],
      [' Nova ', 'Nova'],
      [{}, 'auto'],
    ],
  ],
  [
    'dictation vocabulary',
    normalizeDictationVocabulary,
    [
      [`${' '.repeat(600)}late`, undefined],
      [` Añil, ${'x'.repeat(600)}`, `Añil, ${'x'.repeat(593)}`],
      [['Añil'], undefined],
    ],
  ],
  ['live output', normalizeLiveOutputMode, [['both', 'original']]],
  [
    'recovery retention',
    normalizeRecoveryRetention,
    [
      ['off', 'off'],
      ['90d', '30d'],
    ],
  ],
  [
    'wake word',
    normalizeWakeWord,
    [
      [undefined, DEFAULT_WAKE_WORD],
      [
        wakeWord(' Escúchame ya ', 'Hasta aquí'),
        { enabled: true, language: 'es', activation: { phrase: 'Escúchame ya' } },
      ],
      [wakeWord('Quenvaron', 'Quenvarof'), { enabled: true }],
      [wakeWord('Atención', 'atencion!'), { enabled: false }],
      [wakeWord('Eh', 'Hasta aquí'), { enabled: false }],
      [wakeWord('uno dos tres cuatro cinco seis siete', 'Hasta aquí'), { enabled: false }],
      [wakeWord('Finish dictation', 'Hasta aquí'), { activation: { phrase: 'Finish dictation' }, enabled: true }],
      [
        wakeWord('Escucha', 'Finish dictation', { version: 1 }),
        { version: 2, enabled: false, activation: { phrase: 'Escucha' }, finish: DEFAULT_WAKE_WORD.finish },
      ],
    ],
  ],
  [
    'assistant model',
    normalizeModelSelection,
    [
      [[], null],
      [{ origin: 'elsewhere', modelId: 'x' }, null],
      [{ origin: 'quenvarlis', modelId: ' ', effortId: 'max' }, ownBasic],
      [
        { origin: 'custom', modelId: ' m ', effortId: ' ' },
        { origin: 'custom', modelId: 'm', effortId: 'default' },
      ],
      [
        { origin: 'codex', serviceTierId: ' ' },
        { modelId: '', effortId: '', serviceTierId: null },
      ],
    ],
  ],
  [
    'assistant engine and model',
    (stored) => normalizeEngineAndSelection(stored as never),
    [
      [{}, { selection: null, enginePreference: null }],
      [
        { selection: { origin: 'hermes' }, enginePreference: 'grok' },
        { selection: ownBasic, enginePreference: 'normal' },
      ],
      [{ enginePreference: 'deep' }, { selection: { ...ownBasic, effortId: 'high' }, enginePreference: 'deep' }],
      [{ enginePreference: 'hermes' }, { selection: ownBasic, enginePreference: 'normal' }],
    ],
  ],
  [
    'transcription choice',
    normalizeTranscribeChoice,
    [
      [
        { language: 'es', diarization: true },
        { language: 'es', diarization: false },
      ],
      [
        { language: 'es', diarization: true, speakersAsked: true },
        { language: 'es', diarization: true },
      ],
      [{ language: '', diarization: true, speakersAsked: true }, null],
    ],
  ],
  [
    'the host’s dictation key',
    normalizeDictationKeyDefault,
    [
      [
        { binding: 'ControlRight', mode: 'hold', more: 1 },
        { binding: 'ControlRight', mode: 'hold' },
      ],
      [{ binding: 'F9', mode: 'tap' }, null],
    ],
  ],
];

describe('odd stored values become valid ones', () => {
  test.each(RULES)('%s', (_, rule, cases) => {
    // The order of steps within a rule shows in the results. A refresh of 249 rounds to 200 and is
    // then raised to 300, while "1250" rounds up to 1300. The vocabulary is cut to 600 characters
    // before it is trimmed, so a space and "Añil, " take seven of them and leave 593 for the x's,
    // and a word behind 600 spaces is lost.
    for (const [stored, becomes] of cases) {
      const result = rule(stored);
      // `typeof null` is "object" too, so `null` is excluded here and compared exactly, like text
      // and `undefined`. Records are matched by the fields that the case names; the others go
      // unchecked.
      if (typeof becomes === 'object' && becomes !== null) expect(result).toMatchObject(becomes);
      else expect(result).toBe(becomes);
    }
  });
});

test('the host’s proposal for the dictation key is not stored as a choice', () => {
  // `as const` keeps `mode` the literal "hold"; as a plain string it would not fit
  // `DictationKeyDefault`.
  const proposed = { binding: 'F9', mode: 'hold' } as const;
  // The binding equals the proposal, so it goes, and the other hotkeys stay.
  expect(withoutDefaultDictateBinding({ dictate: 'F9', translate: 'F8' }, proposed)).toEqual({ translate: 'F8' });
  // F7 differs from the proposed F9, so it counts as the person's choice.
  expect(withoutDefaultDictateBinding({ dictate: 'F7' }, proposed)).toEqual({ dictate: 'F7' });
});
