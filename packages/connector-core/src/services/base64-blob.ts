/** The bytes of an audio or a file that came as base64 or as a data URL, under the type that the caller says. */
export function base64ToBlob(text: string, type = 'audio/webm'): Blob {
  const binary = atob(text.slice(text.indexOf(',') + 1));
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < bytes.length; index += 1) bytes[index] = binary.charCodeAt(index);
  return new Blob([bytes], { type });
}
