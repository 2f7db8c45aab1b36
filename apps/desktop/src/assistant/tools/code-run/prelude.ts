/**
 * The first code that runs in the box. It builds what the model's code finds there, and keeps to itself the functions that it needs, so
 * that nothing changes when that code replaces them. Plain JavaScript of the interpreter, not of the page.
 */
export const PRELUDE = `(inputs, textOf, print, keepResult, keepText, keepBytes) => {
  'use strict';
  const { stringify } = JSON;
  const { freeze, defineProperty } = Object;
  const { isView } = ArrayBuffer;
  const call = Function.prototype.call;
  const slice = call.bind(ArrayBuffer.prototype.slice);
  const cut = call.bind(String.prototype.slice);
  const join = call.bind(Array.prototype.join);
  const map = call.bind(Array.prototype.map);
  const [TypedBytes, Buffer, Text, Fault] = [Uint8Array, ArrayBuffer, String, TypeError];

  const files = map(inputs, ({ name, mime, bytes }, index) => {
    const file = { name, mime, size: bytes.byteLength, bytes: new TypedBytes(bytes) };
    let text;
    // Made when somebody wants it: it takes as much room again.
    defineProperty(file, 'text', { enumerable: true, get: () => (text ??= textOf(index)) });
    return freeze(file);
  });

  const shown = (value) => {
    if (typeof value === 'string') return value;
    if (typeof value === 'object' && value !== null) {
      if (value instanceof Error) return describe(value);
      try {
        return stringify(value) ?? Text(value);
      } catch {
        return '[object]';
      }
    }
    return Text(value);
  };
  const log = (...values) => void print(join(map(values, shown), ' '));
  const describe = (error) => {
    try {
      const isError = typeof error === 'object' && error !== null && 'message' in error;
      return cut(isError ? Text(error.name) + ': ' + Text(error.message) : Text(error), 0, 1000);
    } catch {
      return 'An error that says nothing.';
    }
  };

  const writeFile = (name, data, mime) => {
    const title = Text(name);
    const isText = typeof data === 'string';
    const type = mime === undefined ? '' : Text(mime);
    if (isText) return void keepText(title, type, data);
    if (isView(data)) return void keepBytes(title, type, slice(data.buffer, data.byteOffset, data.byteOffset + data.byteLength));
    if (data instanceof Buffer) return void keepBytes(title, type, slice(data, 0));
    throw new Fault('task.writeFile(name, data, mime) takes a text or bytes.');
  };
  const setResult = (value) => void keepResult(stringify(value) ?? 'null');

  const own = { writable: false, configurable: false, enumerable: true };
  defineProperty(globalThis, 'task', { ...own, value: freeze({ files: freeze(files), writeFile, setResult }) });
  const { console } = { console: freeze({ log, info: log, warn: log, error: log, debug: log }) };
  defineProperty(globalThis, 'console', { ...own, value: console });
  return describe;
}`;
