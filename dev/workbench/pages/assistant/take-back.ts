/** Takes a write of the assistant back, unless what it wrote was changed since. */
import { readUndoEntity, titleHash } from '@/assistant/actions/write-inverse';
import { captureAccountBackend } from '@/assistant/actions/assistant-connector';
import { type AssistantActionResult, runAssistantRegistryAction } from '@/assistant/actions/registry-runtime';
import type { WriteInverse } from '@/assistant/turn/agent-types';
import type { UnknownRecord } from '@/domain/unknown-value';

export async function takeBack(inverse: WriteInverse): Promise<AssistantActionResult> {
  const guard = async () => {
    const now = await readUndoEntity(entityOf(inverse.a), inverse.id, captureAccountBackend());
    if (!now || !isAsLeft(inverse, now)) throw new Error('It was changed since, so it stays as it is.');
  };
  const set = inverse.kind === 'fields' ? inverse.set : {};
  return runAssistantRegistryAction(inverse.a, { id: inverse.id, ...set }, { guard });
}

function isAsLeft(inverse: WriteInverse, now: UnknownRecord): boolean {
  switch (inverse.kind) {
    case 'fields':
      return Object.entries(inverse.exp).every(([name, value]) => (now[name] ?? null) === value);
    case 'trash':
      return titleHash(now) === inverse.h;
    case 'inverse':
      return Boolean(now['archivedAt'] ?? now['deletedAt']) === inverse.archived;
  }
}

function entityOf(actionId: string) {
  if (actionId.startsWith('notes.')) return 'note';
  if (actionId.startsWith('tasks.')) return 'task';
  return actionId.startsWith('folders.') ? 'folder' : 'flow_card';
}
