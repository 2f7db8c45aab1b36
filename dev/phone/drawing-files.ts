/**
 * Keeps what the page stores of drawings: texts and lines under keys, and finished pictures under their names. A key becomes
 * a file name only by its digest, so that none leads anywhere else.
 */
import { createHash } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DrawingCall } from './messages';

/** Notes name the stored pictures there, and the phone knows them again by it. */
export const STORED_PICTURES = 'https://pictures.phone.example/';

/** The phone has one person. */
const OWNER = 'phone-owner';

export interface DrawingFiles {
  /** Answers what the page waits for, once it is on disk. */
  answer(call: DrawingCall): unknown;
  /** The picture at one of the addresses that were answered for an upload. */
  picture(address: URL): Buffer | undefined;
}

export function openDrawingFiles(folder: string): DrawingFiles {
  const fileOf = (key: string) => join(folder, createHash('sha256').update(key).digest('hex'));

  return {
    answer(call) {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      switch (call.op) {
        case 'owner':
          return OWNER;
        case 'get':
          return read(fileOf(call.key))?.toString() ?? null;
        case 'put':
          return replace(fileOf(call.key), call.value);
        case 'append':
          return appendLine(`${fileOf(call.key)}.jsonl`, call.line);
        case 'lines':
          return (read(`${fileOf(call.key)}.jsonl`)?.toString() ?? '').split('\n').filter((line) => line !== '');
        case 'upload':
          replace(join(folder, call.name), Buffer.from(call.data, 'base64'));
          return STORED_PICTURES + call.name;
      }
    },
    picture({ href, pathname }) {
      return href.startsWith(STORED_PICTURES) ? read(join(folder, pathname)) : undefined;
    },
  };
}

function read(file: string): Buffer | undefined {
  return existsSync(file) ? readFileSync(file) : undefined;
}

function replace(file: string, content: string | Buffer): void {
  writeFileSync(`${file}.new`, content, { flush: true });
  renameSync(`${file}.new`, file);
}

/** Ends a line that a crash cut off first, or the new one would be lost with it. */
function appendLine(file: string, line: string): void {
  appendFileSync(file, `\n${line}\n`, { flush: true });
}
