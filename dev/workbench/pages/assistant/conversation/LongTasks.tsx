/** Tasks of a hundred rounds for the played model. Each first makes the notes, tasks or cards that it is about. */
import { useState } from 'react';
import { LONG_CONVERSATIONS } from '@dev/cloud/rest/assistant/long/conversations';
import type { LongConversation } from '@dev/cloud/rest/assistant/long/script';
import { runAssistantRegistryAction } from '@/assistant/actions/registry-runtime';
import { reportError } from '@/foundation/failures/report-error';
import { Button } from '@/ui/Button';
import { say } from '@/window/conversation/conversation';

export function LongTasks() {
  const [isPreparing, setPreparing] = useState(false);
  const begin = async ({ request, workspace }: LongConversation) => {
    setPreparing(true);
    try {
      for (const [actionId, input] of workspace) await runAssistantRegistryAction(actionId, input);
      say(request);
    } catch (failure) {
      reportError('workbench.assistant', failure);
    } finally {
      setPreparing(false);
    }
  };
  return (
    <details>
      <summary>Tasks of a hundred rounds</summary>
      <div className="buttons">
        {LONG_CONVERSATIONS.map((task) => (
          <Button
            key={task.request}
            variant="outline"
            size="xs"
            disabled={isPreparing}
            onClick={() => void begin(task)}
          >
            {task.request}
          </Button>
        ))}
      </div>
    </details>
  );
}
