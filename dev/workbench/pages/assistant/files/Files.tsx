/** What is attached to the chat, and what the assistant made there. A file comes in by a button, or by being dropped. */
import { type DragEvent, type ReactNode, useRef } from 'react';
import type { FileReference } from '@/assistant/attachments/generated-files';
import { reportError } from '@/foundation/failures/report-error';
import { Button } from '@/ui/Button';
import { breakNextFile } from '../../../host';
import { attachFiles, downloadFile, useChatFiles } from '@/window/conversation/chat-files';
import { makeExampleFiles } from './example-files';
import './files.css';

const FAILURES = ['encrypted', 'corrupt', 'empty', 'too-large', 'engine-unavailable'];

/** `children` stand beside the button. */
export function Files({ children }: { readonly children?: ReactNode }) {
  const { files } = useChatFiles();
  const picker = useRef<HTMLInputElement>(null);
  const drop = (event: DragEvent) => {
    event.preventDefault();
    void attachFiles(event.dataTransfer.files);
  };
  return (
    <section
      className="chat-files"
      aria-label="Files of the chat"
      onDragOver={(event) => event.preventDefault()}
      onDrop={drop}
    >
      <div className="buttons">
        <Button variant="outline" size="xs" leftIcon="attach_file" onClick={() => picker.current?.click()}>
          Attach files
        </Button>
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          aria-label="Files to attach"
          onChange={({ target }) => {
            void attachFiles([...(target.files ?? [])]);
            target.value = '';
          }}
        />
        {children}
      </div>
      <ul>
        {files.map(({ id, name, kind, size, status, error, thumbnail }) => (
          <li key={id}>
            {thumbnail && <img src={thumbnail} alt="" />}
            <Download file={{ id, name }} />
            <span>
              {kind}, {sizeOf(size)}
              {status === 'extracting' && ' · is being read'}
              {error && <span role="status"> · {error}</span>}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}

export function ExampleFiles() {
  return (
    <>
      <Button variant="ghost" size="xs" onClick={() => void attachFiles(makeExampleFiles())}>
        Attach examples
      </Button>
      {breakNextFile && (
        <label>
          The next workbook or document is{' '}
          <select defaultValue="" onChange={({ target }) => breakNextFile && breakNextFile(target.value || null)}>
            <option value="">read</option>
            {FAILURES.map((failure) => (
              <option key={failure}>{failure}</option>
            ))}
          </select>
        </label>
      )}
    </>
  );
}

export function MadeFiles({ files }: { readonly files: readonly FileReference[] }) {
  if (files.length === 0) return null;
  return (
    <ul className="made-files" aria-label="Files of this turn">
      {files.map((file) => (
        <li key={file.id}>
          <Download file={file} /> {sizeOf(file.size)}
        </li>
      ))}
    </ul>
  );
}

function Download({ file: { id, name } }: { readonly file: Pick<FileReference, 'id' | 'name'> }) {
  const save = () => downloadFile(id).catch((failure: unknown) => reportError('workbench.assistant.download', failure));
  return (
    <Button variant="ghost" size="xs" leftIcon="download" onClick={() => void save()}>
      {name}
    </Button>
  );
}

const sizeOf = (bytes: number) => (bytes < 1_000 ? `${bytes} B` : `${(bytes / 1_000).toFixed(0)} kB`);
