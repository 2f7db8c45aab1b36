/*
 * Runs the setters for front matter over notes in many styles of YAML, and checks that a change
 * touches its own lines or is refused. Two tables feed the broad tests: the notes, and the setters
 * with their way back. One test takes each pairing through setting, reading and taking back, and
 * another pins which pairings are refused. The tests after them fix the exact text for quotes,
 * comments and line breaks, and follow property fields from the file to a form and back. An edit
 * takes a text and gives a new one, so the tests don't depend on their order.
 */
import { expect, test } from 'vitest';
import { applyNoteAppearanceProps, readNoteAppearance, readPageWidth, setFrontmatterProperty } from './metadata';
import {
  applyFrontmatterProperties,
  describeFrontmatterFields,
  editFrontmatterProperty,
  type FrontmatterPropertyOperation,
} from './property-fields';
import { frontmatterTags, setFrontmatterTags } from './tags';
import { UnsafeFrontmatterMutationError } from './yaml-text';

/** As people and their programs write them. */
const WRITTEN: Readonly<Record<string, string>> = {
  none: 'Text\n',
  empty: '---\n---\nText',
  comments: '---\n# About this note\ntitle: One # still a draft\n\n# Who\nauthor: Ana\n# end\n---\nText',
  singleQuotes: "---\ntitle: 'It''s: here'\nquenvarlis-icon: 'sun'\n---\nText",
  doubleQuotes: '---\ntitle: "a \\"b\\" \\u00e9"\nquenvarlis-width: "full"\n---\nText',
  windows: '---\r\ntitle: One\r\ntags:\r\n  - a\r\n  - b\r\nlast: 1\r\n---\r\nText\r\n',
  oldMac: '---\rtitle: One\rtags: [a, b]\rlast: 1\r---\rText\r',
  anchors: '---\nbase: &base\n  color: red\nother: *base\ntags: [x]\n---\nText',
  blockTags: '---\ntags:\n- work\n- home\nnext: 2\n---\nText',
  indentedTags: '---\ntitle: x\ntags:\n    - work\n    - home\n\n# next\nnext: 2\n---\nText',
  flowTags: '---\ntags: ["a b", c, "1"]\nnext: 2\n---\nText',
  textTags: '---\ntags: work, home\n---\nText',
  hashTags: '---\ntags: "#work"\naliases: []\n---\nText',
  typedTags: '---\ntags: !!set {a, b}\nnext: 2\n---\nText',
  literal: '---\nsummary: |\n  one\n\n  two\nfolded: >-\n  a\n  b\n---\nText',
  kept: '---\nsummary: |+\n  one\n\n---\nText',
  nested: '---\nposition:\n  lat: 1.5\n  lon: -2\nlist:\n  - name: a\n  - name: b\n---\nText',
  oneLine: '---\n{ title: One, tags: [a] }\n---\nText',
  indented: '---\n  title: One\n  tags: [a]\n---\nText',
  emptyValues: '---\ntitle:\nquenvarlis-icon:\nquenvarlis-cover:\ntags:\nlast:\n---\nText',
  emptyWithComment: '---\nquenvarlis-icon: # none yet\nlast: ~\n---\nText',
  doubled: '---\nquenvarlis-icon: a\nquenvarlis-icon: b\ntags: a\ntags: b\n---\nText',
  dates: '---\ndate: 2027-01-01\ntime: 2027-01-01T10:00:00Z\nyes: no\n007: bond\nversion: 1.10\n---\nText',
  unicode: '\uFEFF---\ntítulo: año 🎉\n"key: odd": 1\n__proto__: x\n? plain\n: pair\n---\nText',
  ended: '---\ntitle: One\n...\n---\nText',
  broken: '---\ntitle: "One\n---\nText',
  tabs: '---\ntitle: One\n\tindent: 2\n---\nText',
  list: '---\n- a\n- b\n---\nText',
  endless: '---\ntitle: One\n\nText',
  deepLists: `---\ntitle: ${'['.repeat(10_000)}\n---\nText`,
  deepLines: `---\n${'- '.repeat(10_000)}a\n---\nText`,
};

/**
 * Unquoted, this would be read as something else: the colon with a space starts a mapping, and the
 * space with a hash starts a comment. It only comes back whole if the writer quotes and escapes
 * it.
 */
const VALUE = 'a: "b" # c';
/**
 * Each way back ends without the key: null for the icon, the default width, an empty list of tags,
 * and the removal of the property. The tags go in with a hash and a duplicate, and are expected
 * back as one and two.
 */
const SETTERS: Readonly<Record<string, readonly [set: (text: string) => string, takeBack: (text: string) => string]>> =
  {
    icon: [
      (text) => applyNoteAppearanceProps(text, { icon: VALUE }),
      (text) => applyNoteAppearanceProps(text, { icon: null }),
    ],
    width: [
      (text) => applyNoteAppearanceProps(text, { pageWidth: 'wide' }),
      (text) => applyNoteAppearanceProps(text, { pageWidth: 'narrow' }),
    ],
    tags: [(text) => setFrontmatterTags(text, ['#one', 'two', 'one']), (text) => setFrontmatterTags(text, [])],
    property: [
      (text) =>
        editFrontmatterProperty(text, { kind: 'add', label: 'Status', type: 'select', options: ['open', 'no'] }),
      (text) => editFrontmatterProperty(text, { kind: 'remove', fieldKey: fieldKey(text, 'Status') }),
    ],
  };
/**
 * Matches what the setters write, at any indentation and with a list dash, since the schema and
 * the lists may span lines. The option "no" may stand in quotes, because some YAML readers take
 * the bare word for a boolean.
 */
const OWN_LINE = /^(?:quenvarlis-|\s*(?:- )?(?:tags|one|two|Status|type|options|open|"?no"?)\b)/;

const cases = Object.keys(WRITTEN).flatMap((name) => Object.keys(SETTERS).map((setter) => [name, setter] as const));

test.each(cases)('%s: %s changes its own lines, or the file stays as it is', (name, setter) => {
  const text = WRITTEN[name]!;
  const [set, takeBack] = SETTERS[setter]!;
  let changed: string;
  try {
    changed = set(text);
  } catch (refusal) {
    // A refusal passes here, but only with this error. A stack overflow from the ten thousand
    // nested lists, for example, would fail the test. Which pairings may refuse is settled by the
    // snapshot below.
    expect(refusal).toBeInstanceOf(UnsafeFrontmatterMutationError);
    return;
  }
  const read = {
    icon: readNoteAppearance(changed).icon,
    width: readPageWidth(changed),
    tags: frontmatterTags(changed),
  };
  // The empty object for the property matches whatever was read. For that setter, the comparison
  // of foreign lines carries the check.
  const expected = { icon: { icon: VALUE }, width: { width: 'wide' }, tags: { tags: ['one', 'two'] }, property: {} };
  expect(read).toMatchObject(expected[setter as keyof typeof expected]);
  expect(foreignLines(changed)).toEqual(foreignLines(text));
  // Taking back is compared with the original note, not with the changed one, so damage from
  // either step shows.
  expect(foreignLines(takeBack(changed))).toEqual(foreignLines(text));
});

/** All lines but empty ones, those of the program's own keys and, where a note had none, the fences. */
function foreignLines(text: string): string[] {
  // Tags that a note had before aren't foreign either. In blockTags, setting the tags replaces
  // work and home by one and two, so the old items must drop out on both sides of the comparison.
  const isTags = /^\s*(?:- (?:a|b|work|home)|tags:)/;
  const lines = text
    .split(/\r\n|\n|\r/)
    .filter((line) => line.trim() !== '' && !OWN_LINE.test(line) && !isTags.test(line));
  return lines.filter((line) => line !== '---');
}

// Pins the refusals, so that a setter that grows stricter or laxer shows up as a changed snapshot.
// In the indented note, icon, width and property would have to be appended and are refused, while
// the tags, which are there already, can be changed. In the doubled note, only the two keys that
// occur twice are refused.
test('what can be edited, and what is refused', () => {
  const refused = cases.flatMap(([name, setter]) => {
    try {
      SETTERS[setter]![0](WRITTEN[name]!);
      return [];
    } catch {
      return [`${name} ${setter}`];
    }
  });
  expect(refused).toMatchInlineSnapshot(`
    [
      "typedTags tags",
      "oneLine icon",
      "oneLine width",
      "oneLine tags",
      "oneLine property",
      "indented icon",
      "indented width",
      "indented property",
      "doubled icon",
      "doubled tags",
      "ended icon",
      "ended width",
      "ended tags",
      "ended property",
      "broken icon",
      "broken width",
      "broken tags",
      "broken property",
      "tabs icon",
      "tabs width",
      "tabs tags",
      "tabs property",
      "list icon",
      "list width",
      "list tags",
      "list property",
      "endless icon",
      "endless width",
      "endless tags",
      "endless property",
      "deepLists icon",
      "deepLists width",
      "deepLists tags",
      "deepLists property",
      "deepLines icon",
      "deepLines width",
      "deepLines tags",
      "deepLines property",
    ]
  `);
});

test('a value keeps its quotes, its comment and the line breaks of the file', () => {
  // The apostrophe is doubled because the value stays in single quotes, where YAML has no other
  // way to write one.
  expect(
    setFrontmatterProperty("---\r\nquenvarlis-icon: 'sun' # mine\r\na: 1\r\n---\r\n", 'quenvarlis-icon', "it's"),
  ).toBe("---\r\nquenvarlis-icon: 'it''s' # mine\r\na: 1\r\n---\r\n");
  // This note has no front matter yet, so the new fences take their line breaks from the body.
  expect(applyNoteAppearanceProps('a\r\nb', { icon: 'x' })).toBe('---\r\nquenvarlis-icon: x\r\n---\r\na\r\nb');
  // The list is written anew with two spaces where the note had four, but the empty line and the
  // comment after it stay.
  expect(setFrontmatterTags(WRITTEN['indentedTags']!, ['new'])).toBe(
    '---\ntitle: x\ntags:\n  - new\n\n# next\nnext: 2\n---\nText',
  );
});

test('comments below a key stay when the key goes', () => {
  const text = '---\nquenvarlis-icon:\n# Who\nauthor: Ana\ntags: a, b\n  # Where\n---\n';
  // The key has no value, so the comment right below it could be mistaken for part of it and go
  // with it.
  expect(applyNoteAppearanceProps(text, { icon: null })).toBe(text.replace('quenvarlis-icon:\n', ''));
  expect(setFrontmatterTags(text, [])).toBe(text.replace('tags: a, b\n', ''));
  // Removing the tags from this note works, but writing a list in their place is refused, with the
  // indented comment right below them.
  expect(() => setFrontmatterTags(text, ['c'])).toThrow(UnsafeFrontmatterMutationError);
});

test('properties are fields of the kinds that they hold', () => {
  const text = [
    '---',
    'due: 2027-01-31',
    'done: false',
    'count: 3',
    'sizes: [1, two, true]',
    'place: { lat: 1 }',
    'named: &x y',
    'tags: [a]',
    'quenvarlis-property-schema:',
    '  due: { type: text }',
    '  done: { type: boolean }',
    '---',
  ].join('\n');
  const { fields } = describeFrontmatterFields(text);
  // The schema turns due from a date into a text, and done from a choice into a boolean. The
  // mapping and the anchored value are read-only. The tags and the schema itself are missing,
  // because those names are reserved.
  expect(fields.map(({ label, type, value, readOnly }) => [label, type, value, readOnly])).toEqual([
    ['due', 'text', '2027-01-31', false],
    ['done', 'boolean', 'false', false],
    ['count', 'number', '3', false],
    ['sizes', 'multi', '["1","two","true"]', false],
    ['place', 'text', '{ lat: 1 }', true],
    ['named', 'text', 'y', true],
  ]);
  const set = (label: string, value: string) =>
    editFrontmatterProperty(text, { kind: 'set', fieldKey: fieldKey(text, label), value }).split('\n');
  expect(set('done', '')).toContain('done: null');
  // The old list held the number 1 and the boolean true, so these two are written without quotes.
  // The new item is a string, and needs quotes for its comma.
  expect(set('sizes', '["true","1","a, b"]')).toContain('sizes: [true, 1, "a, b"]');
  expect(set('due', '')).toContain('due: ""');
});

// A field key holds the place and the name of the property, so yaml:7:a finds nothing although
// there is an a at place 0. The mapping b is refused for setting and for removing, with a
// different message for each.
test.each<[FrontmatterPropertyOperation, string]>([
  [{ kind: 'add', label: 'tags', type: 'text' }, 'Invalid YAML property name'],
  [{ kind: 'add', label: 'a', type: 'text' }, 'A YAML property with that name already exists'],
  [{ kind: 'set', fieldKey: 'yaml:0:a', value: 'many' }, 'Invalid numeric property value'],
  [{ kind: 'set', fieldKey: 'yaml:1:b', value: 'x' }, 'This YAML property uses syntax that must remain unchanged'],
  [{ kind: 'remove', fieldKey: 'yaml:1:b' }, 'The YAML frontmatter cannot be edited safely'],
  [{ kind: 'remove', fieldKey: 'yaml:7:a' }, 'The YAML property no longer exists'],
])('%j is refused', (operation, reason) => {
  expect(() => editFrontmatterProperty('---\na: 1\nb: { c: 1 }\n---\n', operation)).toThrow(reason);
});

test('a note takes its fields along', () => {
  const fields = [
    { label: 'Stage', type: 'select', value: 'won', options: ['open', 'won'] },
    { label: 'Worth: €', type: 'number', value: '12.5' },
    { label: '__proto__', type: 'text', value: 'x' },
  ] as const;
  // Labels that are awkward as keys: one holds a colon and a space, and the other would set the
  // prototype if it were assigned to a plain object.
  const text = applyFrontmatterProperties('---\nold: 1\n---\nText', fields, { removedLabels: ['old'] });
  expect(describeFrontmatterFields(text).fields).toMatchObject(
    fields.map(({ label, type, value }) => ({ label, type, value })),
  );
  // Each field got a kind when it was written, so replacing the schema with no fields removes them
  // all, and then the empty schema too.
  expect(applyFrontmatterProperties(text, [], { replaceSchema: true }).replaceAll('\n\n', '\n')).toBe('---\n---\nText');
});

/**
 * The key depends on the place in the file, so ask for it with the very text that is edited next.
 */
function fieldKey(text: string, name: string): string {
  return describeFrontmatterFields(text).fields.find(({ label }) => label === name)?.key ?? '';
}
