/** Files that stand in the input of a tool. */
import { ToolRefusal } from '../results/tool-refusal';

/** The bytes of one that came as base64 or as a data URL, under the type that the caller says. */
export function base64ToBlob(text: string, type = 'audio/webm'): Blob {
  const binary = decoded(text.slice(text.indexOf(',') + 1));
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < bytes.length; index += 1) bytes[index] = binary.charCodeAt(index);
  return new Blob([bytes], { type });
}

function decoded(base64: string): string {
  try {
    return atob(base64);
  } catch {
    throw new ToolRefusal('The file could not be read: its bytes must come as base64. Nothing was done.');
  }
}
