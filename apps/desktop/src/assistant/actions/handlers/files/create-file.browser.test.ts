import { afterAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { commands } from 'vitest/browser';
import { answerForHandOver } from '@dev/host/hand-over/bridge';
import { hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { connectToCloud } from '@dev/testing/cloud-page';
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';

const cloud = await connectToCloud();
const { url } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(url));
const host = recordingHost();
answerForHandOver(host, hostProcess(url));
Object.assign(window, { quenvarlis: host.bridge });

const { createAssistantFile } = await import('./create-file');
const { listChatAttachments, loadAttachment } = await import('../../../attachments/chat-attachments');
const { generatedDeliveryContexts, registerFilesMessages } = await import('../../../attachments/generated-files');

const SCOPE = 'note:1';
beforeEach(async () => {
  await cloud.signIn(`${crypto.randomUUID()}@example.org`);
  host.calls.length = 0;
});

const make = (input: UnknownRecord, signal?: AbortSignal) =>
  createAssistantFile({ name: 'Offer', ...input }, { attachmentScope: SCOPE, signal });
const messageOf = (made: Promise<unknown>) =>
  made.then(
    () => 'made',
    (failure: Error) => failure.message,
  );
/** What the shell was asked to render last. */
const rendered = () => fieldsOf(host.calls.findLast(({ member }) => member === 'renderDocument')?.input[0]);

async function picture(type: string, width = 40, height = 30): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = 'green';
    context.fillRect(0, 0, width, height);
  }
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer());
  return `data:${type};base64,${btoa(String.fromCharCode(...bytes))}`;
}

test('whatever a model writes, the printed page asks nobody for anything and runs nothing', async () => {
  const heard = `${cloud.url}/heard`;
  const markdown = [
    `<a href="java&#9;script:fetch('${heard}/1')">a</a> <a href="https://a.example" ping="${heard}/2">b</a>`,
    `<svg onload="fetch('${heard}/3')"><image href="${heard}/4"/><a xlink:href="javascript:1">c</a></svg>`,
    `<style>@import "${heard}/5"; body { background: url(${heard}/6) }</style>`,
    `<img src="${heard}/7" srcset="${heard}/8 2x" alt="A <b>bean</b>"> ![A *pea*](${heard}/9) ![][ref]\n\n[ref]: ${heard}/10`,
    `<p style="background: u\\72l(${heard}/11)" onclick="1">d</p><p style="background: image-set('${heard}/12' 1x)">e</p>`,
    `<video src="${heard}/13" poster="${heard}/14"></video><table background="${heard}/15"><tr><td>f</td></tr></table>`,
    `<iframe src="${heard}/16"></iframe><object data="${heard}/17"></object><link rel="prefetch" href="${heard}/18">`,
    `<meta http-equiv="refresh" content="0;url=${heard}/19"><base href="${heard}/20"><script>fetch('${heard}/21')</script>`,
    `</body></html><noscript><p title="</noscript><img src=${heard}/22 onerror=fetch('${heard}/23')>"></noscript>`,
    `<math><mtext><table><mglyph><style><img src="${heard}/24" onerror="fetch('${heard}/25')"></style></mglyph></table></mtext></math>`,
  ].join('\n\n');
  await make({ format: 'pdf', markdown });
  const html = String(rendered()['printHtml']);
  expect(html).not.toMatch(/javascript|onload|onerror|onclick|<svg|<script/i);
  for (const notice of [
    'Image not included: A &lt;b&gt;bean&lt;/b&gt;',
    'included: A pea',
    '<em>Image not included</em>',
  ]) {
    expect(html).toContain(notice);
  }
  // The same page without its policy: what was taken out must not be needed by it.
  await host.bridge.renderDocument?.({ format: 'pdf', printHtml: html.replace(/<meta http-equiv[^>]*>/g, '') });
  await host.bridge.renderDocument?.({ format: 'pdf', printHtml: `<img src="${heard}/control">` });
  const paths = (await cloud.requests()).map(({ path }) => path);
  expect(paths.filter((path) => path.startsWith('/heard'))).toEqual(['/heard/control']);
});

test('a note with all that it can have becomes a PDF and a Word document', { timeout: 60_000 }, async () => {
  const [png, webp, jpeg] = [
    await picture('image/png'),
    await picture('image/webp'),
    await picture('image/jpeg', 80, 60),
  ];
  const svg = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10"><rect width="9" height="9"/></svg>')}`;
  const pictures = Array.from({ length: 30 }, (_, index) => `![Picture ${index}](${png}#w=${100 + index})`);
  const markdown = [
    '# Plan',
    'One\nnext line',
    '- [x] done\n- [ ] open\n  - deeper',
    '| a | b |\n| - | - |\n| c | d |',
    'שלום עולם',
    `![Cropped](${jpeg}#w=300&h=200&c=1000,0,1000,0) ![Drawn](${svg}) ![Web](${webp})`,
    '[[quenvarlis:task:7|Buy beans]] and [the plan](quenvarlis://ref/v1/note/5)',
    ...pictures,
  ].join('\n\n');
  const { file } = await make({ format: 'pdf', markdown, name: 'A/B: the plan.PDF' });
  expect(file).toMatchObject({ name: 'A_B_ the plan.pdf', mime: 'application/pdf' });
  const page = new DOMParser().parseFromString(String(rendered()['printHtml']), 'text/html');
  const images = [...page.images];
  expect([images.length, page.title]).toEqual([33, 'A/B: the plan']);
  expect(images.filter(({ src }) => !src.startsWith('data:image/'))).toEqual([]);
  expect(images[0]?.closest('[data-qv-image-crop-frame]')?.getAttribute('style')).toContain('240px');
  expect([images[1]?.style.width, images[3]?.style.width]).toEqual(['1200px', '100px']);
  expect(page.querySelector('p[dir="rtl"]')?.textContent).toBe('שלום עולם');
  expect(page.body.textContent).toContain('[Task] Buy beans and [Note] the plan');
  expect(page.body.textContent).toMatch(/☑\s+done\s*☐\s+open/);

  const word = await make({ format: 'docx', markdown });
  const bindings = fieldsOf(rendered()['imageBindings']);
  expect(Object.keys(bindings)).toHaveLength(33);
  expect(bindings[`${png}#w=107`]).toBe(`${png}#w=107`);
  expect(await listChatAttachments(SCOPE)).toMatchObject([
    { generatedBy: 'files.create', status: 'ready' },
    { generatedBy: 'files.create' },
  ]);
  expect((await loadAttachment(word.file.id)).bytes.length).toBe(word.file.size);
});

test('pictures are made to fit, and refused where they can’t', { timeout: 60_000 }, async () => {
  const size = 6 * 1024 * 1024;
  const bitmap = new Uint8Array(54 + 2000 * 1050 * 3);
  const head = new DataView(bitmap.buffer);
  bitmap.set([0x42, 0x4d]);
  for (const [at, value] of [
    [2, bitmap.length],
    [10, 54],
    [14, 40],
    [18, 2000],
    [22, 1050],
  ] as const)
    head.setUint32(at, value, true);
  for (const [at, value] of [
    [26, 1],
    [28, 24],
  ] as const)
    head.setUint16(at, value, true);
  expect(bitmap.length).toBeGreaterThan(size);
  let text = '';
  for (let at = 0; at < bitmap.length; at += 30_000)
    text += btoa(String.fromCharCode(...bitmap.subarray(at, at + 30_000)));
  const large = `data:image/bmp;base64,${text}`;
  await make({ format: 'docx', markdown: `One ![Large](${large}#w=300) two` });
  expect(rendered()['markdown']).toMatch(/^One !\[Large\]\(data:image\/png;base64,[^)]*#w=300\) two$/);
  expect(rendered()['imageBindings']).toBeUndefined();

  const damaged = `data:image/png;base64,${btoa('no picture at all')}`;
  const ok = await picture('image/png');
  expect(await messageOf(make({ format: 'pdf', markdown: `![a](${ok}) ![b](${damaged})` }))).toBe(
    'Image 2 can’t be read.',
  );
  const heavy = (last: number) => {
    const bytes = new Uint8Array(4.9 * 1024 * 1024).fill(last);
    bytes.set([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
    let encoded = '';
    for (let at = 0; at < bytes.length; at += 30_000)
      encoded += btoa(String.fromCharCode(...bytes.subarray(at, at + 30_000)));
    return `![${last}](data:image/png;base64,${encoded})`;
  };
  const many = [1, 2, 3, 4, 5].map(heavy).join('\n\n');
  expect(await messageOf(make({ format: 'pdf', markdown: many }))).toContain('too large together');
});

test('a file that was saved before the turn was stopped is handed over, and says so', async () => {
  const posted: unknown[] = [];
  registerFilesMessages(async (message) => {
    posted.push(message);
    return 'm';
  });
  const turn = new AbortController();
  // Stopped between the file's being saved and its being read again.
  const put = IDBObjectStore.prototype.put;
  onTestFinished(() => void (IDBObjectStore.prototype.put = put));
  IDBObjectStore.prototype.put = function (...record: Parameters<typeof put>) {
    turn.abort();
    return put.apply(this, record);
  };
  const sheets = [{ name: 'Costs', rows: [['Beans', 2]] }];
  expect(await messageOf(make({ format: 'xlsx', sheets }, turn.signal))).toBe(
    'files.create cancelled after saving "Offer.xlsx".',
  );
  await expect.poll(() => posted).toMatchObject([{ noteId: '1', files: [{ name: 'Offer.xlsx' }] }]);
  expect(JSON.stringify(posted)).toContain('before the turn was stopped');

  const buffer: [] = [];
  generatedDeliveryContexts.set(SCOPE, { buffer });
  onTestFinished(() => void generatedDeliveryContexts.delete(SCOPE));
  IDBObjectStore.prototype.put = put;
  await make({ format: 'xlsx', sheets });
  expect(buffer).toHaveLength(1);
});

test('a file that is ready after the account changed stays out of the next one', async () => {
  const posted: unknown[] = [];
  registerFilesMessages(async (message) => {
    posted.push(message);
    return 'm';
  });
  const bytes = new TextEncoder().encode('%PDF-');
  host.answers.set('renderDocument', async () => {
    await cloud.signIn(`${crypto.randomUUID()}@example.org`);
    return bytes;
  });
  onTestFinished(() => answerForHandOver(host, hostProcess(url)));
  expect(await messageOf(make({ format: 'pdf', markdown: 'x' }))).toContain('account');
  expect([posted, await listChatAttachments(SCOPE)]).toEqual([[], []]);
});

test('what can’t be made says why, in the person’s words', async () => {
  const sheets = (cell: unknown) => [{ name: 'Costs', rows: [['x', cell]] }];
  const cases: readonly (readonly [UnknownRecord, string])[] = [
    [{ format: 'odt' }, 'Only Word documents'],
    [{ format: 'pdf', name: '.pdf' }, 'needs a name'],
    [{ format: 'pdf', markdown: ' ' }, 'would be empty'],
    [{ format: 'xlsx' }, 'at least one sheet'],
    [{ format: 'xlsx', sheets: sheets({ formula: 'WEBSERVICE("https://a.example")' }) }, 'in cell B1 isn’t allowed'],
    [{ format: 'xlsx', sheets: sheets('x'.repeat(40_000)) }, '32767 characters at most. (B1)'],
    [{ format: 'xlsx', sheets: [{ name: 'A', rows: Array(10_001).fill([]) }] }, '10000 rows'],
  ];
  for (const [input, told] of cases) expect(await messageOf(make(input))).toContain(told);
  host.answers.set('renderDocument', new Uint8Array(10));
  expect(await messageOf(make({ format: 'pdf', markdown: 'x' }))).toContain('damaged');
  host.missing.add('renderDocument').add('renderWorkbook');
  for (const format of ['docx', 'pdf', 'xlsx']) {
    expect(await messageOf(make({ format, markdown: 'x' }))).toBe('Only the desktop app can make files.');
  }
});
