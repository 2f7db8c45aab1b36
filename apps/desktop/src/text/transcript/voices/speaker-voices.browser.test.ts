/*
 * Checks how a transcript's turns get their voices from speech that was heard with speakers and
 * times. Each test builds a section from given turns, makes up the heard segments with one word a
 * second, applies the separation and compares the turns that come out. Fixed cases cover
 * splitting, kept voices and the limits for leaving a turn unplaced. A property test then tries
 * random transcripts to show that no words get lost, and the last test covers input that is
 * refused with an error.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import type { Node } from '@milkdown/kit/prose/model';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { wordTokens } from '@/domain/sound/speaker-alignment';
import { buildTranscriptBlockNode } from '../section-nodes';
import type { GivenTurn } from '../turns';
import { applySpeakerSeparation, countUncertainSpeakerTurns, transcriptTurnStats } from './speaker-voices';
import { type SpeakerSegment, SpeakersUncertainError } from './speaker-words';

/**
 * Parsing an empty note is the way to the schema here; nodes made with another schema instance
 * couldn't be mixed with the parsed ones.
 */
const { parse } = await noteMarkdown();
const { schema } = parse('').type;

function sectionOf(...turns: GivenTurn[]): Node {
  // The source 'system' matters for the audio source: `placedIn` then asks the old speaker label
  // for its channel before it falls back on the turn's own.
  const section = buildTranscriptBlockNode(schema, { label: '', source: 'system', turns });
  if (!section) throw new Error('There is no section.');
  return section;
}

/** One word a second, spoken by whom the letters name: `say('A', 'one two')`. */
function hear(...speeches: [speaker: string, text: string, pause?: number][]): SpeakerSegment[] {
  // The clock runs on over all speeches, and a pause is added before its speech. With six words
  // each, `hear(['B', ONE], ['A', TWO, 1])` puts B at 0 to 6 and A at 7 to 13.
  let time = 0;
  return speeches.map(([speaker, text, pause = 0]) => {
    const start = (time += pause);
    const words = text.split(' ').map((word) => ({ text: word, start: time, end: (time += 1) }));
    return { speaker, text, start, end: time, words };
  });
}

/**
 * `textContent` joins the blocks of a turn without a space, so a translated turn reads as 'Uno.a b
 * c.', the translation followed directly by the original.
 */
const shown = (section: Node) =>
  section.children.map(
    ({ attrs, textContent }) => `${attrs['speakerId']} ${attrs['speakerConfidence']}: ${textContent}`,
  );

/**
 * The two sentences have no word in common, so no word of one can be matched in the other.
 */
const ONE = 'the river was high this spring';
const TWO = 'and nobody could cross over it';

test('a turn of two voices becomes two turns, each with its time', () => {
  const before = sectionOf({ turnId: 't', name: 'Speaker 1', speakerId: 'sys1', text: `${ONE}. ${TWO}.` });
  const after = applySpeakerSeparation(before, hear(['B', ONE], ['A', TWO, 1]), 'Speaker');
  // The numbers don't follow the labels: B is heard first here and becomes voice-1.
  expect(shown(after)).toEqual([`voice-1 1: ${ONE}.`, `voice-2 1: ${TWO}.`]);
  // The second part gets its index in the turn's id, so that the parts of one turn stay distinct.
  // Its time starts at 7 because of the one-second pause after six words.
  expect(after.child(1).attrs).toMatchObject({
    ord: 2,
    name: 'Speaker 2',
    turnId: 't:voice:2',
    start: 7,
    end: 13,
    time: '0:07',
    audioSource: 'system',
  });
  // `separated` is set only when every turn has a voice; `sessions` is the empty default for a
  // section without audio data.
  expect(after.attrs['meetingAudio']).toEqual({ sessions: [], separated: true });
  expect(transcriptTurnStats(after)).toEqual({ placed: 12, total: 12 });
});

test('a turn that has its voice keeps it and its name, with corrected words', () => {
  const heard = hear(['B', ONE], ['A', TWO]);
  const first = applySpeakerSeparation(sectionOf({ text: ONE }, { text: TWO }), heard, 'Speaker');
  // Applying the same result twice must change nothing.
  expect(applySpeakerSeparation(first, heard, 'Speaker').eq(first)).toBe(true);
  // One corrected word and a name given by hand stand for the edits that a person makes between
  // two separations.
  const words = schema.node('paragraph', null, schema.text(TWO.replace('could', 'can')));
  const named = schema.node('transcript_turn', { ...first.child(1).attrs, name: 'Ana' }, words);
  const edited = first.copy(first.content.replaceChild(1, named));
  // `toBe` asks for the same node object: a turn that keeps its voice is passed through and not
  // built anew, so its name and corrected word survive.
  expect(applySpeakerSeparation(edited, heard, 'Speaker').child(1)).toBe(named);
});

/**
 * Ten words make each one a tenth of the turn, which puts the cases just below and exactly at the
 * smallest share of 0.8.
 */
const TEN = 'a b c d e f g h i j';

// In the first case 7 of 10 words are heard, so the share 0.7 stays as the confidence; in the
// second, 8 of 10 reach 0.8 and the turn is placed with 1. In the third, 'e' was not heard just
// where the speaker changes, so no cut is certain. The two short turns differ only in the second
// of silence before the next speaker. A translated turn is cut only if both its texts can be cut
// alike: two sentences against two work, one against two doesn't.
test.each<[why: string, turn: GivenTurn, heard: SpeakerSegment[], expected: string[]]>([
  ['too few words were heard', { text: TEN }, hear(['A', 'a x c x e x g h i j']), [`unknown 0.7: ${TEN}`]],
  ['enough were', { text: TEN }, hear(['A', 'a b x x e f g h i j']), [`voice-1 1: ${TEN}`]],
  ['the change isn’t certain', { text: TEN }, hear(['A', 'a b c d x'], ['B', 'f g h i j']), [`unknown 0: ${TEN}`]],
  ['somebody else goes on at once', { text: 'a b c' }, hear(['A', 'a b c'], ['B', 'x']), ['unknown 0: a b c']],
  ['somebody else goes on later', { text: 'a b c' }, hear(['A', 'a b c'], ['B', 'x', 1]), ['voice-1 1: a b c']],
  [
    'a long pause parts what one says',
    { text: 'a b c d. E f g h.' },
    hear(['A', 'a b c d'], ['A', 'e f g h', 9]),
    ['voice-1 1: a b c d. E f g h.'],
  ],
  [
    'a translation has the same sentences',
    { text: 'Uno. Dos.', translationText: 'Uno. Dos.', sourceText: 'a b c. D e f.' },
    hear(['A', 'a b c'], ['B', 'd e f']),
    ['voice-1 1: Uno.a b c.', 'voice-2 1: Dos.D e f.'],
  ],
  [
    'a translation has other sentences',
    { text: 'Uno y dos.', translationText: 'Uno y dos.', sourceText: 'a b c. D e f.' },
    hear(['A', 'a b c'], ['B', 'd e f']),
    ['unknown 0: Uno y dos.a b c. D e f.'],
  ],
])('%s', (_why, turn, heard, expected) => {
  // An unplaced turn gets a new confidence but keeps its old speaker id, which is why 'unknown'
  // shows up again in the expected texts.
  const after = applySpeakerSeparation(sectionOf({ ...turn, speakerId: 'unknown' }), heard, 'Speaker');
  expect(shown(after)).toEqual(expected);
  const unplaced = expected.filter((each) => each.startsWith('unknown')).length;
  // `separated` is left out rather than set to false when a turn has no voice, hence `undefined`.
  expect([countUncertainSpeakerTurns(after), after.attrs['meetingAudio'].separated]).toEqual([
    unplaced,
    unplaced === 0 || undefined,
  ]);
});

test('whatever was heard, no word of the transcript is lost or moves', () => {
  // With so few letters, words repeat often and can be matched in several places. The signs before
  // and after them test that cutting a turn takes punctuation along without joining or losing
  // words.
  const word = fc.tuple(fc.constantFrom('a', 'b', 'c', '¿d', 'é', '(f'), fc.constantFrom('', '', ',', '.', '?" '));
  const said = fc
    .array(
      word.map((parts) => parts.join('')),
      { minLength: 1, maxLength: 9 },
    )
    .map((words) => words.join(' '));
  const turn = fc.record({ text: said, translationText: fc.option(said, { nil: undefined }) });
  const speech = fc.tuple(
    fc.constantFrom('A', 'B'),
    fc.array(fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f')),
    fc.nat(3),
  );
  // The space between blocks keeps the last word of one from running into the first word of the
  // next.
  const wordsOf = (section: Node) =>
    wordTokens(section.textBetween(0, section.content.size, ' ')).map((token) => token.word);
  fc.assert(
    fc.property(
      fc.array(turn, { minLength: 1, maxLength: 4 }),
      fc.array(speech, { minLength: 1 }),
      (turns, speeches) => {
        // Each word becomes a speech of its own, with the pause before every one of them.
        const heard = speeches.flatMap(([speaker, words, pause]) =>
          words.map((each) => [speaker, each, pause] as const),
        );
        // The word lists may all be empty, and a result without any words is refused, which is not
        // what this property is about.
        fc.pre(heard.length > 0);
        const before = sectionOf(
          ...turns.map(({ text, translationText }) => ({ text, sourceText: text, translationText })),
        );
        const after = applySpeakerSeparation(
          before,
          hear(...heard.map((each) => [...each] as [string, string, number])),
          'S',
        );
        // Throws when the new section breaks the rules of the schema, such as a turn with content
        // that it can't hold.
        after.check();
        // The last block of a turn is what was said; a translation stands before it.
        const spoken = (section: Node) => section.children.map((each) => each.lastChild ?? each);
        expect(wordsOf(schema.node('doc', null, spoken(after)))).toEqual(
          wordsOf(schema.node('doc', null, spoken(before))),
        );
        // Over all the text only the count can be compared. A split turn puts the original of its
        // first part before the translation of its second, so the order of the whole changes.
        expect(wordsOf(after).length).toBe(wordsOf(before).length);
      },
    ),
    { numRuns: 1_000, seed: 1 },
  );
});

test('a result with odd words or times is refused, and so is a transcript without turns', () => {
  const [segment] = hear(['A', 'a b']);
  // The literal fills all the required fields, since by its type `segment` may be undefined;
  // `change` comes last so that it wins.
  const with_ = (change: Partial<SpeakerSegment>) => [
    { speaker: 'A', text: 'a b', start: 0, end: 2, ...segment, ...change },
  ];
  // Returns a function without running it, because `toThrow` has to make the call itself to catch
  // the error.
  const apply =
    (heard: SpeakerSegment[], section = sectionOf({ text: 'a b' })) =>
    () =>
      applySpeakerSeparation(section, heard, 'Speaker');
  // Without a word list the words come from the text, and a clock time in brackets isn't one of
  // them. The refused case with nothing but such a time is the other side of this.
  expect(shown(apply(with_({ words: null, text: 'a (1:05) b' }))())).toEqual(['voice-1 1: a b']);
  // The refused results are an empty one, a blank speaker, an end that is no number, a text
  // without words, and two speakers with the same words at the same times. The last two attempts
  // have a usable result but a section without turns, or a turn that holds a list.
  const refused = [
    apply([]),
    apply(with_({ speaker: ' ' })),
    apply(with_({ end: Number.NaN })),
    apply(with_({ words: null, text: '(1:05)' })),
    apply([...with_({}), ...with_({ speaker: 'B' })]),
    apply(with_({}), parse('<section class="qv-transcription-block">\n\na\n\n</section>').child(0)),
    apply(
      with_({}),
      parse(
        '<section class="qv-transcription-block">\n\n<div class="qv-turn">\n\na\n\n- b\n\n</div>\n\n</section>',
      ).child(0),
    ),
  ];
  for (const attempt of refused) expect(attempt).toThrow(SpeakersUncertainError);
});
