/*
 * Holds the app's manual against what the program really offers. The first test gathers action
 * names and key combinations from the text of the topics and looks them up in the registry and the
 * shortcut list. The second covers how a topic is chosen. The third goes through a connected
 * client, where texts must use tool names in place of action ids, while a person's own note stays
 * untouched.
 */
import { actionBindingForId, APP_GUIDE_TOPICS } from '@quenvarlis/action-registry';
import { readAppGuide } from '@quenvarlis/connector-core/notes/app-guide/read-app-guide';
import { EDITOR_FORMATS_RULE } from '@quenvarlis/connector-core/notes/editor-formats';
import { HEADING_FOLD_RULE } from '@quenvarlis/connector-core/notes/heading-groups';
import { expect, test } from 'vitest';
import { SHORTCUT_COMMANDS } from '../../apps/desktop/host-shared/shortcut-contract';
import { mcpWorld } from '../testing/mcp';

/**
 * expect.fail throws, so a topic without text stops the test and the result is a string.
 */
const textOf = (topic: string): string => {
  const page = readAppGuide({ topic });
  return page.text ?? expect.fail(topic);
};

test('the manual only names actions and keys that there are', () => {
  const bindings = SHORTCUT_COMMANDS.flatMap(({ defaultBinding, alternateBindings = [] }) => [
    defaultBinding,
    ...alternateBindings,
  ]);
  // Bindings are declared with "Mod" but the manual writes "Ctrl", so "Mod+K" has to become
  // "Ctrl+K" to be found.
  const keys = new Set(bindings.map((binding) => binding.replace('Mod', 'Ctrl')));
  const text = APP_GUIDE_TOPICS.map(textOf).join('\n');
  // Finds words such as "notes.get". One directly followed by a colon is passed over.
  const actions = text.match(/\b[a-z_]+\.[a-z_]+\b(?!:)/g) ?? [];
  // Takes a combination as a whole, "Ctrl+Shift+K" as one match, and accepts a slash as a key.
  const named = text.match(/\b(?:Ctrl|Alt|Shift)\+(?:\/|[A-Z]\w*(?:\+(?:\/|\w+))*)/g) ?? [];
  // Without these lower bounds, patterns that found nothing would let the two checks below pass on
  // empty lists.
  expect([actions.length > 40, named.length > 10]).toEqual([true, true]);
  expect(actions.filter((id) => !actionBindingForId(id))).toEqual([]);
  expect(named.filter((key) => !keys.has(key))).toEqual([]);
});

test('a topic is read by its name, and any other word lists them', () => {
  const paragraphs = textOf('editor').split('\n\n');
  expect(paragraphs).toEqual(expect.arrayContaining([HEADING_FOLD_RULE, EDITOR_FORMATS_RULE]));
  expect(readAppGuide({ topic: 'weather' })).toEqual(readAppGuide({}));
  expect(readAppGuide({})).toMatchObject({ topics: APP_GUIDE_TOPICS.map((topic) => ({ topic })) });
});

test('a program outside the app reads the names that it can call, and what the person wrote as it stands', async () => {
  const { admit, connect } = await mcpWorld();
  const ana = await connect(admit('ana@example.org'));
  const { tools } = await ana.client.listTools();
  const names = new Set(tools.map(({ name }) => name));
  const pages = await Promise.all(APP_GUIDE_TOPICS.map((topic) => ana.call('read_app_guide', { topic })));
  // Wrong types on purpose: the refusals are texts that the outside program reads, too.
  const wrong = await ana.call('list_documents', { limit: 'all', cursor: 1, propertyCursor: 2 });
  const refusals = [wrong, await ana.call('set_favorite', { kind: 'flow', id: 'any', pinned: true })];
  expect(refusals.map(({ content }) => content[0]?.text)).toEqual([
    expect.stringMatching(/^Invalid input for quenvarlis_list_documents: /),
    expect.stringMatching(/ with quenvarlis_search_workspace or quenvarlis_get_workspace_map\.$/),
  ]);
  const told = JSON.stringify([tools, pages, refusals]);
  const named = told.match(/\bquenvarlis_[a-z_]+/g) ?? [];
  expect(named.filter((name) => !names.has(name))).toEqual([]);
  const ids = told.match(/\b[a-z_]+\.[a-z_]+\b/g) ?? [];
  // An action id counts as a fault just where a listed tool exists for it, since its tool name
  // should stand there instead.
  expect(ids.filter((id) => names.has(actionBindingForId(id)?.toolName ?? ''))).toEqual([]);

  // "notes.get" would be such an id, but here it is the person's own text and must come back
  // unchanged.
  const { id } = (await ana.read('create_document', { title: 'Tools', content: 'Try notes.get.' })) as { id: string };
  expect(await ana.read('get_document', { id })).toMatchObject({ content: 'Try notes.get.' });
});
