/**
 * Stands in for the phone app: it serves the editor page to a browser, keeps the notes of a folder as the app would,
 * and can be made to fail. The page's requests don't say which note they mean, so each note has an origin of its own.
 */
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type Palette, SKIN_DESIGNS } from '@quenvarlis/design-tokens';
import { transformWithOxc } from 'vite';
import { openDrawingFiles } from './drawing-files';
import {
  HttpError,
  readBody,
  readHost,
  refuseOtherOrigins,
  refusePicturesAndLinks,
  send,
  sendFile,
  sendJson,
} from './http';
import { type Faults, NO_FAULTS, readAppend, readCompaction, readDrawingCall, readFaults } from './messages';
import { type NoteStore, openNoteStore } from './note-store';
import { listNotes, noteKey } from './notes-folder';
import { drawPicture } from './picture';

export interface PhoneOptions {
  /** A folder with Markdown files. */
  readonly notes: string;
  /** The folder of the built editor page, or what serves the page while it is being worked on. */
  readonly page: string | ((server: Server) => Promise<EditorPage>);
  /** Any free one by default. */
  readonly port?: number;
}

export interface EditorPage {
  html(): Promise<string>;
  sendFile(request: IncomingMessage, response: ServerResponse): Promise<void> | void;
}

export interface Phone {
  /** The phone's own screen. */
  readonly url: string;
  /** The editor page with one note, by the note's path within the folder. It works without the screen. */
  noteUrl(name: string): string;
  /** Switches these faults on and all others off. */
  setFaults(faults: Partial<Faults>): void;
  close(): Promise<void>;
}

/** An edit travels in an address, and Node by itself refuses headers above 16 KiB. */
const MAX_HEADER_SIZE = 4 * 1024 * 1024;

/** Lies among the notes, and holds what the phone keeps beside them. */
const PHONE_FOLDER = '.quenvarlis-phone';

export async function startPhone(options: PhoneOptions): Promise<Phone> {
  const server = createServer({ maxHeaderSize: MAX_HEADER_SIZE });
  const page = typeof options.page === 'string' ? builtPage(options.page) : await options.page(server);
  const notes = resolve(options.notes);
  const stores = new Map<string, NoteStore>();
  const drawings = openDrawingFiles(join(notes, PHONE_FOLDER, 'drawings'));
  let faults = NO_FAULTS;

  server.listen(options.port ?? 0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const url = new URL(`http://localhost:${port}`).href;
  const noteUrl = (name: string): string => `http://${noteKey(name)}.localhost:${port}/`;

  server.on('request', (request, response) => {
    answer(request, response).catch((error: unknown) => {
      // The browser went away in the middle of its request.
      if (request.errored) return;
      if (!(error instanceof HttpError)) console.error(error);
      const status = error instanceof HttpError ? error.status : 500;
      send(response, 'text/plain; charset=utf-8', error instanceof Error ? error.message : String(error), status);
    });
  });

  return {
    url,
    noteUrl,
    setFaults: (given) => {
      faults = { ...NO_FAULTS, ...given };
    },
    close: async () => {
      const closed = once(server, 'close');
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const host = readHost(request.headers.host, port);
    const { pathname, searchParams } = new URL(request.url ?? '/', url);
    if (/^\/(?:phone|journal)\//.test(pathname)) refuseOtherOrigins(request);
    if (pathname.startsWith('/journal/')) refusePicturesAndLinks(request);
    const route = `${request.method} ${pathname}`;
    if (host === 'screen') return answerScreen(route, request, response);

    switch (route) {
      case 'GET /':
        response.setHeader('content-security-policy', `frame-ancestors ${url}`);
        return send(response, 'text/html; charset=utf-8', withBridge(await page.html()));
      case 'GET /phone/bridge.js':
        return sendScript(response, 'bridge.ts');
      case 'GET /favicon.ico':
        return void response.writeHead(204).end();
      case 'GET /media':
        return answerPicture(readAddress(searchParams.get('u')), response);
      case 'GET /journal/recovery':
        if (faults.recoveryMissing) throw new HttpError(404, 'Recovery is switched off.');
        return sendJson(response, storeOf(host).recovery());
      case 'GET /journal/append':
        return answerAppend(host, searchParams.get('message') ?? '', response);
      case 'POST /phone/compact':
        return answerCompaction(host, await readBody(request), response);
      case 'POST /phone/drawing':
        return answerDrawing(await readBody(request), response);
      default:
        return page.sendFile(request, response);
    }
  }

  async function answerScreen(route: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    switch (route) {
      case 'GET /':
        if (!url.includes(`//${request.headers.host}/`)) return void response.writeHead(302, { location: url }).end();
        response.setHeader('content-security-policy', "frame-ancestors 'none'");
        return sendFile(response, join(HERE, 'screen/index.html'));
      case 'GET /screen.css':
        return sendFile(response, join(HERE, 'screen/screen.css'));
      case 'GET /screen.js':
        return sendScript(response, 'screen/screen.ts');
      case 'GET /phone/notes':
        return sendJson(
          response,
          listNotes(notes).map((name) => ({ name, url: noteUrl(name) })),
        );
      case 'GET /phone/functions':
        // They lie beside the page, where the app finds them, too.
        request.url = '/editor-functions.json';
        return page.sendFile(request, response);
      case 'GET /phone/skins':
        return sendJson(response, SKINS);
      case 'GET /phone/faults':
        return sendJson(response, faults);
      case 'POST /phone/faults':
        faults = readFaults(await readBody(request));
        return sendJson(response, faults);
      default:
        throw new HttpError(404, 'There is nothing here.');
    }
  }

  async function answerAppend(key: string, message: string, response: ServerResponse): Promise<void> {
    const { appendsRefused, appendsDelayed, appendsCutOff } = faults;
    if (appendsRefused) throw new HttpError(503, 'Appends are switched off.');
    const receipt = storeOf(key).append(readAppend(message, key));
    if (appendsDelayed > 0) await wait(appendsDelayed);
    if (appendsCutOff) response.destroy();
    else sendJson(response, receipt, receipt.ok ? 200 : 409);
  }

  function answerCompaction(key: string, message: string, response: ServerResponse): void {
    const { receiptsRefused, receiptsMissing } = faults;
    const { requestId, compaction } = readCompaction(message, key);
    if (receiptsRefused) return sendJson(response, { requestId, ok: false, error: receiptsRefused });
    const receipt = storeOf(key).compact(compaction);
    if (receiptsMissing) response.writeHead(204).end();
    else sendJson(response, { requestId, ...receipt });
  }

  function answerDrawing(message: string, response: ServerResponse): void {
    if (faults.drawingsRefused) throw new HttpError(503, 'Drawings are switched off.');
    sendJson(response, { value: drawings.answer(readDrawingCall(message)) });
  }

  function answerPicture(address: URL, response: ServerResponse): void {
    send(response, 'image/png', drawings.picture(address) ?? drawPicture(address));
  }

  function storeOf(key: string): NoteStore {
    const opened = stores.get(key);
    if (opened) return opened;
    const name = listNotes(notes).find((each) => noteKey(each) === key);
    if (name === undefined) throw new HttpError(404, 'There is no such note.');
    const store = openNoteStore(key, join(notes, name), join(notes, PHONE_FOLDER, key));
    stores.set(key, store);
    return store;
  }
}

/** The page takes colours by the names that its style sheets read. */
const colorsOf = ({ base, text, primary, accent2 }: Palette) => ({ bg: base, fg: text, accent: primary, ai: accent2 });

const SKINS = Object.values(SKIN_DESIGNS).map(({ name, light, dark }) => {
  return { name, light: colorsOf(light), dark: colorsOf(dark) };
});

const HERE = fileURLToPath(new URL('.', import.meta.url));

function builtPage(folder: string): EditorPage {
  return {
    html: () => readFile(join(folder, 'index.html'), 'utf8'),
    // A parsed address holds no ".." any more, and none comes back while it isn't decoded.
    sendFile: (request, response) =>
      sendFile(response, join(folder, new URL(request.url ?? '/', 'http://page').pathname)),
  };
}

/** Module scripts run in the order in which they stand, so the bridge is there before the page's own script asks. */
function withBridge(html: string): string {
  return html.replace(/<head\b[^>]*>/i, (head) => `${head}<script type="module" src="/phone/bridge.js"></script>`);
}

/** Scripts for the browser stand alone: they import nothing but types. */
async function sendScript(response: ServerResponse, name: string): Promise<void> {
  const file = join(HERE, name);
  const { code } = await transformWithOxc(await readFile(file, 'utf8'), file);
  send(response, 'text/javascript; charset=utf-8', code);
}

function readAddress(address: string | null): URL {
  if (address && URL.canParse(address)) return new URL(address);
  throw new HttpError(400, 'The address of a picture is missing.');
}
