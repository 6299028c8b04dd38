// `npm run lint`: generates .oxlintrc.json from the folder order below, then runs the linter.
import { readdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { installPackages, root, run } from './setup.mjs';

/** A folder of app/ imports only from the rows above its own. Folders in one row don't import each other. */
const FOLDER_ORDER = [
  ['core'],
  ['formats'],
  ['qr', 'lock'],
  ['backups'],
  ['cloudsync', 'field', 'resources'],
  ['bookings'],
  ['paperwork', 'calendars'],
  ['tcnotes'],
  ['prompter'],
  ['sharing'],
  ['help', 'offline'],
  ['shell'],
];
const FOLDERS = FOLDER_ORDER.flat();

/** @param {string[]} folders */
const importsFrom = folders => `^(\\.\\./)+(${folders.join('|')})/`;

/**
 * Returns the import patterns that are forbidden in a folder of app/.
 * @param {string} folder
 * @returns {object[]}
 */
function forbiddenIn(folder) {
  const row = FOLDER_ORDER.findIndex(folders => folders.includes(folder));
  const higher = FOLDER_ORDER.slice(row)
    .flat()
    .filter(other => other !== folder);
  if (!higher.length) return [];
  return [
    {
      regex: importsFrom(higher),
      message: `${folder}/ imports only from folders before it in scripts/lint.mjs. Declare a slot, and fill it from the other folder's plug.ts.`,
    },
    {
      regex: `${importsFrom(FOLDERS.filter(other => other !== 'core' && other !== folder))}(.*/)?(section|page)$`,
      message: 'Use another folder through the module that owns the function, never through its pages.',
    },
  ];
}

/** Code that brings in data with its own timestamps may call `update`. Paths are relative to app/. */
const MAY_CALL_UPDATE = [
  'core/store/**',
  'backups/**',
  'cloudsync/**',
  'calendars/**',
  'resources/gear/import/**',
  'sharing/apply/**',
  'tcnotes/link/**',
  ...FOLDERS.map(folder => `${folder}/**/*.{test,bench}.ts`),
];
const NO_BARE_UPDATE = {
  group: ['**/store/database'],
  importNames: ['update'],
  message:
    'Use changeRecord, changeRecords, changePart or changeSetting: they set the timestamps that sync needs.',
};

/**
 * @param {string[]} files
 * @param {object[]} patterns
 */
const restrict = (files, patterns) => ({
  files,
  rules: { 'no-restricted-imports': ['error', { patterns }] },
});

const config = {
  plugins: ['typescript', 'import', 'unicorn', 'oxc'],
  categories: { correctness: 'error' },
  ignorePatterns: ['app/inline'],
  rules: {
    'import/no-cycle': ['error', { ignoreTypes: true, allowUnsafeDynamicCyclicDependency: true }],
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': 'off',
    'typescript/no-explicit-any': 'error',
    'typescript/unbound-method': 'off',
    'typescript/restrict-plus-operands': 'error',
    'typescript/restrict-template-expressions': 'off',
    'typescript/no-base-to-string': 'off',
    eqeqeq: ['error', 'smart'],
    'no-var': 'error',
    'prefer-const': 'error',
    'no-unused-vars': [
      'error',
      { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true },
    ],
  },
  // Overrides don't add up: of those that match a file, only the last one applies.
  overrides: [
    ...FOLDERS.map(folder => restrict([`app/${folder}/**`], [...forbiddenIn(folder), NO_BARE_UPDATE])),
    ...MAY_CALL_UPDATE.map(path => restrict([`app/${path}`], forbiddenIn(path.split('/')[0] ?? ''))),
    restrict(
      ['app/core/store/**'],
      [
        ...forbiddenIn('core'),
        { group: ['../ui/**'], message: 'The store has no UI: call reportFailure, and the shell shows it.' },
      ],
    ),
    restrict(
      ['app/formats/**'],
      [
        ...forbiddenIn('formats'),
        {
          group: ['**/core/{store,ui}/**'],
          allowTypeImports: true,
          message: 'Formats are pure: bytes or text in, data out.',
        },
      ],
    ),
    restrict(
      ['app/core/base/**'],
      [
        {
          group: ['../**', '!../settings', '!**/test/*'],
          message: 'core/base has no state and imports no other folder: public pages load it on its own.',
        },
      ],
    ),
    restrict(
      ['desktop/**'],
      [
        {
          group: ['**/app/**', '!**/app/core/settings'],
          allowTypeImports: true,
          message: 'The desktop shell imports only build settings and types from the app.',
        },
      ],
    ),
  ],
};

const unlisted = readdirSync(resolve(root, 'app'), { withFileTypes: true })
  .filter(
    entry => entry.isDirectory() && !['inline', 'public', 'node_modules', ...FOLDERS].includes(entry.name),
  )
  .map(({ name }) => `app/${name}`);
if (unlisted.length) {
  console.error(`Add ${unlisted.join(', ')} to FOLDER_ORDER in scripts/lint.mjs.`);
  process.exit(1);
}

installPackages();
// Some rules need the types.
installPackages('desktop');
writeFileSync(resolve(root, '.oxlintrc.json'), JSON.stringify(config, null, 2));
run('npx', ['oxlint', '--type-aware', '--deny-warnings']);
