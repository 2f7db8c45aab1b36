/** A mail as plain text, whatever letters its parts are written in. What is attached to it is only named. */
import PostalMime, { type Address, type Attachment, type Email } from 'postal-mime';
import { htmlToLinedText } from '@/text/note-text/html-to-text';
import { parseHtml } from '@/text/note-text/parse-html';
import { clipReaderText } from './clip-text';

export async function readEmail(bytes: Uint8Array, filename: string) {
  const mail = await PostalMime.parse(bytes).catch((cause: unknown) => {
    throw new Error('attachment-read:corrupt', { cause });
  });
  const { subject, from, to, cc, date, attachments } = mail;
  const head = [
    `Email "${filename}".`,
    ...Object.entries({ Subject: subject, From: people(from && [from]), To: people(to), Cc: people(cc), Date: date })
      .filter(([, value]) => value)
      .map(([name, value]) => `${name}: ${value}`),
  ];
  // Pictures that belong to the text have no name of their own.
  const attached = attachments.filter(({ disposition, filename: name }) => disposition !== 'inline' || name);
  const sections = [head.join('\n'), '## Message', bodyOf(mail) || '(no text)'];
  if (attached.length > 0) {
    sections.push(`## Attached files (${attached.length})`, attached.map(tellAttached).join('\n'));
  }
  const { text, truncated } = clipReaderText(sections.join('\n\n'));
  return { text, via: 'local-email', truncated };
}

function people(addresses: readonly Address[] = []): string {
  return addresses
    .flatMap((each) => (each.group ? each.group : [each]))
    .map(({ name, address }) => (name && address ? `${name} <${address}>` : address || name))
    .join(', ');
}

function bodyOf({ text = '', html = '' }: Email): string {
  const plain = text.trim();
  if (plain !== '') return plain;
  const shown = html.replace(/<(style|script|head)\b(?:(?!<\/\1\b)[^])*(?:<\/\1\s*>|$)/gi, '');
  return decodeReferences(htmlToLinedText(shown)).trim();
}

function tellAttached({ filename, mimeType, content }: Attachment): string {
  const size = typeof content === 'string' ? content.length : content.byteLength;
  return `- ${filename || '(no name)'} (${mimeType}, ${size} bytes): attach it on its own to read it`;
}

/** Mails write any letter by its name, "&eacute;" too, and only the browser knows them all. */
function decodeReferences(text: string): string {
  return parseHtml(`<pre>\n${text.replaceAll('<', '&lt;')}`).textContent.replaceAll('\u00a0', ' ');
}
