/*
 * Checks the documents, pictures and prints that are handed over by making real ones and reading
 * them back. Word files go through mammoth and workbooks through ExcelJS, so the tests see what
 * another reader would find. Pictures come from the played sites, without a network. Printing
 * starts a real Chromium, which loads a picture from a small server on this computer.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import ExcelJS from 'exceljs';
import mammoth from 'mammoth';
import { expect, test } from 'vitest';
import { PLAYED_SITES } from '../assistant/played-sites';
import { webLines } from '../assistant/web';
import { printPage } from './printed-page';
import { readRemoteImage } from './remote-image';
import { makeWordDocument } from './word-document';
import { makeWorkbook } from './workbook';

const BEAN =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkaPhfDwADhgGAjR9awAAAAABJRU5ErkJggg==';

test('a Word document holds what the Markdown says, with its pictures', async () => {
  const markdown =
    '# Plan\n\n- one\n- two\n\n| a | b |\n| - | - |\n| c | d |\n\nHere ![A bean](b.png) it is[^1]\n\n[^1]: Daily\n\nשלום';
  const crop = `${BEAN}#w=300&h=200&c=1000,0,1000,0`;
  const bytes = await makeWordDocument({ markdown, imageBindings: { 'b.png': crop } });
  const { value } = await mammoth.convertToHtml({ buffer: Buffer.from(bytes) });
  // Mammoth writes the picture's data into `src`, so it is blanked before comparing. The test thus
  // shows that a picture is there with its alt text, but not its bytes or its crop.
  expect(value.replace(/src="[^"]*"/, 'src')).toBe(
    '<h1>Plan</h1><ul><li>one</li><li>two</li></ul><table><thead><tr><th><p><strong>a</strong></p></th><th><p><strong>b</strong></p></th></tr></thead><tbody><tr><td><p>c</p></td><td><p>d</p></td></tr></tbody></table><p>Here <img alt="A bean" src /> it is<sup>1</sup></p><p><sup>1</sup> Daily</p><p>שלום</p>',
  );
});

test('a workbook takes calculations, and names the cell of any other formula', async () => {
  const sheet = (...rows: readonly unknown[]) => ({ sheets: [{ name: 'Costs', rows }] });
  // The null keeps A3 empty, which puts the formula in B3. It is read back without its equals
  // sign.
  const bytes = await makeWorkbook(sheet(['Beans', 2], ['Peas', 3], [null, { formula: '=SUM(B1:B2)' }]));
  const book = new ExcelJS.Workbook();
  await book.xlsx.load(Buffer.from(bytes) as never);
  expect(book.worksheets[0]?.getCell('B3').formula).toBe('SUM(B1:B2)');
  // Turns a rejection into its message. Should a workbook be made after all, the bytes come back
  // and the comparison fails.
  const fault = (given: object) => makeWorkbook(given).catch((failure: Error) => failure.message);
  // These reach for the web, a command, another workbook and a link. Each stands behind an "x", so
  // the cell named is B1.
  for (const formula of [
    'WEBSERVICE("https://a.example")',
    "cmd|'/c calc'!A0",
    'SUM([Other.xlsx]A!B1)',
    'HYPERLINK("x")',
  ]) {
    expect(await fault(sheet(['x', { formula }]))).toBe('workbook-formula-not-allowed:B1');
  }
  expect(await fault({ sheets: [] })).toBe('workbook-no-sheets');
  expect(await fault(sheet([{ text: 'x' }]))).toBe('workbook-cell-invalid:A1');
  // One character more than the 32,767 that Excel allows in a cell.
  expect(await fault(sheet(['x'.repeat(32_768)]))).toBe('workbook-cell-too-long:A1');
});

test('a picture is fetched over safe lines only', async () => {
  const web = webLines(PLAYED_SITES);
  const read = (path: string) => readRemoteImage(web, path);
  const garden = 'https://garden.example';
  expect(await read(`${garden}/bean.png`)).toMatchObject({ ok: true, finalUrl: `${garden}/bean.png` });
  // The first address starts on https and is led to http, which has its own reason; a plain http
  // address at the start gives "protocol". The last two have private addresses, so they are
  // refused before a line is opened.
  const reasons = {
    [`${garden}/old.png`]: 'redirect_http',
    [`${garden}/beans`]: 'bad_mime',
    [`${garden}/nothing`]: 'http_404',
    'http://garden.example/bean.png': 'protocol',
    'https://a:b@garden.example/bean.png': 'credentials',
    'https://inside.example/': 'unreachable',
    'https://127.0.0.1/': 'unreachable',
  };
  for (const [address, reason] of Object.entries(reasons)) expect(await read(address)).toEqual({ ok: false, reason });
});

test('the shell prints whatever a page loads', async () => {
  const heard: (string | undefined)[] = [];
  // The empty reply is no picture, but the test only asks whether the request arrived.
  const server = createServer(({ url }, response) => {
    heard.push(url);
    response.end();
  });
  // Port 0 lets the system choose a free one, which is read back for the page's address.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const bytes = await printPage(`<p>Beans</p><img src="http://127.0.0.1:${port}/bean.png">`);
  server.close();
  expect([Buffer.from(bytes.subarray(0, 5)).toString(), heard]).toEqual(['%PDF-', ['/bean.png']]);
});
