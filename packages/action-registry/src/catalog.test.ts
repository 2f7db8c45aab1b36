/*
 * Holds the real action list to its rules and tries the lookups built on it. `faultsOf` collects
 * what is wrong with one action as strings, and `schemaFaults` walks down its input and output
 * schemas for the same purpose. Small made-up definitions then show which lists
 * `validateActionCatalog` refuses. The last two tests cover older tool names, metadata, scopes and
 * what each surface is offered.
 */
import { expect, test } from 'vitest';
import {
  ACTION_DEFINITIONS,
  actionBindingForId,
  actionBindingForTool,
  listActionBindings,
  listCanonicalActionMetadata,
  listExecutableBindings,
} from './catalog';
import { type ActionDefinition, type ActionSurface, defineAction } from './define';
import { type JsonSchema, object } from './json-schema';
import { ACTION_SCOPES } from './scopes';
import { validateActionCatalog } from './validate-catalog';

const actions: readonly ActionDefinition[] = ACTION_DEFINITIONS;

test('every action is sound', () => {
  // A set drops repeats, so equal sizes mean that no id occurs twice.
  expect(new Set(actions.map(({ id }) => id)).size).toBe(actions.length);
  // Current and older names share one namespace, so an alias may not match any other name. The
  // order, each tool name followed by its aliases, is also the one that `listActionBindings` must
  // keep.
  const names = actions.flatMap(({ toolName, aliases }) => [toolName, ...aliases]);
  expect(new Set(names).size).toBe(names.length);
  expect(listActionBindings().map(({ toolName }) => toolName)).toEqual(names);
  // Compared with an empty list, so a failure prints all collected faults at once.
  expect(actions.flatMap(faultsOf)).toEqual([]);
  expect(() => validateActionCatalog(actions)).not.toThrow();
});

/** Where an action can run for each surface: the MCP server and the command line have no app beside them. */
const RUNS_ON: Readonly<Record<ActionSurface, readonly string[]>> = {
  assistant: ['backend', 'rest', 'desktop'],
  mcp: ['backend', 'rest'],
  cli: ['backend', 'rest', 'web'],
  desktop: ['backend', 'rest', 'desktop', 'web', 'none'],
  web: ['backend', 'rest', 'web'],
};

/**
 * Each check gives either `false` or the text of a fault.
 */
function faultsOf(action: ActionDefinition): string[] {
  const { id, domain, toolName, title, description, surfaces, handlerBackend } = action;
  const faults = [
    !id.startsWith(`${domain}.`) && 'id outside its domain',
    !/^quenvarlis_[a-z_]+$/.test(toolName) && `tool name ${toolName}`,
    (!title || !description) && 'no title or description',
    surfaces.length === 0 && 'no surface',
    ...surfaces.map((surface) => !RUNS_ON[surface].includes(handlerBackend) && `can't run on ${surface}`),
    ...action.aliases.map((alias) => actionBindingForTool(alias)?.legacyAliasFor !== toolName && `alias ${alias}`),
    ...schemaFaults(action.inputSchema, 'input'),
    ...schemaFaults(action.outputSchema, 'output'),
  ];
  // Drops the checks that passed and puts the action's id before the rest, so a fault can be
  // traced in the joined list.
  return faults.filter((fault) => fault !== false).map((fault) => `${id}: ${fault}`);
}

/** What makes a schema invalid, or one that nothing satisfies. */
function schemaFaults(schema: JsonSchema, at: string): string[] {
  // Missing keywords become empty lists or objects, so the checks below need no special case for
  // them.
  const { properties = {}, required = [], items, anyOf = [], oneOf = [], additionalProperties } = schema;
  const bounds = [
    [schema.minLength, schema.maxLength],
    [schema.minItems, schema.maxItems],
    [schema.minProperties, schema.maxProperties],
    [schema.minimum, schema.maximum],
  ];
  // A missing bound counts as 0 or as Infinity: a minimum of 1 alone passes, 5 to 3 is a fault,
  // and equal bounds are fine.
  const isEmptyRange = bounds.some(([least = 0, most = Infinity]) => least > most);
  const words = schema.enum ?? ['any'];
  const { pattern } = schema;
  // A pattern that doesn't compile fails the test right here and is not added to the list of
  // faults.
  if (pattern !== undefined) expect(() => new RegExp(pattern, 'u')).not.toThrow();
  // The path in `at` grows with each step down, as in `input.items[].patch`, and so says where a
  // nested fault lies. `Object.hasOwn` keeps inherited names from satisfying `required`.
  return [
    ...(isEmptyRange ? [`${at}: least above most`] : []),
    ...(words.length === 0 || new Set(words).size < words.length ? [`${at}: empty or repeated words`] : []),
    ...(new Set(required).size < required.length ? [`${at}: repeated in required`] : []),
    ...required.filter((name) => !Object.hasOwn(properties, name)).map((name) => `${at}: requires unknown ${name}`),
    ...(Object.values(schema).includes(undefined) ? [`${at}: undefined`] : []),
    ...Object.entries(properties).flatMap(([name, property]) => schemaFaults(property, `${at}.${name}`)),
    ...(items ? schemaFaults(items, `${at}[]`) : []),
    ...[...anyOf, ...oneOf].flatMap((variant, index) => schemaFaults(variant, `${at}|${index}`)),
    ...(typeof additionalProperties === 'object' ? schemaFaults(additionalProperties, `${at}.*`) : []),
  ];
}

test('a faulty list is refused when it loads', () => {
  // `more` is spread over the finished record, so its values replace the defaults of
  // `defineAction` without passing through it.
  const declare = (id: string, toolName: string, more: Partial<ActionDefinition> = {}): ActionDefinition => ({
    ...defineAction({
      id,
      toolName,
      title: id,
      description: id,
      domain: 'things',
      verb: 'list',
      scope: 'things.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({}),
    }),
    ...more,
  });
  // Its alias is what the third case below collides with.
  const first = declare('things.list', 'list_things', { aliases: ['old_list'] });
  const cases: [string, (ActionDefinition | null)[]][] = [
    ['Action definition at index 1 is undefined or invalid', [first, null]],
    ['Duplicate action id: things.list', [first, first]],
    ['Duplicate tool name: old_list', [first, declare('things.get', 'old_list')]],
    ['Duplicate tool name or alias: get', [declare('things.get', 'get', { aliases: ['get'] })]],
    [
      'Action things.get declares cli without mcp and has no direct CLI dispatcher',
      [declare('things.get', 'get', { surfaces: ['web', 'cli'] })],
    ],
  ];
  for (const [message, definitions] of cases) {
    expect(() => validateActionCatalog(definitions)).toThrow(new Error(message));
  }
  // The real list with its first action appended again: this repeats both an id and a tool name,
  // and the id is what gets reported.
  expect(() => validateActionCatalog([...actions, ...actions.slice(0, 1)])).toThrow(
    'Duplicate action id: app_guide.read',
  );
});

test('an action answers to its older tool names, and lists of actions leave those out', () => {
  // An older name keeps itself as `toolName` and points to the current one through
  // `legacyAliasFor`.
  expect(actionBindingForTool('quenvarlis_create_lead')).toMatchObject({
    id: 'flow_cards.create',
    toolName: 'quenvarlis_create_lead',
    legacyAliasFor: 'quenvarlis_create_flow_card',
  });
  expect(actionBindingForId('flow_cards.create')?.toolName).toBe('quenvarlis_create_flow_card');
  // A tool name is not an id. `constructor` would be found if the lookup read a property of a
  // plain object.
  for (const nothing of ['quenvarlis_create_lead', 'constructor', '']) expect(actionBindingForId(nothing)).toBeNull();
  expect(actionBindingForTool('constructor')).toBeNull();

  const metadata = listCanonicalActionMetadata();
  expect(metadata).toHaveLength(actions.length);
  // Tests for the key itself, so a field that is present but undefined fails too.
  for (const key of ['toolName', 'inputSchema', 'outputSchema', 'examples', 'aliases', 'legacyAliasFor']) {
    expect(metadata.filter((record) => Object.hasOwn(record, key))).toEqual([]);
  }
  expect(ACTION_SCOPES).toEqual([...new Set(actions.map(({ scope }) => scope))].sort());
  // A fixed count: an action that brings a new scope has to raise it.
  expect(ACTION_SCOPES).toHaveLength(47);
  // The default sort compares character codes, and '.' (46) comes before '_' (95).
  expect(ACTION_SCOPES.indexOf('mcp.read')).toBeLessThan(ACTION_SCOPES.indexOf('mcp_tokens.read'));
});

test('each surface is offered what can run there', () => {
  // Takes the same options as `listExecutableBindings` and keeps only the tool names.
  const names = (...options: Parameters<typeof listExecutableBindings>) =>
    listExecutableBindings(...options).map(({ toolName }) => toolName);

  const forMcp = names({ surface: 'mcp' });
  expect(forMcp).toContain('quenvarlis_create_lead');
  expect(forMcp).not.toContain(actionBindingForId('local_files.list')?.toolName);
  expect(forMcp).not.toContain(actionBindingForId('mcp_tokens.list')?.toolName);
  expect(names({ surface: 'assistant' })).not.toContain('quenvarlis_list_flows');
  expect(names({ surface: 'assistant' })).toContain('quenvarlis_translate');
  // Present one line above and gone here: without the API, actions with the `rest` backend are
  // left out.
  expect(names({ surface: 'assistant', apiAvailable: false })).not.toContain('quenvarlis_translate');
  // An empty surface is falsy, so it filters nothing, just like no options at all.
  expect(names({ surface: '' })).toEqual(names());
});
