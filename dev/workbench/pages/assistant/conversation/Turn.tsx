/** One turn: the request, the plan, the steps in words, the answer, and what may come next. */
import { type ComponentType, memo, type ReactNode } from 'react';
import { statusLine } from '@/assistant/activity/status-line';
import { describeToolAction } from '@/assistant/activity/tool-status';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { MadeFiles } from '../files/Files';
import { KeptActionButton, KeptTurnButtons } from './KeptTurnButtons';
import { say } from '@/window/conversation/conversation';
import { quote } from '@/window/conversation/quotes';
import type { ShownCall, ShownTurn } from '@/window/conversation/shown-turn';

export interface TurnProps {
  readonly turn: ShownTurn;
  /** Shows the change that a call wants in place of the call, its child, for as long as it waits for the person. */
  readonly CardOf?: ComponentType<{ readonly cardId: string; readonly children: ReactNode }> | undefined;
}

export const Turn = memo(function Turn({ turn, CardOf }: TurnProps) {
  const {
    request,
    quotes,
    added,
    isRunning,
    answer,
    thoughts,
    status,
    calls,
    plan,
    planStep,
    followups,
    appActions,
    files,
    failure,
  } = turn;
  return (
    <li>
      {quotes.map(({ id, source, text, noteTitle }) => (
        <blockquote key={id}>{source === 'mention' ? `@${noteTitle}` : text.slice(0, 200)}</blockquote>
      ))}
      {request && <p className="request">{request}</p>}
      {added.map(({ id, text }) => (
        <p key={id} className="request">
          {text}
        </p>
      ))}
      {plan.length > 0 && (
        <ol className="plan" aria-label="Plan">
          {plan.map((step, index) => (
            <li key={step} aria-current={isRunning && index + 1 === planStep ? 'step' : undefined}>
              {step}
            </li>
          ))}
        </ol>
      )}
      <ul className="steps" aria-label="Steps">
        {calls.map((call) => (
          <Call key={call.callId} call={call} replyId={turn.replyId} CardOf={CardOf} />
        ))}
      </ul>
      {isRunning && !calls.some(({ state }) => state === 'awaiting') && (
        <p className="thoughts">{thoughts || 'The assistant is working …'}</p>
      )}
      {status && <p role="status">{status}</p>}
      <div className="answer" aria-label="Answer">
        {isRunning ? answer.slice(-SHOWN_WHILE_COMING) : answer}
      </div>
      {failure && <p role="alert">{failure}</p>}
      <MadeFiles files={files} />
      <div className="buttons">
        {appActions.map((action) => (
          <Button key={JSON.stringify(action)} variant="outline" size="sm" title="The app would do this now.">
            {action.kind.replaceAll('_', ' ')}
          </Button>
        ))}
        {followups.map(({ label, prompt, icon }) => (
          <Button key={label} variant="outline" size="sm" leftIcon={icon} title={prompt} onClick={() => say(prompt)}>
            {label}
          </Button>
        ))}
        {answer && !isRunning && (
          <Button
            variant="ghost"
            size="xs"
            leftIcon="format_quote"
            onClick={() => quote({ source: 'message', role: 'assistant', text: answer, messageId: turn.replyId })}
          >
            Quote it
          </Button>
        )}
        <KeptTurnButtons turn={turn} />
      </div>
      <Usage usage={turn.usage} />
    </li>
  );
});

/** Laying out a very long text with each of its pieces would hold up whoever writes beside it. */
const SHOWN_WHILE_COMING = 4_000;

const STATES = { run: 'run', done: 'done', fail: 'fail', awaiting: 'run', denied: 'fail', undone: 'done' } as const;

interface CallProps extends Pick<TurnProps, 'CardOf'> {
  readonly call: ShownCall;
  readonly replyId: string | undefined;
}

function Call({ call, replyId, CardOf }: CallProps) {
  const { cardId, tool, actionId, input, facts, code, state, why } = call;
  const labels = call.kept?.labels ?? describeToolAction({ tool, actionId, input, facts }).labels;
  const line = (
    <>
      <Icon name={labels.icon} /> {statusLine(labels, STATES[state], { ...facts, code })}
      {state === 'awaiting' && ' · waits for you'}
      {state === 'denied' && ' · declined'}
      {state === 'undone' && ' · taken back'}
      <KeptActionButton call={call} replyId={replyId} />
    </>
  );
  return (
    <li title={why || undefined}>{CardOf && cardId !== undefined ? <CardOf cardId={cardId}>{line}</CardOf> : line}</li>
  );
}

/** What each request cost, and how much of it the service had read before. */
function Usage({ usage }: Pick<ShownTurn, 'usage'>) {
  if (usage.length === 0) return null;
  const sum = (name: 'prompt_tokens' | 'cached_tokens') => usage.reduce((total, each) => total + each[name], 0);
  return (
    <details className="usage">
      <summary>
        {usage.length} requests, {sum('prompt_tokens')} tokens, {sum('cached_tokens')} of them reused
      </summary>
      <table>
        <thead>
          <tr>
            <th>Request</th>
            <th>Tokens</th>
            <th>Reused</th>
          </tr>
        </thead>
        <tbody>
          {usage.map(({ prompt_tokens: tokens, cached_tokens: reused }, index) => (
            <tr key={index}>
              <td>{index + 1}</td>
              <td>{tokens}</td>
              <td>{reused}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </details>
  );
}
