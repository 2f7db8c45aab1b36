/** Computing over the files of a chat: the source runs in a sandbox of the desktop app, never on the page's thread. */
import { action } from '../action';
import { integer, list, object, text } from '../json-schema';

export const codeActions = [
  action('code.run', 'quenvarlis_run_code', function () {
    // The limits are plain byte counts, so the bounds below come out as 67,108,864 for memory and
    // 4,194,304 for output.
    const MIB = 1024 * 1024;
    // Every limit is optional by itself: {timeoutMs: 30000} raises the time and leaves the two
    // sizes at their defaults. The schema caps the inputs at eight ids, but it sees ids and not
    // file sizes, so the total of 2 MiB can only be checked where the files are read. Output files
    // are saved as new attachments, and confirmation is set to 'none'.
    return {
      title: 'Ejecutar código sobre archivos del chat',
      description:
        'Run JavaScript in a sandbox to compute over files of this chat. task.files holds the chosen attachments, task.writeFile saves a file as a new attachment of the chat, and task.setResult returns a JSON value. Returns the result, the saved files and the printed text.',
      domain: 'code',
      verb: 'run',
      scope: 'assistant.use',
      risk: 'reversible',
      confirmation: 'none',
      surfaces: ['assistant', 'desktop'],
      result: 'entity',
      handlerBackend: 'desktop',
      inputSchema: object(
        {
          code: text(1, 100_000, 'JavaScript source.'),
          attachments: list(
            text(1, 120),
            0,
            8,
            'Attachment ids from attachments.list to use as input files, 2 MiB in all.',
          ),
          limits: object({
            timeoutMs: integer({ minimum: 1, maximum: 60_000 }, 'Defaults to 10000.'),
            memoryBytes: integer({ minimum: 1, maximum: 64 * MIB }, 'Defaults to 16 MiB.'),
            maxOutputBytes: integer({ minimum: 1, maximum: 4 * MIB }, 'Defaults to 1 MiB.'),
          }),
        },
        ['code'],
      ),
      effects: 'Saves the files that the code wrote as attachments of the chat.',
    };
  }),
];
