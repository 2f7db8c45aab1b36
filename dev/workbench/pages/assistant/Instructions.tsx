/** What the person wants of the assistant at all times: in every chat, in the folder of the open note, and in this chat. */
import { useEffect, useRef, useState } from 'react';
import {
  assistantPlace,
  instructionFor,
  type InstructionTarget,
  saveAssistantInstruction,
  useAssistantInstructions,
  useAssistantInstructionsRequest,
} from '@/assistant/conversation/assistant-instructions';
import { useSpacesStore } from '@/assistant/conversation/spaces-store';
import { Button } from '@/ui/Button';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { instructionsKey } from '@/window/conversation/keep';

export function Instructions() {
  const note = useDocumentsStore(({ currentDocument }) => currentDocument);
  // The key of the chat follows it.
  useSpacesStore(({ activeChatId }) => activeChatId);
  const place = assistantPlace({ module: 'notes', aggregatorId: note?.folder_id });
  const chat = instructionsKey();
  const request = useAssistantInstructionsRequest();
  const editor = useRef<HTMLDetailsElement>(null);
  useEffect(() => {
    if (request && editor.current) editor.current.open = true;
  }, [request]);
  return (
    <details ref={editor}>
      <summary>What the assistant always heeds</summary>
      <Instruction label="In every chat" target={{ level: 'general' }} />
      {place && <Instruction key={place.key} label="In this folder" target={{ level: 'place', key: place.key }} />}
      {chat !== null && <Instruction key={chat} label="In this chat" target={{ level: 'chat', key: chat }} />}
    </details>
  );
}

function Instruction({ label, target }: { readonly label: string; readonly target: InstructionTarget }) {
  const saved = instructionFor(useAssistantInstructions(), target);
  const [written, setWritten] = useState<string | null>(null);
  const [failure, setFailure] = useState('');
  const save = async () => {
    try {
      await saveAssistantInstruction(target, written ?? saved);
      setWritten(null);
      setFailure('');
    } catch (refusal) {
      setFailure(refusal instanceof Error ? refusal.message : String(refusal));
    }
  };
  return (
    <div className="instruction">
      <label>
        {label}
        <textarea rows={2} value={written ?? saved} onChange={({ target: { value } }) => setWritten(value)} />
      </label>
      {written !== null && (
        <Button size="sm" onClick={() => void save()}>
          Save
        </Button>
      )}
      {failure && <p role="alert">{failure}</p>}
    </div>
  );
}
