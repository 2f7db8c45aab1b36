/** `npm start`: builds the editor page and serves it with the notes of a folder, as the phone app would. */
import { runPhone } from '../dev/phone/run';
import { buildEditorPage, EDITOR_FOLDER } from './build';

export default function start(options: string[]): Promise<void> {
  return runPhone(options, async () => {
    await buildEditorPage();
    return EDITOR_FOLDER;
  });
}
