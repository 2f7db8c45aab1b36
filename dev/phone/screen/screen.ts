/** The phone's own screen: one note in the editor page, what page and app tell each other, and ways to step in. */
interface Note {
  readonly name: string;
  readonly url: string;
}

interface Skin {
  readonly name: string;
  readonly light: object;
  readonly dark: object;
}

interface MenuFunction {
  readonly id: string;
  readonly english: string;
  readonly description: string;
}

/** An event or a compaction of the page, a receipt or a command of the app. */
interface Message {
  /**
   * The fields that are present tell the sorts apart, in the order in which `nameOf` asks for
   * them.
   */
  readonly kind?: string;
  readonly payload?: { readonly type?: string; readonly message?: string };
  readonly requestId?: number;
  readonly ok?: boolean;
  readonly error?: string;
  readonly id?: string;
}

const MOST_MESSAGES = 500;

const page = find('#page', HTMLIFrameElement);
/**
 * Its address is that of the open note, and its origin decides which messages are heard and where
 * commands go.
 */
const alone = find('#alone', HTMLAnchorElement);
const messages = find('#messages', HTMLElement);

// The listeners for messages must stand before `startNotes` loads a page, or its `ready` could be
// missed and the page would never be told the setup. So the notes come last.
startMessages();
startCommands();
startBlockDrag();
await startSetup();
await startMenus();
await startFaults();
await startNotes();

/** The chosen note stands in this page's address, so a reload opens it again. */
async function startNotes(): Promise<void> {
  const notes: Note[] = await (await fetch('/phone/notes')).json();
  const links = notes.map(({ name }) => {
    const link = document.createElement('a');
    link.href = `#${encodeURIComponent(name)}`;
    link.textContent = name.replace(/\.md$/, '');
    return link;
  });
  find('#notes', HTMLElement).append(...links);

  const open = (): void => {
    // Both sides are encoded by the browser in the same way, so they can be compared as they are.
    // An empty or unknown hash opens the first note.
    const chosen = links.find(({ hash }) => hash === location.hash) ?? links[0];
    // Links and notes are in the same order, so the place of one finds the other. An empty folder
    // gives no note, and nothing is opened.
    const note = chosen && notes[links.indexOf(chosen)];
    if (!note) return;
    for (const link of links) link.setAttribute('aria-current', String(link === chosen));
    // Takes off the folders and the ending: `Work/Plan.md` becomes `Plan`. The `g` flag is needed
    // for both to go.
    find('#title', HTMLElement).textContent = note.name.replace(/^.*\/|\.md$/g, '');
    messages.replaceChildren();
    // From here on, messages from a note on another origin are ignored, even if they were already
    // under way.
    alone.href = `${note.url}?alone`;
    // Unlike a new `src`, this leaves no step of its own for the Back button.
    page.contentWindow?.location.replace(note.url);
  };
  window.addEventListener('hashchange', open);
  open();
}

function startMessages(): void {
  window.addEventListener('message', ({ origin, data }) => {
    // What is listed comes from the page, in both directions: `send` adds nothing itself, and
    // `from` says who spoke.
    if (origin !== alone.origin) return;
    addMessage(data.from, data.message);
    if (data.message.payload?.type === 'ready') page.focus();
  });
  find('#clear', HTMLButtonElement).addEventListener('click', () => messages.replaceChildren());
}

function addMessage(from: 'page' | 'app', message: Message): void {
  const entry = document.createElement('details');
  const summary = document.createElement('summary');
  const content = document.createElement('pre');
  summary.textContent = `${new Date().toLocaleTimeString()} ${from === 'page' ? '←' : '→'} ${nameOf(message)}`;
  // Only receipts carry `ok`, so it is compared with false; a missing one is no failure.
  summary.classList.toggle('failed', message.ok === false || message.payload?.type === 'error');
  content.textContent = JSON.stringify(message, undefined, 2);
  entry.append(summary, content);
  // While a block is dragged, only its last place is of interest.
  entry.dataset['id'] = message.id ?? '';
  const latest = messages.firstElementChild;
  // Only the newest entry is compared, so the same command after something else gets its own line.
  // Messages without an id all store an empty one and must not replace each other, hence the first
  // check.
  if (message.id && latest instanceof HTMLElement && latest.dataset['id'] === message.id) latest.remove();
  messages.prepend(entry);
  // The list held at most 500 before this entry, so the one at index 500 is the oldest.
  messages.children[MOST_MESSAGES]?.remove();
}

function nameOf({ kind, payload, requestId, ok, error, id }: Message): string {
  if (payload?.type) return payload.type + (payload.type === 'error' ? `: ${payload.message}` : '');
  if (kind) return `${kind} ${requestId}`;
  return id ?? `receipt ${requestId}${ok ? '' : `: ${error}`}`;
}

function startCommands(): void {
  const text = find('#command-text', HTMLInputElement);
  find('#command', HTMLFormElement).addEventListener('submit', (event) => {
    event.preventDefault();
    try {
      // A bare word is taken as an id, so `undo` sends `{ id: 'undo' }`; anything that begins with
      // a brace must be whole JSON.
      send(text.value.startsWith('{') ? JSON.parse(text.value) : { id: text.value });
    } catch (error) {
      text.setCustomValidity(String(error));
      text.reportValidity();
    }
  });
  // A field with a custom error keeps its form from being submitted, so the error must go as soon
  // as the text changes.
  text.addEventListener('input', () => text.setCustomValidity(''));

  for (const button of document.querySelectorAll<HTMLButtonElement>('.commands button[value]')) {
    button.addEventListener('click', () => send({ id: button.value }));
  }
  find('#text', HTMLFormElement).addEventListener('submit', (event) => {
    event.preventDefault();
    const id = event.submitter instanceof HTMLButtonElement && event.submitter.value;
    send({ id, value: find('#text textarea', HTMLTextAreaElement).value });
  });
}

/** The app follows the finger itself and tells the page where it is. */
function startBlockDrag(): void {
  const grip = find('#drag', HTMLButtonElement);
  const tell = (id: string, { clientX, clientY }: PointerEvent): void => {
    const { left, top, right, bottom } = page.getBoundingClientRect();
    const isOver = clientX > left && clientX < right && clientY > top && clientY < bottom;
    // The page counts from inside its frame, so the frame's edge and border are taken off: with
    // the edge at 300 and a border of 10, a finger at 350 is at 40. Outside the frame the drop
    // mark is cleared, so letting go there moves nothing.
    send(
      isOver
        ? { id, x: clientX - left - page.clientLeft, y: clientY - top - page.clientTop }
        : { id: 'clearBlockDrop' },
    );
  };
  // Without the capture, the frame would swallow the pointer's events as soon as it is over the
  // page.
  grip.addEventListener('pointerdown', ({ pointerId }) => grip.setPointerCapture(pointerId));
  grip.addEventListener('pointermove', (event) => {
    // A mouse that merely passes over the grip has no capture and starts no preview.
    if (grip.hasPointerCapture(event.pointerId)) tell('previewBlockAt', event);
  });
  grip.addEventListener('pointerup', (event) => tell('moveBlockAt', event));
  grip.addEventListener('pointercancel', () => send({ id: 'clearBlockDrop' }));
}

/** All that the page can do for the app's menus, by the list that ships beside it. */
async function startMenus(): Promise<void> {
  const functions: MenuFunction[] = await (await fetch('/phone/functions')).json();
  const wanted = find('#menu [name=wanted]', HTMLInputElement);
  const needed = find('#menu [name=value]', HTMLInputElement);
  const buttons = functions.map(({ id, english, description }) => {
    const button = document.createElement('button');
    button.type = 'button';
    button.textContent = english;
    button.title = `${id}: ${description}`;
    button.addEventListener('click', () => {
      const value = needed.value.trim();
      // A JSON object is spread beside the id, for functions that take several named values;
      // anything else goes as one string, even when empty.
      send({ id, ...(value.startsWith('{') ? JSON.parse(value) : { value }) });
    });
    return button;
  });
  find('#functions', HTMLElement).append(...buttons);
  find('#menu', HTMLFormElement).addEventListener('submit', (event) => event.preventDefault());
  wanted.addEventListener('input', () => {
    const words = wanted.value.trim().toLowerCase();
    for (const button of buttons) {
      // The typed text is sought as one piece in label, id and description. An empty field matches
      // all buttons and so shows them again.
      button.hidden = !`${button.textContent} ${button.title}`.toLowerCase().includes(words);
    }
  });
}

/** What was chosen for the page holds for every note: one that opens hears all of it, the open one hears each change. */
async function startSetup(): Promise<void> {
  const skins: Skin[] = await (await fetch('/phone/skins')).json();
  const form = find('#setup', HTMLFormElement);
  const dark = find('#setup [name=dark]', HTMLInputElement);
  const skin = find('#setup [name=skin]', HTMLSelectElement);
  dark.checked = matchMedia('(prefers-color-scheme: dark)').matches;
  skin.append(...skins.map(({ name }) => new Option(name)));

  // The commands last sent, as JSON, so that they can be compared by content. Changing only the
  // width sends `pageWidth` and leaves the other four alone.
  let told: readonly string[] = [];
  const tellChanges = (): void => {
    const chosen = new FormData(form);
    const commands = [
      { id: 'theme', value: dark.checked },
      { id: 'skin', colors: skins[skin.selectedIndex]?.[dark.checked ? 'dark' : 'light'] },
      { id: 'pageWidth', value: chosen.get('width') },
      { id: 'insets', top: chosen.get('top'), bottom: chosen.get('bottom') },
      { id: 'editable', value: chosen.has('editable') },
    ].map((command) => JSON.stringify(command));
    for (const command of commands) if (!told.includes(command)) send(JSON.parse(command));
    told = commands;
  };
  form.addEventListener('submit', (event) => event.preventDefault());
  form.addEventListener('change', tellChanges);
  window.addEventListener('message', ({ origin, data }) => {
    if (origin !== alone.origin || data.message.payload?.type !== 'ready') return;
    // A page that has just loaded knows nothing of earlier commands; with the list emptied, all
    // five go out again.
    told = [];
    tellChanges();
  });
}

function send(command: unknown): void {
  // The browser delivers this only if the frame holds a page of that origin, so a command sent
  // while another note is loading may be dropped.
  page.contentWindow?.postMessage(command, alone.origin);
}

async function startFaults(): Promise<void> {
  const form = find('#faults', HTMLFormElement);
  const inputs = [...form.querySelectorAll('input')];
  // The form is filled from the answer and not from what was typed, so it shows what the server
  // holds. The sign that faults are on appears as soon as one value is neither false, 0 nor empty.
  const show = async (answer: Response): Promise<void> => {
    const faults = new Map<string, unknown>(Object.entries(await answer.json()));
    for (const input of inputs) {
      if (input.type === 'checkbox') input.checked = faults.get(input.name) === true;
      else input.value = String(faults.get(input.name));
    }
    find('#faults-on', HTMLElement).hidden = ![...faults.values()].some(Boolean);
  };
  const valueOf = ({ type, checked, value, valueAsNumber }: HTMLInputElement): unknown =>
    type === 'checkbox' ? checked : type === 'number' ? valueAsNumber || 0 : value;

  form.addEventListener('submit', (event) => event.preventDefault());
  form.addEventListener('change', async () => {
    const faults = Object.fromEntries(inputs.map((input) => [input.name, valueOf(input)]));
    await show(await fetch('/phone/faults', { method: 'POST', body: JSON.stringify(faults) }));
  });
  await show(await fetch('/phone/faults'));
}

/**
 * Checks the kind as well as the presence, so callers get a typed element, and markup that doesn't
 * fit fails with the selector's name.
 */
function find<E extends Element>(selector: string, kind: new () => E): E {
  const element = document.querySelector(selector);
  if (element instanceof kind) return element;
  throw new Error(`${selector} is missing.`);
}

/**
 * Makes this a module, which `await` at the top level needs, and keeps names such as `Note` out of
 * the global scope.
 */
export {};
