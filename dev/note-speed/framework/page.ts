/** The phone's page as it would be with the framework's own editor alone: it asks the app for the note and shows it. */
import { fieldsOf } from '@/domain/unknown-value';
import { openFrameworkEditor } from './editor';

const response = await fetch('/journal/recovery');
const { body } = fieldsOf(await response.json());
await openFrameworkEditor(document.getElementById('root') ?? document.body, String(body), () => undefined);
