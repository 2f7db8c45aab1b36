/** Web pages become notes, with the link on top. */
import { fieldsOf, nonEmptyTextOr } from '../../../apps/desktop/src/domain/unknown-value';
import { addNote } from '../backend/notes/stored-notes';
import { refuse, type RestFamily } from './family';

export const reader: RestFamily = {
  'POST /v1/reader/import-url': async ({ request, account, cloud }) => {
    const { url, mode, save, request_id } = fieldsOf(await request.json());
    // An invalid address and a failed connection both become undefined, so they end in the same
    // refusal as a page that answers with an error.
    const page = typeof url === 'string' && URL.canParse(url) ? await fetch(url).catch(() => undefined) : undefined;
    if (!page?.ok) return refuse(422, 'UNREADABLE_PAGE', 'There is no page that can be read.');
    const html = await page.text();
    // A blank title counts as none. The host is taken from the page's own address, which is the
    // one after redirects.
    const title = /<title[^>]*>([^<]*)/i.exec(html)?.[1]?.trim() || new URL(page.url).hostname;
    // Head, scripts and styles go first with all they contain, since removing only their tags
    // would leave code in the text. Other tags become spaces so that words of neighbouring blocks
    // don't join.
    const text = html
      .replace(/<(head|script|style)\b[^]*?<\/\1>/gi, '')
      .replace(/<[^>]*>/g, ' ')
      .replace(/\s+/g, ' ')
      .trim();
    const read = { mode, title, text, needs_ocr: false, ocr_pages: 0 };
    // Only an explicit false prevents saving; without the field a note is made.
    if (mode === 'estimate' || save === false) return Response.json(read);
    const captureRequestId = nonEmptyTextOr(request_id, '') || undefined;
    const content = `${String(url)}\n\n${text}`;
    const { _id } = addNote(cloud, account, { title, content, source: 'reader', captureRequestId });
    return Response.json({ ...read, document_id: _id, note_ids: [_id] });
  },
};
