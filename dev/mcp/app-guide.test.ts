import { actionBindingForId, APP_GUIDE_TOPICS } from '@quenvarlis/action-registry';
import { readAppGuide } from '@quenvarlis/connector-core/notes/app-guide/read-app-guide';
import { EDITOR_FORMATS_RULE } from '@quenvarlis/connector-core/notes/editor-formats';
import { HEADING_FOLD_RULE } from '@quenvarlis/connector-core/notes/heading-groups';
import { expect, test } from 'vitest';
import { SHORTCUT_COMMANDS } from '../../apps/desktop/host-shared/shortcut-contract';

const textOf = (topic: string): string => {
  const page = readAppGuide({ topic });
  return page.text ?? expect.fail(topic);
};

test('the manual only names actions and keys that there are', () => {
  const bindings = SHORTCUT_COMMANDS.flatMap(({ defaultBinding, alternateBindings = [] }) => [
    defaultBinding,
    ...alternateBindings,
  ]);
  const keys = new Set(bindings.map((binding) => binding.replace('Mod', 'Ctrl')));
  const text = APP_GUIDE_TOPICS.map(textOf).join('\n');
  const actions = text.match(/\b[a-z_]+\.[a-z_]+\b(?!:)/g) ?? [];
  const named = text.match(/\b(?:Ctrl|Alt|Shift)\+(?:\/|[A-Z]\w*(?:\+(?:\/|\w+))*)/g) ?? [];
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
