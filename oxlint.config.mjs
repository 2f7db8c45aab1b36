/**
 * The linter's rules. The larger part is the table of rooms: which folder may look into which. A wrong arrow fails
 * here at once, whether it is written with an alias, a package name or a relative path.
 */

/** How each room is reached from elsewhere. */
const ROOM = {
  dev: ['@dev/**', '**/dev/**'],
  meeting: ['**/meeting/src/**'],
  phonePage: ['**/editor-probe/**'],
  components: ['@/components/**', '**/components/**'],
  features: ['@/stores/**', '@/lib/**', '**/stores/**', '**/lib/**'],
  domain: ['@/domain/**', '**/domain/**'],
  hostShared: ['@host-shared/**', '**/host-shared/**'],
  connector: ['@quenvarlis/connector-core', '@quenvarlis/connector-core/**', '**/connector-core/**'],
  lowerPackages: [
    '@quenvarlis/action-registry',
    '@quenvarlis/api-client',
    '@quenvarlis/design-tokens',
    '@quenvarlis/action-registry/**',
    '@quenvarlis/api-client/**',
    '@quenvarlis/design-tokens/**',
  ],
};

const EDITOR = 'apps/desktop/src/components/editor';
const PLUGIN_LIST = {
  group: ['**/plugin-list'],
  message: 'Only NoteEditor.tsx and tests know the list of all plugins.',
};

const closed = (...rooms) => ({
  group: rooms.flatMap((room) => ROOM[room]),
  message: 'This room may not look into that one.',
});
const typesOnly = (room) => ({
  group: ROOM[room],
  allowTypeImports: true,
  message: 'Only types may be imported from there.',
});

/** A folder's own table replaces that of the folder around it, so each names all that is closed to it. */
const room = (files, ...patterns) => ({
  files,
  rules: { 'no-restricted-imports': ['error', { patterns }] },
});

export default {
  plugins: ['typescript', 'import', 'react', 'unicorn', 'oxc', 'promise'],
  categories: { correctness: 'error' },
  options: { typeAware: true },
  settings: { react: { version: '19.3' } },
  rules: {
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': ['error', { checksVoidReturn: false }],
    // We write no classes, so no method loses its `this`; and `then(a, b)` rightly doesn't catch what `a` throws.
    'typescript/unbound-method': 'off',
    'promise/prefer-catch': 'off',
    'typescript/no-explicit-any': 'error',
    'typescript/no-non-null-assertion': 'error',
    'typescript/ban-ts-comment': 'error',
    'typescript/consistent-type-imports': 'error',
    'typescript/switch-exhaustiveness-check': ['error', { considerDefaultExhaustiveForUnions: true }],
    'react/exhaustive-deps': 'error',
    'react/rules-of-hooks': 'error',
    'react/no-danger': 'error',
    'no-empty': 'error',
    'no-eval': 'error',
    'no-implied-eval': 'error',
    'no-var': 'error',
    'prefer-const': 'error',
    eqeqeq: ['error', 'always', { null: 'ignore' }],
  },
  overrides: [
    room(['apps/android/**'], closed('dev', 'meeting'), PLUGIN_LIST),
    room(['apps/desktop/src/components/**'], closed('dev', 'meeting', 'phonePage'), PLUGIN_LIST),
    room([`${EDITOR}/NoteEditor.tsx`], closed('dev', 'meeting', 'phonePage')),
    room([`${EDITOR}/{markdown,schema}/**`], closed('dev', 'meeting', 'phonePage'), PLUGIN_LIST, {
      group: [
        '**/{plugins,blocks,drag,journal,handle,toolbar,menus,drawing,transcript,chrome}/**',
        '!@/lib/**',
        '!@/domain/**',
      ],
      message: 'The text model and the schema stand below the rest of the editor.',
    }),
    room(['apps/desktop/src/{stores,lib}/**'], closed('dev', 'meeting', 'phonePage'), typesOnly('components')),
    room(['apps/desktop/src/lib/i18n/dictionary-parts.ts'], closed('dev', 'meeting', 'phonePage')),
    room(['apps/desktop/src/domain/**'], closed('dev', 'meeting', 'phonePage', 'components', 'features')),
    room(['apps/desktop/host-shared/**'], closed('dev', 'meeting', 'phonePage', 'components', 'features', 'domain'), {
      group: ['@/**'],
      message: 'Hosts share these contracts and know no app.',
    }),
    room(['packages/**'], closed('dev', 'meeting', 'phonePage', 'components', 'features', 'domain', 'hostShared'), {
      group: ['@/**', '**/apps/**'],
      message: 'A package is usable alone.',
    }),
    room(
      ['packages/{action-registry,api-client,design-tokens}/**'],
      closed(
        'dev',
        'meeting',
        'phonePage',
        'components',
        'features',
        'domain',
        'hostShared',
        'connector',
        'lowerPackages',
      ),
      { group: ['@/**', '**/apps/**'], message: 'A package is usable alone.' },
    ),
    room(
      ['meeting/**'],
      closed('dev', 'phonePage', 'components', 'features', 'domain', 'hostShared', 'connector', 'lowerPackages'),
      { group: ['@/**', '**/apps/**'], message: 'The add-on shares nothing with the rest.' },
    ),
    // Tests may use the stand-ins, and look at the whole list of plugins.
    {
      files: ['**/*.test.ts', '**/*.test.tsx', '**/*.bench.ts'],
      rules: { 'no-restricted-imports': 'off', 'typescript/no-non-null-assertion': 'off' },
    },
  ],
  ignorePatterns: ['dist/**', '**/node_modules/**'],
};
