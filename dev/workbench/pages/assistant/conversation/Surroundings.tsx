/** What the assistant works with here: an engine, the line to it, a picture, and notes for it to find. */
import { functionalBaseUrl } from '@/foundation/cloud/api/api-routing';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { useConversation } from '@/window/conversation/conversation';
import { makeExamples } from './examples';

const ENGINES = {
  service: { origin: 'quenvarlis', modelId: 'quenvarlis', effortId: 'basic' },
  own: { origin: 'codex', modelId: 'small', effortId: 'low' },
  none: { origin: 'codex', modelId: '', effortId: '' },
} as const;

type EngineName = keyof typeof ENGINES;

const ENGINE_ITEMS: readonly { readonly value: EngineName; readonly label: string }[] = [
  { value: 'service', label: 'The service' },
  { value: 'own', label: 'An engine of my own' },
  { value: 'none', label: 'The same, without a model' },
];

/** For the next request. */
const BROKEN_LINES = {
  'Cut in the middle': { cutAfterBytes: 150 },
  'Cut behind the end': { cutAfterBytes: 1e9, pauseMs: 1 },
  Silence: { silent: true },
  'A byte every 20 s': { pauseMs: 20_000 },
};

export function Surroundings() {
  const selection = useSettingsStore(({ assistantModelSelection }) => assistantModelSelection);
  const noteId = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  const pictures = useConversation((state) => state.pictures);
  const engine = selection?.origin !== 'codex' ? 'service' : selection.modelId === '' ? 'none' : 'own';
  return (
    <>
      <SegmentedControl
        label="Who answers"
        labels="all"
        size="sm"
        items={ENGINE_ITEMS}
        value={engine}
        onChange={(name) => useSettingsStore.getState().setAssistantModelSelection(ENGINES[name])}
      />
      <div className="buttons">
        <Button variant="outline" size="xs" onClick={() => attempt(makeExamples)}>
          Make notes to find
        </Button>
        <Button variant="outline" size="xs" onClick={() => useConversation.setState({ pictures: [{ dataUrl: BEAN }] })}>
          Add a picture ({pictures.length})
        </Button>
        {noteId !== undefined && (
          <Button variant="outline" size="xs" onClick={() => attempt(() => giveHeadings(noteId))}>
            Give the open note headings
          </Button>
        )}
        <Button variant="outline" size="xs" onClick={() => keepCorrection(CORRECTION)}>
          Keep a correction as a note
        </Button>
        {Object.entries(BROKEN_LINES).map(([name, fault]) => (
          <Button key={name} variant="ghost" size="xs" onClick={() => attempt(() => breakNextAnswer(fault))}>
            {name}
          </Button>
        ))}
      </div>
    </>
  );
}

/** As the teacher of dictations hands it over. */
const CORRECTION = {
  sourceText: 'Me and <b>him</b> has went',
  finalText: 'He and I went',
  briefExplanation: 'The subject needs “he and I”.',
  detailedExplanation: 'Subjects are “I” and “he”.\n\n“Went” needs no “has”.',
};

const keepCorrection = useNotesActionsStore.getState().requestTeacherExplanationNote;

/** One green point. */
const BEAN =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkaPhfDwADhgGAjR9awAAAAABJRU5ErkJggg==';

function attempt(step: () => Promise<unknown>): void {
  step().catch((failure: unknown) => reportError('workbench.assistant', failure));
}

async function giveHeadings(noteId: string): Promise<void> {
  const { clearCurrent, loadDocument } = useDocumentsStore.getState();
  // Nobody goes on with the text that is being replaced.
  clearCurrent();
  try {
    await documentsBackend.editorialPass(noteId, { apply_to_document: true });
  } finally {
    await loadDocument(noteId);
  }
}

function breakNextAnswer(fault: object): Promise<Response> {
  const body = JSON.stringify({ call: '/v1/assistant/agent-turn', ...fault });
  return fetch(`${functionalBaseUrl}/control/faults`, { method: 'POST', body });
}
