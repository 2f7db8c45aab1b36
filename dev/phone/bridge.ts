/**
 * Stands for the phone app inside the note's page, before the page's own script runs: it takes the page's messages,
 * has the server answer those that want an answer, and lets the phone's screen look on and send commands.
 */
interface PageMessage {
  readonly kind: string;
  readonly requestId?: number;
  readonly payload: {
    readonly type?: string;
    readonly id?: string;
    readonly callId?: string;
    readonly cancel?: boolean;
    readonly path?: string;
    readonly message?: string;
  } & Partial<Clipping>;
}

/** What the page wants on the clipboard. */
interface Clipping {
  readonly text: string;
  readonly html: string;
  readonly cut: boolean;
  readonly from: number;
  readonly to: number;
}

interface Receipt {
  readonly requestId?: number;
  readonly ok: boolean;
  readonly error?: string;
  /** Where a text of another program lies that stood in the file. */
  readonly putAside?: string;
}

/** What the assistant answers next: a text, or a code to fail with. With neither it never does. */
interface AssistantAnswer {
  readonly text?: string;
  readonly error?: string;
  readonly delayMs?: number;
}

declare global {
  interface Window {
    /** For tests. */
    phoneAssistant?: AssistantAnswer;
  }
}

/** The page's own object, there once its script has run. */
declare const __quenvarEditor: { command(command: unknown): unknown };

const SCREEN = `http://localhost${location.port && `:${location.port}`}`;

/** Browsers send at most 64 KiB on behalf of a page that is gone already. */
const LAST_WORDS = 20_000;

let lastCompaction = Promise.resolve();

const notice = document.createElement('p');
notice.role = 'alert';
notice.style.cssText =
  'position: fixed; inset: 0 0 auto; z-index: 9999; margin: 0; padding: 12px 16px; background: #8c1d18; color: #fff;' +
  'font: 15px/1.4 system-ui, sans-serif';

const app = {
  /** Set by the page. */
  onmessage: (_message: { data: string }): void => undefined,

  postMessage(text: string): void {
    const message: PageMessage = JSON.parse(text);
    show('page', message);
    // One after the other, for of two compactions with the same number the later one holds.
    if (message.kind === 'compact') lastCompaction = lastCompaction.then(() => compact(text, message.requestId));
    else setTimeout(answerEvent, 0, message.payload);
  },
};
Object.assign(window, { QuenvarEditor: app });

window.addEventListener('message', ({ origin, data }) => {
  if (origin === SCREEN) command(data);
});

async function compact(text: string, requestId?: number): Promise<void> {
  const receipt = await sendCompaction(text).catch((error: unknown): Receipt => ({
    requestId,
    ok: false,
    error: String(error),
  }));
  if (!receipt) return;
  const { putAside, ...told } = receipt;
  if (receipt.error === 'note_changed_elsewhere') {
    tellPerson(
      'This note has been changed in another window since it was opened here. What you type here is no longer saved: ' +
        'copy what you need and reload.',
    );
  } else if (putAside) {
    tellPerson(
      `Another program has written into the file of this note while it was open here. The file holds your text now, the other one is in ${putAside}`,
    );
  }
  tell(told);
}

/** The page only knows that it got no note. */
async function tellWhyClosed(): Promise<void> {
  const answer = await fetch('/journal/recovery');
  if (!answer.ok) tellPerson(await answer.text());
}

/** A click takes it away. */
function tellPerson(text: string): void {
  notice.textContent = text;
  notice.onclick = () => notice.remove();
  document.body.append(notice);
}

function tell(message: object): void {
  show('app', message);
  // On its own, so that a page that fails over it still gets the next one.
  setTimeout(() => app.onmessage({ data: JSON.stringify(message) }), 0);
}

/** Nothing, where the receipt is to be lost. */
async function sendCompaction(text: string): Promise<Receipt | undefined> {
  const answer = await post('/phone/compact', text);
  return answer.status === 204 ? undefined : answer.json();
}

async function post(path: string, body: string): Promise<Response> {
  const answer = await fetch(path, { method: 'POST', body, keepalive: body.length < LAST_WORDS });
  if (!answer.ok) throw new Error(await answer.text());
  return answer;
}

async function answerDrawing(call: PageMessage['payload']): Promise<void> {
  const drawing = call.callId;
  try {
    const { value } = await (await post('/phone/drawing', JSON.stringify(call))).json();
    tell({ drawing, ok: true, value });
  } catch (error) {
    tell({ drawing, ok: false, error: error instanceof Error ? error.message : String(error) });
  }
}

/** The phone's screen sets the page up; without it the note can be written in, unless the address says otherwise. */
function setUpAlone(): void {
  const isEditable = new URLSearchParams(location.search).get('editable') !== 'false';
  if (window.parent === window && isEditable) command({ id: 'editable', value: true });
}

function answerEvent(event: PageMessage['payload']): void {
  const { type, cancel, message } = event;
  if (type === 'ready') setUpAlone();
  if (type === 'error' && message === 'local_recovery_failed') void tellWhyClosed();
  if (type === 'drawingStore') void answerDrawing(event);
  // Whoever opens the page without the screen, and not by its link, plays the app.
  const isAnswered = window.parent !== window || new URLSearchParams(location.search).has('alone');
  if (type === 'clipboard' && isAnswered) void keepClipping(event);
  if (type === 'assistantCall' && !cancel) void answerAssistantCall(event);
}

/** The page takes out what it cut once it is safe here. */
async function keepClipping({ text = '', html = '', cut, from, to }: Partial<Clipping>): Promise<void> {
  const forms = { 'text/plain': text, ...(html && { 'text/html': html }) };
  await navigator.clipboard.write([new ClipboardItem(forms)]);
  if (cut) command({ id: 'cutCommitted', from, to });
}

async function answerAssistantCall({ id, path }: PageMessage['payload']): Promise<void> {
  if (path !== '/v1/assistant/chat') return command({ id: 'assistantResult', callId: id, ok: true, data: {} });
  const { text, error, delayMs = 600 } = window.phoneAssistant ?? { text: ' and so on' };
  await new Promise((waited) => setTimeout(waited, delayMs));
  if (error) command({ id: 'assistantResult', callId: id, ok: false, error });
  else if (text !== undefined) command({ id: 'assistantResult', callId: id, ok: true, data: { text } });
}

function command(given: unknown): void {
  show('app', given);
  void __quenvarEditor.command(given);
}

function show(from: 'page' | 'app', message: unknown): void {
  if (window.parent !== window) window.parent.postMessage({ from, message }, SCREEN);
}

export {};
