/** Fills multipart forms as the server reads them. */

type FormValue = string | number | boolean | File | null | undefined;

/** Leaves out the fields that hold nothing; `false` and 0 are something. */
export function formOf(fields: Readonly<Record<string, FormValue>>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    if (value == null || value === '') continue;
    form.set(name, value instanceof File ? value : String(value));
  }
  return form;
}

/** The content under its given name, else its own, else the fallback. */
export function namedFile(content: Blob, name: string | undefined, fallback: string): File {
  const ownName = content instanceof File ? content.name : '';
  return new File([content], name || ownName || fallback, { type: content.type });
}

/** Recordings are named by their sound format, which the server tells by the ending. */
export function recordingFile(audio: Blob, formats: readonly string[]): File {
  const format = formats.find((known) => audio.type.includes(known)) ?? 'wav';
  return new File([audio], `audio.${format}`, { type: audio.type });
}
