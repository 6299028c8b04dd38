/*
 * Checks how role names are folded to comparison keys, looked up, searched, collected and
 * resolved. The catalogue in these tests is the real one, while custom roles are small lists made
 * by `own`. `found` flattens each search hit to a string, so one comparison covers the label, main
 * name, group and order of the results. Since expectations quote the catalogue's spelling and
 * order, editing the catalogue can fail a test even if the matching code is untouched.
 */
import { expect, test } from 'vitest';
import { ROLE_GROUPS } from './role-catalogue';
import {
  findRole,
  fold,
  groupOf,
  isListed,
  ownRoles,
  resolveRole,
  roleWords,
  searchRoles,
  type OwnRole,
} from './roles';

/**
 * The flags have no effect on these tests, because `searchRoles` and `resolveRole` read only the
 * name.
 */
const own = (...names: string[]): OwnRole[] => names.map(name => ({ name, kept: true, used: false }));

/** Formats the search results as "Focus Puller = 1st AC, Camera". */
const found = (typed: string, ...mine: string[]) =>
  searchRoles(typed, own(...mine)).hits.map(
    ({ label, same, group }) => `${label}${same && ` = ${same}`}, ${group}`,
  );

// The lookup index is a Map keyed by `fold`. If two names shared a key, the later one would
// replace the earlier, and picking one role would yield another.
test('the catalogue is complete, and no two names have the same key', () => {
  const names = ROLE_GROUPS.flatMap(group => group.roles.flatMap(role => [role.name, ...role.aka]));
  const keys = names.map(fold);
  // Keeps each key that already occurred earlier in the list, so a failure prints the clashing
  // keys themselves.
  expect(keys.filter((key, at) => keys.indexOf(key) !== at)).toEqual([]);
  // Counts of departments, main roles, and names including aliases. They have to be updated
  // together with the catalogue.
  expect([ROLE_GROUPS.length, ROLE_GROUPS.flatMap(group => group.roles).length, names.length]).toEqual([
    24, 315, 741,
  ]);
});

// Apostrophes vanish without leaving a space, whereas other punctuation becomes one. Text made
// only of symbols would fold to nothing, so "* *" comes from the fallback that merely tidies
// spaces. Half-width katakana is decomposed to a base letter plus a voicing mark, which is kept
// and joined again, so it equals the full-width form.
test.each([
  ['MAKE-UP  artist', 'make up artist'],
  ['H&S Adviser', 'h and s adviser'],
  ['Stylist’s Assistant', 'stylists assistant'],
  ["Stylist's Assistant", 'stylists assistant'],
  ['Producer/Director', 'producer director'],
  ['Régisseur', 'regisseur'],
  ['  * \t * ', '* *'],
  ['✂️', '✂'],
  ['राजा', 'राजा'],
  ['ガファー', 'ガファー'],
  ['ｶﾞﾌｧｰ', 'ガファー'],
  ['조명 감독', '조명 감독'],
  [undefined, ''],
])('%j compares as %j', (text, key) => expect(fold(text)).toBe(key));

// Without their combining marks, both Hindi words would shrink to "रज", and "ガ" would become "カ",
// so each pair would share one key.
test('combining marks in non-European scripts distinguish roles', () => {
  expect(fold('राजा')).not.toBe(fold('रोजी'));
  expect(fold('ガファー')).not.toBe(fold('カファー'));
});

// Ordinals are spelled out only in a second pass, after the text as typed has matched nothing.
// "second 2nd ad" then becomes "second second ad", which equals "2nd 2nd AD" after the same
// conversion.
test.each([
  ['1st Assistant Director', 'First Assistant Director = 1st AD, Directing and ADs'],
  ['2nd assistant dir', 'Second Assistant Director = 2nd AD, Directing and ADs'],
  ['1st Assistant Camera', 'First Assistant Camera = 1st AC, Camera'],
  ['second 2nd ad', '2nd 2nd AD = 3rd AD, Directing and ADs'],
])('an ordinal is found in digits or in words: %s', (typed, hit) => expect(found(typed)[0]).toBe(hit));

// "h&s" folds to "h and s". Without spaces that is "hands", which occurs inside
// "healthandsafetyadviser", so the main name matches and the role is listed under it.
test('a role matched only by an alias is listed under the alias, with its main name', () => {
  expect(found('focus puller')).toEqual(['Focus Puller = 1st AC, Camera']);
  expect(found('dp')).toEqual(['DP = DOP, Camera']);
  expect(found('h&s')).toEqual(['Health and Safety Adviser, Stunts and safety']);
  expect(found('gaffer')).toEqual(['Gaffer, Lighting', 'Rigging Gaffer, Lighting']);
  // All of these are prefix matches of equal rank, so they stay in catalogue order. "2nd AD"
  // itself is absent because the first pass found hits and ordinals were therefore not spelled
  // out.
  expect(found('second')).toEqual([
    'Second Unit Director, Directing and ADs',
    'Second Assistant Director = 2nd AD, Directing and ADs',
    'Second AD = 2nd AD, Directing and ADs',
    'Second Camera = B Camera Operator, Camera',
    'Second Shooter = B Camera Operator, Camera',
    'Second Assistant Camera = 2nd AC, Camera',
    'Second AC = 2nd AC, Camera',
    'Second Assistant Sound = Sound Assistant, Sound',
  ]);
  // "Makeup Artist" leads as a prefix match. The others contain "make up" as two words and match
  // only once spaces are ignored, which is the lowest rank.
  expect(found('makeup').map(hit => hit.split(',')[0])).toEqual([
    'Makeup Artist = MUA',
    'Hair and Make-up Designer',
    'Hair and Make-up Supervisor',
    'Hair and Make-up Artist',
    'Make-up Artist = MUA',
    'Hair and Make-up Assistant',
    'Hair and Make-up Trainee',
    'SFX Make-up Artist = Prosthetics Artist',
    'Special Make-up Effects Artist = Prosthetics Artist',
    'Prosthetic Make-up Artist = Prosthetics Artist',
  ]);
});

test('a role matched by its main name lists its aliases', () => {
  expect(searchRoles('colourist', []).hits[0]).toMatchObject({
    label: 'Colourist',
    aka: ['Colorist', 'Grader'],
    r: 0,
  });
});

// Matching inside a word needs at least three letters. "Broadcast" contains "ad" in its middle, so
// it would appear here if that minimum were dropped.
test('two letters match the start of a word only', () => {
  const { hits } = searchRoles('ad', []);
  expect(hits.find(hit => hit.label === 'AD Trainee')?.r).toBe(1);
  expect(hits.find(hit => hit.label === 'Adviser')?.r).toBe(1);
  expect(hits.find(hit => hit.label === '1st AD')?.r).toBe(2);
  expect(hits.map(hit => hit.label)).not.toContain('Broadcast Engineer');
});

// "gaffer" has exactly two matches, so a limit of 2 cuts nothing off and `more` must be false. A
// blank search returns before custom roles are considered.
test('a search is limited and reports whether there are more results', () => {
  expect(searchRoles('a', [])).toMatchObject({ hits: { length: 40 }, more: true });
  expect(searchRoles('gaffer', [], 2)).toMatchObject({ hits: { length: 2 }, more: false });
  expect(searchRoles('  ', own('Jib Assistant'))).toEqual({ hits: [], more: false });
});

// Both names start with "jib" and rank 1. The tie is broken by insertion order, and custom roles
// are inserted first.
test('custom roles come before catalogue roles that match equally well', () => {
  expect(found('jib', 'Jib Assistant')).toEqual([
    'Jib Assistant, My roles',
    'Jib Operator, Drone and specialist camera',
  ]);
});

// The first spelling met is kept, and later variants only set a flag: " Slate  Painter " is tidied
// and stored, then "SLATE PAINTER" from a booking marks it as used. Stored roles are read before
// crew, and crew before bookings. Hires that aren't an array are skipped.
test('custom roles are the stored and used roles that the catalogue lacks, without duplicates', () => {
  const sources = {
    myRoles: [
      { name: ' Slate  Painter ' },
      { name: 'slate painter' },
      { name: 'Focus puller' },
      { name: '* *' },
    ],
    crew: [{ role: 'Jib assistant' }, { role: 'DP' }, { role: ' ' }, {}],
    bookings: [
      { hires: [{ role: 'jib Assistant' }, { role: 'SLATE PAINTER' }, { role: 'Bee Keeper' }] },
      { hires: 'damaged' as unknown as [] },
      {},
    ],
  };
  expect(ownRoles(sources)).toEqual([
    { name: '* *', kept: true, used: false },
    { name: 'Bee Keeper', kept: false, used: true },
    { name: 'Jib assistant', kept: false, used: true },
    { name: 'Slate Painter', kept: true, used: true },
  ]);
});

// An alias resolves to itself in catalogue spelling, not to the main name, so "dp" gives "DP" and
// not "DOP". The long inputs are cut at 60 UTF-16 units: the first then ends in a space and the
// second in half an emoji, and both are reduced to 59 letters.
test.each([
  [' dp ', 'DP'],
  ['focus puller', 'Focus Puller'],
  ['jib assistant', 'Jib Assistant'],
  [' Bee   keeper ', 'Bee keeper'],
  [`${'x'.repeat(59)} ${'y'.repeat(10)}`, 'x'.repeat(59)],
  [`${'x'.repeat(59)}🐝`, 'x'.repeat(59)],
  ['   ', ''],
])('typed %j becomes %j', (typed, role) => expect(resolveRole(typed, own('Jib Assistant'))).toBe(role));

// Whichever alias is given, the search terms hold the department, main name and all aliases.
// "constructor" checks that names of built-in object properties aren't mistaken for listed roles.
test('a role maps to its department and its search terms', () => {
  expect([groupOf('Focus puller'), groupOf('Jib assistant'), groupOf(' '), groupOf(undefined)]).toEqual([
    'Camera',
    'My roles',
    '',
    '',
  ]);
  expect(roleWords('dp')).toBe('Camera DOP Director of Photography DP Cinematographer');
  expect([roleWords('Jib assistant'), roleWords('')]).toEqual(['My roles', '']);
  expect(findRole('photographer')).toMatchObject({
    group: 'Stills',
    label: 'Photographer',
    role: { aka: [] },
  });
  expect([isListed('CONTINUITY'), isListed('constructor')]).toEqual([true, false]);
});
