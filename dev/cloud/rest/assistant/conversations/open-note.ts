/** Works inside the note that is open, and hands over files. */
import { BEAN_PNG } from '../../../../host/assistant/played-sites';
import { NUMBER_WORDS } from '../../../../sound/numbers';
import { action, codesOf, type Conversation, dataOf, type ModelRequest } from '../conversation';

/** As the agent tells it. */
function openNoteId({ messages }: ModelRequest): string {
  // The first message that starts with OPEN NOTE counts. Without one, or without an id in it, the
  // result is an empty string, which makesTasks takes to mean that no note is open.
  const told = messages.find(({ text }) => text.startsWith('OPEN NOTE'))?.text ?? '';
  return /"canonicalActionId":"([^"]+)"/.exec(told)?.[1] ?? '';
}

/**
 * The last round of several conversations. An error text wins over `unchanged`, and an answer with
 * neither of them counts as done.
 */
const tell: Conversation['rounds'][number] = ({ results: [result] }) => {
  const { error, unchanged } = dataOf(result);
  return { text: typeof error === 'string' ? error : unchanged === true ? 'Nothing had to change.' : 'Done.' };
};

/**
 * The address in the request and the one in the call have to agree, and afterBlock 2 stands for
 * the second paragraph.
 */
export const putsPicture: Conversation = {
  request: 'Put the picture from https://garden.example/bean.png behind the second paragraph.',
  rounds: [
    (request) => ({
      calls: [
        action('notes.insert_image', {
          id: openNoteId(request),
          source: { kind: 'url', url: 'https://garden.example/bean.png' },
          alt: 'A bean',
          anchor: { afterBlock: 2 },
        }),
      ],
    }),
    tell,
  ],
};

export const marksPassage: Conversation = {
  request: 'Mark the first words of this note.',
  rounds: [
    (request) => ({ calls: [action('notes.get', { id: openNoteId(request) })] }),
    (request) => {
      const { id, content } = dataOf(request.results[0]);
      // The passage is the first line alone: of “Beans\nPeas” it is “Beans”. It has to be taken
      // from the content just read, so that the bookmark names words which stand in the note.
      const [passage = ''] = String(content).split('\n');
      return { calls: [action('note_bookmarks.create', { id, passage, name: 'The beginning' })] };
    },
    tell,
  ],
};

/**
 * Keeps a long dictation from becoming a long list: numbers after the third different one get no
 * task.
 */
const MOST_TASKS = 3;

/**
 * The group keeps the alternatives together, so that the repetition in COUNTED applies to a whole
 * word. It captures nothing, and there is no flag for ignoring case, so words count only as
 * NUMBER_WORDS spells them.
 */
const NUMBER = `(?:${NUMBER_WORDS.join('|')})`;
/** In this cloud people speak in numbers, one after the other. */
const COUNTED = new RegExp(`\\b${NUMBER}(?:\\W+${NUMBER})+\\b`, 'g');

export const makesTasks: Conversation = {
  request: 'Make tasks of what was said.',
  rounds: [
    (request) => {
      const id = openNoteId(request);
      // An empty id ends the conversation here with plain text, since a round without calls leaves
      // nothing for the next one to read.
      return id === '' ? { text: 'Open the note in which it stands.' } : { calls: [action('notes.get', { id })] };
    },
    ({ results: [result] }) => {
      const { title, content } = dataOf(result);
      // COUNTED needs at least two number words in a row, so a single one within a sentence is
      // passed over. With its g flag, match gives whole runs, or null when there are none, and
      // `words` is then undefined.
      const words = String(content)
        .match(COUNTED)
        ?.flatMap((counted) => counted.split(/\W+/));
      // A Set made of undefined is empty, which leads to the hint below. Otherwise it drops
      // repeats and keeps the order of speech: with number words a, b, c and d, the run “a b, b c
      // d” gives a, b, c.
      const numbers = [...new Set(words)].slice(0, MOST_TASKS);
      if (numbers.length === 0) return { text: 'I understand spoken numbers only. Dictate some, or record a meeting.' };
      const body = `Said in “${String(title)}”`;
      return { calls: numbers.map((number) => action('tasks.create', { title: `Call number ${number}`, body })) };
    },
    ({ results }) => {
      // Counts by code, so a write that failed lowers the first number only: two of three that
      // went well give “2 of 3 tasks”.
      const made = codesOf(results).filter((code) => code === 'ok').length;
      return { text: `${made} of ${results.length} tasks are in your list.` };
    },
  ],
};

export const namesSpeaker: Conversation = {
  request: 'Speaker 2 is Ana.',
  rounds: [
    (request) => ({
      calls: [
        action('note_transcriptions.rename_speaker', {
          documentId: openNoteId(request),
          speaker: 'Speaker 2',
          name: 'Ana',
        }),
      ],
    }),
    tell,
  ],
};

export const transcribesLink: Conversation = {
  request: 'Transcribe https://talks.example/garden below the plan.',
  rounds: [
    (request) => ({
      calls: [
        action('note_transcriptions.transcribe_here', {
          documentId: openNoteId(request),
          source: 'link',
          url: 'https://talks.example/garden',
          place: { afterText: 'plan' },
        }),
      ],
    }),
    tell,
  ],
};

export const changesLook: Conversation = {
  request: 'Make it dark, and smaller.',
  rounds: [() => ({ calls: [action('preferences.set_appearance', { theme: 'dark', widgetSize: 0.8 })] }), tell],
};

/**
 * Brings together what a document format has to render: bold and italic text, ticked and open
 * boxes, a table with a right-aligned column, a quote, a picture from the web, one within the text
 * itself, and a line that runs from right to left.
 */
const OFFER = `# An offer for beans

Dear **Ana**, this is what the beans cost. *All of them.*

- [x] soaked
- [ ] cooked

| What | Price |
| --- | ---: |
| Beans | 2.50 |
| Peas | 3.10 |

> They want sun.

![A bean on the web](https://garden.example/bean.png)

![A bean](data:image/png;base64,${BEAN_PNG}#w=200)

שלום עולם`;

/**
 * The sheet has no heading row, so Beans and Peas are rows 1 and 2, and SUM(B1:B2) adds 2.5 and
 * 3.1 to 5.6.
 */
export const handsOver: Conversation = {
  request: 'Give me the offer as a PDF, as a Word document, and its costs as a table.',
  rounds: [
    () => ({
      calls: [
        action('files.create', { format: 'pdf', name: 'Offer', markdown: OFFER }),
        action('files.create', { format: 'docx', name: 'Offer', markdown: OFFER }),
        action('files.create', {
          format: 'xlsx',
          name: 'Costs',
          sheets: [
            {
              name: 'Costs',
              rows: [
                ['Beans', 2.5],
                ['Peas', 3.1],
                ['Together', { formula: 'SUM(B1:B2)' }],
              ],
            },
          ],
        }),
      ],
    }),
    () => ({ text: 'There they are.' }),
  ],
};
